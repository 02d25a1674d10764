#include "platform/start_at_login.h"

#include <fmt/format.h>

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
    if (c == '\\') quoted += "\\\\\\\\";
    else if (c == '"' || c == '`' || c == '$') quoted.append("\\\\").append(1, c);
    else if (c == '%') quoted += "%%";
    else quoted += c;
  }
  return quoted + "\"";
}

}  // namespace

Result<bool> starts_at_login(const LoginItem& item) {
  constexpr uint64_t kLargest = 64 * 1024;
  const Result<std::string> entry = files::read(TRY(entry_file(item)), kLargest);
  if (!entry.ok() && entry.error().system_error == ENOENT) return false;
  if (!entry.ok()) return entry.error();
  const std::string lines = "\n" + *entry;
  // How desktops switch an entry off without deleting it.
  return lines.find("\nHidden=true") == std::string::npos &&
         lines.find("\nX-GNOME-Autostart-enabled=false") == std::string::npos;
}

Result<> start_at_login(const LoginItem& item) {
  const std::filesystem::path file = TRY(entry_file(item));
  TRY(files::create_folder(file.parent_path()));
  return files::replace(file,
                        fmt::format("[Desktop Entry]\nType=Application\nName={}\nExec={} {}\n", item.name,
                                    exec_argument(TRY(program_file()).string()), item.argument));
}

Result<> stop_starting_at_login(const LoginItem& item) {
  std::error_code failure;
  std::filesystem::remove(TRY(entry_file(item)), failure);
  if (failure) return error::io(failure.value());
  return {};
}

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
