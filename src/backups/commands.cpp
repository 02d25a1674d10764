#include "backups/commands.h"

#include "backups/backups.h"
#include "base/text.h"
#include "platform/folders.h"

namespace backups {

namespace {

/// The file that a person means; "~/" stands for their own folder, as in a terminal.
std::string named_path(std::string_view typed) {
  const std::string_view path = text::clean_pasted_path(typed);
  if (!path.starts_with("~/")) return std::string(path);
  const Result<std::filesystem::path> home = platform::home_folder();
  return home.ok() ? home->string() + std::string(path.substr(1)) : std::string(path);
}

}  // namespace

void add_backup_commands(shell::Commands& commands) {
  using All = Shared<Backups>;
  using Path = Arg<"originalPath", std::string>;
  commands.add("backup_file", [](All backups, Arg<"path", std::string> path) {
    return backups->backup_file(named_path(*path));
  });
  commands.add("backup_directory", [](All backups, Arg<"path", std::string> path) {
    return backups->backup_directory(named_path(*path));
  });
  commands.add("list_backups", [](All backups) { return backups->list(); });
  commands.add("get_file_backup_versions", [](All backups, Path path) { return backups->versions_of(path); });
  commands.add("delete_backup_version", [](All backups, Path path, Arg<"version", uint32_t> version) {
    return backups->remove(path, version);
  });
  commands.add("restore_backup", [](All backups, Path path, Arg<"version", std::optional<uint32_t>> version,
                                    Arg<"keepCurrent", std::optional<bool>> keep_current) {
    return backups->restore(path, version, keep_current->value_or(true));
  });
  commands.add("get_backup_stats", [](All backups) { return backups->stats(); });
}

}  // namespace backups
