/*
 * Binds command names to the methods of one shared Backups. Commands that read or write the
 * person's own files run through look_at(), which answers even when the folder has fallen silent;
 * those that need only the kept versions call Backups directly. Paths typed for a new backup are
 * cleaned first, while the others must be given as they were recorded.
 */
#include "backups/commands.h"

#include "backups/backups.h"
#include "backups/original_file.h"
#include "base/text.h"
#include "platform/answering.h"
#include "platform/folders.h"
#include "shell/app.h"

namespace backups {

namespace {

/// The file that a person means; "~/" stands for their own folder, as in a terminal.
std::string named_path(std::string_view typed) {
  const std::string_view path = text::clean_pasted_path(typed);
  if (!path.starts_with("~/")) return std::string(path);
  const Result<std::filesystem::path> home = platform::home_folder();
  // Only the "~" is cut off and the slash stays: with the home folder /home/me, "~/notes.txt"
  // becomes /home/me/notes.txt. If the home folder is unknown, the path stays relative, and
  // check_path() refuses it.
  return home.ok() ? home->string() + std::string(path.substr(1)) : std::string(path);
}

/// What `work` makes of the person's file or folder, which may fall silent at any moment.
template <class Work>
auto look_at(const std::string& path, Work work, const std::stop_token& stop = {}) {
  using Answer = std::invoke_result_t<Work, std::stop_token>;
  auto answer = platform::look_anywhere<Answer>(path, std::move(work), stop);
  return answer ? *std::move(answer) : does_not_answer();
}

}  // namespace

void add_backup_commands(shell::Commands& commands) {
  using All = Shared<Backups>;
  using Path = Arg<"originalPath", std::string>;
  commands.add("backup_file", [](All backups, Arg<"path", std::string> typed) {
    const std::string path = named_path(*typed);
    // Captured by copy, not by reference: work that hangs may still be running when the command
    // has already answered.
    return look_at(path, [=](const auto& given_up) { return backups->backup_file(path, given_up); });
  });
  commands.add("backup_directory", [](shell::App& app, All backups, Arg<"path", std::string> typed) {
    const std::string path = named_path(*typed);
    const auto back_up = [=](const auto& stop) { return backups->backup_directory(path, stop); };
    // A folder can hold many files, so the stop token of the app's tasks goes along as well.
    return look_at(path, back_up, app.tasks().stopping());
  });
  commands.add("list_backups", [](All backups) { return backups->list(); });
  commands.add("get_file_backup_versions", [](All backups, Path path) { return backups->versions_of(path); });
  commands.add("delete_backup_version", [](All backups, Path path, Arg<"version", uint32_t> version) {
    return backups->remove(path, version);
  });
  commands.add("restore_backup", [](All backups, Path path, Arg<"version", std::optional<uint32_t>> version,
                                    Arg<"keepCurrent", std::optional<bool>> keep_current) {
    return look_at(path, [=](const auto& given_up) {
      // Left out, keepCurrent counts as true: only an outright false gives up what the file holds
      // now.
      return backups->restore(path, version, keep_current->value_or(true), given_up);
    });
  });
  commands.add("get_backup_stats", [](All backups) { return backups->stats(); });
}

}  // namespace backups
