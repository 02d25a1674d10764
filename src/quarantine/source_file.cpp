/*
 * Takes a file out of its folder by way of the held folder, so that a removal that was cut off can
 * be ended later. remove() goes on only while the file matches the facts from when it was read,
 * and has it called by another name before it goes. That name follows from the id and the file's
 * name alone, so finish_removal() finds it again without any record. Where the file must not go,
 * both use give_name_back().
 */
#include "quarantine/source_file.h"

#include <cerrno>

#include "base/logging.h"
#include "base/text.h"
#include "db/quarantine_items.h"
#include "platform/file_rights.h"
#include "platform/mounts.h"
#include "quarantine/places.h"
#include "quarantine/vault_failure.h"

namespace quarantine {

using platform::HeldFolder, platform::LinksOf, platform::Removal;

Result<SourceFile> SourceFile::hold(const std::filesystem::path& path) {
  const std::filesystem::path name = path.filename();
  std::string mount = text::valid_utf8(platform::mount_point_of(path).string());
  // The stricter opening is tried first, and then the path itself is the way back. Otherwise the
  // folder is asked where it really lies: if /a/link leads to /b, /a/link/x keeps that as `path`
  // and gets /b/x as `way_back`.
  if (auto folder = HeldFolder::open(path.parent_path(), LinksOf::PersonAndRoot); folder.ok())
    return SourceFile{path, path, std::move(folder).value(), name, std::move(mount)};
  HeldFolder folder = TRY(HeldFolder::open(path.parent_path(), LinksOf::Anybody));
  const std::filesystem::path real = TRY(folder.real_path()) / name;
  return SourceFile{path, real, std::move(folder), name, std::move(mount)};
}

Result<std::filesystem::path> SourceFile::real_path() const { return TRY(folder.real_path()) / name; }

std::filesystem::path SourceFile::path_while_taken(std::string_view id) const {
  return folder.real_path().value_or(path.parent_path()) / db::name_while_taken(id, name);
}

AppError SourceFile::not_removed(const AppError& why) const {
  return {error::Kind::Quarantine,
          fmt::format("Could not remove {}: {}. It may be in use; close the program using it and try again.",
                      path.string(), why.message),
          why.system_error};
}

Result<> SourceFile::may_be_removed() const {
  const Result<> may = platform::may_replace(place());
  return may.ok() ? may : not_removed(may.error());
}

Result<> SourceFile::remove(std::string_view id, const files::Facts& as_read) const {
  const Result<files::Facts> now = files::facts(place(), files::Links::Refuse);
  if (!now.ok()) return not_removed(now.error());
  if (*now != as_read) return has_changed();
  // Another name changes what else is known of it.
  const auto is_as_read = [&](const files::Facts& found) {
    return found.identity == as_read.identity && found.size == as_read.size &&
           found.modified == as_read.modified;
  };
  const std::string aside = db::name_while_taken(id, name);
  const Result<Removal> removal = platform::remove_exactly(folder, name, aside, is_as_read);
  if (removal.ok() && *removal == Removal::Removed) {
    files::flush_folder(folder.itself()).ignore();  // at worst a power cut brings the file back
    return {};
  }
  // Also reached without an error, when what had the name was not the file that was read. If
  // nothing is called `aside`, this succeeds and the first reason is returned; a failure here
  // outweighs that reason.
  if (const Result<> is_back = give_name_back(aside); !is_back.ok()) {
    logging::error("{} is called {} now: {}", logging::Path{path}, logging::Path{aside},
                   is_back.error().message);
    return not_removed(is_back.error());
  }
  return removal.ok() ? has_changed() : not_removed(removal.error());
}

Result<> SourceFile::finish_removal(std::string_view id, const QuarantinedFile& in_vault) const {
  const std::string aside = db::name_while_taken(id, name);
  // If stands_at() itself fails, the file is neither removed nor renamed, as it may be the only
  // copy.
  TRY(TRY(stands_at(folder.at(aside), in_vault)) ? files::remove(folder.at(aside)) : give_name_back(aside));
  files::flush_folder(folder.itself()).ignore();
  return {};
}

/// Nothing when nothing has the other name.
Result<> SourceFile::give_name_back(const std::string& aside) const {
  constexpr int kTries = 100;  // somebody may take each name as soon as it is found free
  Result<> given;
  for (int tries = 0; tries < kTries; ++tries) {
    const auto there = files::facts(folder.at(aside), files::Links::Refuse);
    if (!there.ok()) return files::is_gone(there.error()) ? Result<>() : there.error();
    // Only EEXIST is worth another free name. After a success the loop looks once more: if the
    // first name is snatched, try 2 renames and try 3 finds `aside` gone and returns.
    given = files::rename_new(folder.at(aside), folder.at(free_name(folder, name)));
    if (!given.ok() && given.error().system_error != EEXIST) return given;
  }
  return given;
}

}  // namespace quarantine
