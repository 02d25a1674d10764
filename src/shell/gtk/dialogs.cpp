/*
 * Builds the question and the folder chooser, and leaves showing and answering to run(), which
 * both share. run() chooses the window that a dialog belongs to, hands its response to the
 * caller's function and then destroys it. That function lives on the heap and belongs to the
 * signal connection, so it goes away with the dialog, whether it was called or not.
 */
#include "shell/gtk/dialogs.h"

#include "shell/gtk/bring_to_front.h"
#include "shell/gtk/gobject.h"
#include "shell/gtk/style.h"

namespace shell::dialogs {

namespace {

using Respond = std::function<void(GtkDialog* dialog, bool accepted)>;

/// Shows the dialog in front of everything and gives its one answer; closing it means no.
void run(GtkWidget* dialog, GtkWindow* parent, Respond respond) {
  if (gtk_widget_get_visible(GTK_WIDGET(parent))) {
    bring_to_front(parent);  // with a minimised window, nobody would see its dialog
    // Beside another open dialog it could lie behind that, which takes no input meanwhile.
    while (GtkWindow* open = question_of(parent)) parent = open;
    // The new dialog is not visible yet, so question_of() cannot have found it. If the window has
    // question A open and A has B, the new one belongs to B.
    gtk_window_set_transient_for(GTK_WINDOW(dialog), parent);
  } else {
    // There is no visible window to place it by, so it goes to the middle of the screen. The
    // connection below is swapped, which puts the dialog first and the mapped parent second, and
    // it ends when the dialog does.
    gtk_window_set_position(GTK_WINDOW(dialog), GTK_WIN_POS_CENTER);
    // Once the window is shown it would cover the question, and take no click.
    g_signal_connect_object(parent, "map", G_CALLBACK(gtk_window_set_transient_for), dialog,
                            G_CONNECT_SWAPPED);
  }
  // Only the accepting button counts as yes; the other button, Escape and the window's close
  // button all arrive as different responses and give false.
  const auto answered = [](GtkDialog* dialog, int response, gpointer respond) {
    (*static_cast<Respond*>(respond))(dialog, response == GTK_RESPONSE_ACCEPT);
    // Destroyed only after the answer, because pick_folder() still reads the folder from the
    // dialog.
    gtk_widget_destroy(GTK_WIDGET(dialog));
  };
  g_signal_connect_data(
      dialog, "response", G_CALLBACK(+answered), new Respond(std::move(respond)),
      [](gpointer respond, GClosure*) { delete static_cast<Respond*>(respond); }, GConnectFlags{});
  // Comes last, when parent and response handler are in place.
  bring_to_front(GTK_WINDOW(dialog));
}

GtkWidget* make_text(const std::string& text, const char* name) {
  constexpr int kCharactersInLine = 52;
  GtkWidget* label = gtk_label_new(text.c_str());
  gtk_widget_set_name(label, name);
  gtk_label_set_xalign(GTK_LABEL(label), 0);
  gtk_label_set_line_wrap(GTK_LABEL(label), TRUE);
  gtk_label_set_max_width_chars(GTK_LABEL(label), kCharactersInLine);
  return label;
}

}  // namespace

void ask(GtkWindow* parent, const Question& question, std::function<void(bool)> answer) {
  GtkWidget* dialog = gtk_dialog_new();
  gtk_widget_set_name(dialog, "question");
  // The theme becomes a style class of the dialog, for style sheets to match on.
  gtk_style_context_add_class(gtk_widget_get_style_context(dialog), question.theme.c_str());
  gtk_window_set_title(GTK_WINDOW(dialog), gtk_window_get_title(parent));
  gtk_window_set_modal(GTK_WINDOW(dialog), TRUE);
  gtk_window_set_resizable(GTK_WINDOW(dialog), FALSE);
  // Announces the dialog as an alert to assistive technology, with the message as its description.
  atk_object_set_role(gtk_widget_get_accessible(dialog), ATK_ROLE_ALERT);
  atk_object_set_description(gtk_widget_get_accessible(dialog), question.message.c_str());

  GtkWidget* title = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 10);
  GtkWidget* sign = gtk_image_new_from_icon_name("dialog-warning-symbolic", GTK_ICON_SIZE_MENU);
  gtk_image_set_pixel_size(GTK_IMAGE(sign), grow_with_text(16));
  gtk_container_add(GTK_CONTAINER(title), sign);
  gtk_container_add(GTK_CONTAINER(title), make_text(question.title, "question-title"));
  GtkWidget* content = gtk_dialog_get_content_area(GTK_DIALOG(dialog));
  gtk_container_add(GTK_CONTAINER(content), title);
  gtk_container_add(GTK_CONTAINER(content), make_text(question.message, "question-message"));
  // Shows the contents only; the dialog itself appears in run().
  gtk_widget_show_all(content);

  gtk_dialog_add_button(GTK_DIALOG(dialog), question.refuse.c_str(), GTK_RESPONSE_CANCEL);
  GtkWidget* confirm =
      gtk_dialog_add_button(GTK_DIALOG(dialog), question.confirm.c_str(), GTK_RESPONSE_ACCEPT);
  gtk_style_context_add_class(gtk_widget_get_style_context(confirm), GTK_STYLE_CLASS_DESTRUCTIVE_ACTION);
  // Enter refuses unless the person moves to the other button, since confirming is marked as
  // destructive.
  gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_CANCEL);
  run(dialog, parent, [answer = std::move(answer)](GtkDialog*, bool accepted) { answer(accepted); });
}

void pick_folder(GtkWindow* parent, const std::string& title,
                 std::function<void(std::optional<std::filesystem::path>)> chosen) {
  // Made without a parent, because run() decides which window it belongs to.
  GtkWidget* dialog =
      gtk_file_chooser_dialog_new(title.c_str(), nullptr, GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER, "Cancel",
                                  GTK_RESPONSE_CANCEL, "Choose", GTK_RESPONSE_ACCEPT, nullptr);
  gtk_window_set_modal(GTK_WINDOW(dialog), TRUE);
  gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_ACCEPT);
  // By itself it begins with the files used last, where no folder can be chosen.
  gtk_file_chooser_set_current_folder(GTK_FILE_CHOOSER(dialog), g_get_home_dir());
  run(dialog, parent, [chosen = std::move(chosen)](GtkDialog* dialog, bool accepted) {
    // The chooser gives no file name for a place without a local path, so even an accepted dialog
    // can end in nothing.
    const OwnedText path(accepted ? gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(dialog)) : nullptr);
    chosen(path == nullptr ? std::nullopt : std::optional<std::filesystem::path>(path.get()));
  });
}

void close_all() {
  GList* windows = gtk_window_list_toplevels();
  // The list holds no references, and destroying one window can take others with it. Holding all
  // of them first keeps each pointer valid until the loop below is through.
  for (GList* window = windows; window != nullptr; window = window->next) g_object_ref(window->data);
  for (GList* window = windows; window != nullptr; window = window->next) {
    // Destroying a dialog sends no response, so its answer function is freed without being called.
    if (GTK_IS_DIALOG(window->data)) gtk_widget_destroy(GTK_WIDGET(window->data));
  }
  g_list_free_full(windows, g_object_unref);
}

}  // namespace shell::dialogs
