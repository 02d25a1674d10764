/*
 * Starts a program at login through a desktop entry in the user's autostart folder.
 * start_at_login() writes the entry and stop_starting_at_login() deletes it; no state is kept
 * besides the file. Both questions about an item go through read_if_on(), which treats a missing
 * entry and one that is switched off alike. An entry that is on may still name a program that is
 * gone, which starts_nothing_at_login() finds out by undoing the quoting of the Exec line.
 */
#include "platform/start_at_login.h"

#include <fmt/format.h>
#include <glib.h>

#include "base/files.h"
#include "base/folder_entries.h"
#include "platform/linux/user_folders.h"
#include "platform/program.h"

namespace platform {

namespace {

Result<std::filesystem::path> autostart_folder() {
  return TRY(user_folder("XDG_CONFIG_HOME", ".config")) / "autostart";
}

/// The identifier ends with ".desktop", as the entry's file name must.
Result<std::filesystem::path> entry_file(const LoginItem& item) {
  return TRY(autostart_folder()) / item.identifier;
}

/// Quoted for the Exec line: first as an argument, then as a text of the entry.
std::string exec_argument(std::string_view argument) {
  std::string quoted = "\"";
  for (const char c : argument) {
    // Two readers each take away one layer of backslashes, so one backslash becomes four and a$b
    // becomes a\\$b. A percent sign would begin a field code unless doubled.
    if (c == '\\') quoted += "\\\\\\\\";
    else if (c == '"' || c == '`' || c == '$') quoted.append("\\\\").append(1, c);
    else if (c == '%') quoted += "%%";
    else quoted += c;
  }
  return quoted + "\"";
}

/// The entry, if there is one that is switched on.
Result<std::optional<std::string>> read_if_on(const LoginItem& item) {
  constexpr uint64_t kLargest = 64 * 1024;
  Result<std::string> entry = files::read(TRY(entry_file(item)), kLargest);
  // A missing file is an answer, not a failure; other errors are passed on.
  if (!entry.ok() && entry.error().system_error == ENOENT) return std::optional<std::string>();
  if (!entry.ok()) return entry.error();
  // The added line break lets a key on the very first line match, while a commented-out
  // #Hidden=true still doesn't.
  const std::string lines = "\n" + *entry;
  // How desktops switch an entry off without deleting it.
  const bool is_off = lines.find("\nHidden=true") != std::string::npos ||
                      lines.find("\nX-GNOME-Autostart-enabled=false") != std::string::npos;
  return is_off ? std::nullopt : std::optional(std::move(entry).value());
}

/// Whether the desktop can start the program that the entry names.
bool program_is_there(const std::string& entry) {
  g_autoptr(GKeyFile) lines = g_key_file_new();
  // Text that can't be parsed needs no check of its own: the Exec key is then missing and the
  // answer is false.
  g_key_file_load_from_data(lines, entry.data(), entry.size(), G_KEY_FILE_NONE, nullptr);
  // GLib removes the entry's escapes here, and g_shell_parse_argv then removes the quotes and the
  // second layer. The percent signs must come last.
  g_autofree char* exec = g_key_file_get_string(lines, "Desktop Entry", "Exec", nullptr);
  g_auto(GStrv) words = nullptr;
  if (exec == nullptr || !g_shell_parse_argv(exec, nullptr, &words, nullptr)) return false;
  std::string program = words[0];
  // Stepping past the sign that remains keeps it from being paired again, so %%%% becomes %% and
  // not a single sign.
  for (std::size_t at = 0; (at = program.find("%%", at)) != std::string::npos; ++at) program.erase(at, 1);
  g_autofree char* found = g_find_program_in_path(program.c_str());
  return found != nullptr;
}

}  // namespace

Result<bool> starts_at_login(const LoginItem& item) { return TRY(read_if_on(item)).has_value(); }

Result<bool> starts_nothing_at_login(const LoginItem& item) {
  // False also when there is no entry or it is switched off.
  const std::optional<std::string> entry = TRY(read_if_on(item));
  return entry && !program_is_there(*entry);
}

Result<> start_at_login(const LoginItem& item) {
  const std::filesystem::path file = TRY(entry_file(item));
  TRY(files::create_folder(file.parent_path()));
  // This replaces the whole entry, so one that was switched off is on again. The name and the
  // argument go in as they are and must already suit the format; only the program's path is
  // quoted.
  return files::replace(file,
                        fmt::format("[Desktop Entry]\nType=Application\nName={}\nExec={} {}\n", item.name,
                                    exec_argument(TRY(program_file()).string()), item.argument));
}

Result<> stop_starting_at_login(const LoginItem& item) {
  std::error_code failure;
  // Removing a file that isn't there sets no error, so stopping twice succeeds.
  std::filesystem::remove(TRY(entry_file(item)), failure);
  if (failure) return error::io(failure.value());
  return {};
}

// Includes entries that are switched off and those of other programs; without a known folder the
// list is empty.
std::vector<std::filesystem::path> login_entries() {
  const Result<std::filesystem::path> folder = autostart_folder();
  if (!folder.ok()) return {};
  std::vector<std::filesystem::path> found;
  for (const auto& entry : FolderEntries(*folder)) {
    if (entry.path().extension() == ".desktop") found.push_back(entry.path());
  }
  return found;
}

}  // namespace platform
