#include "shell/gtk/style.h"

#include <fmt/format.h>
#include <gtk/gtk.h>

#include "shell/gtk/gobject.h"

namespace shell {

namespace {

/// The window buttons' colour can be told from the pages' dark ground and from their light one.
constexpr const char* kStyle = R"css(
/* Where the desktop draws no shadows, GTK gives the window a frame to resize it by. */
#main-window.solid-csd decoration {
  padding: 3px;
  background: #1b2233;
  box-shadow: none;
  border: none;
}

#main-window-title {
  min-height: 0;
  padding: 0;
  border: none;
  background: none;
  box-shadow: none;
}

#window-buttons {
  margin-left: 4px;
}

#window-buttons button {
  min-width: 12px;
  min-height: 12px;
  padding: 8px 4px;
  border: none;
  background: none;
  box-shadow: none;
}

#window-buttons image {
  min-width: 12px;
  min-height: 12px;
  border-radius: 6px;
  color: rgb(117, 135, 172);
  -gtk-icon-shadow: none;
}

#window-buttons button:hover image {
  background: rgb(117, 135, 172);
  color: #0a0e1a;
}

/* A question looks as in the pages; where those follow the system, its ground and text are the system's. */
#question.dark {
  background: #141a29;
  color: #eef1f8;
}

#question.light {
  background: #ffffff;
  color: #0e1424;
}

#question .dialog-vbox {
  padding: 20px 22px 18px;
}

#question image {
  color: #e5534b;
}

#question-title {
  font-size: 17px;
  font-weight: 600;
}

#question-message {
  margin: 6px 0 18px;
}

#question button {
  min-height: 20px;
  margin-left: 4px;
  padding: 4px 14px;
  border: 1px solid alpha(currentColor, 0.2);
  background: none;
  box-shadow: none;
  color: inherit;
  text-shadow: none;
}

#question button:hover {
  background: alpha(currentColor, 0.08);
}

#question button.destructive-action {
  border-color: transparent;
  background: #cf3a33;
  color: #ffffff;
}

#question button.destructive-action:hover {
  background: #b72f29;
}

#question button:focus {
  box-shadow: 0 0 0 2px #5b7fe8;
}
)css";

}  // namespace

void use_style(const WindowSettings& window) {
  const auto& [red, green, blue] = window.background;
  // Stands in the window until the page is drawn.
  const std::string ground = fmt::format("#main-window {{ background: rgb({}, {}, {}); }}", red, green, blue);
  const Owned<GtkCssProvider> provider(gtk_css_provider_new());
  gtk_css_provider_load_from_data(provider.get(), (kStyle + ground).c_str(), -1, nullptr);
  gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(provider.get()),
                                            GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
}

}  // namespace shell
