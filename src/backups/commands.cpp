#include "backups/commands.h"

#include "backups/backups.h"
#include "base/text.h"

namespace backups {

void add_backup_commands(shell::Commands& commands) {
  using All = Shared<Backups>;
  using Path = Arg<"originalPath", std::string>;
  commands.add("backup_file", [](All backups, Arg<"path", std::string> path) {
    return backups->backup_file(std::string(text::clean_pasted_path(*path)));
  });
  commands.add("backup_directory", [](All backups, Arg<"path", std::string> path) {
    return backups->backup_directory(std::string(text::clean_pasted_path(*path)));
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
