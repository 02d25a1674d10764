#pragma once

#include <gtk/gtk.h>

namespace shell {

/// Has GTK show the program where its windows can come to the front. Only before GTK starts.
void choose_window_system();

/// Shows a window before all others and gives it the keyboard, also when the person clicked somewhere else
/// last, such as on the tray. Only on the main thread.
void bring_to_front(GtkWindow* window);

/// The open dialog that belongs to the window, or nullptr. A further one belongs to that dialog.
GtkWindow* question_of(GtkWindow* window);

}  // namespace shell
