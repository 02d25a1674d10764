#pragma once

#include <filesystem>
#include <functional>
#include <gtk/gtk.h>
#include <optional>

#include "shell/desktop.h"

/// The system's own dialogs. They return at once and give the answer on the main thread, where this is called
/// too. `parent` is the window they belong to; until it is shown they stand alone.
namespace shell::dialogs {

void ask(GtkWindow* parent, const Question& question, std::function<void(bool)> answer);

void pick_folder(GtkWindow* parent, const std::string& title,
                 std::function<void(std::optional<std::filesystem::path>)> chosen);

/// Closes what is open, without an answer.
void close_all();

}  // namespace shell::dialogs
