#include "platform/temporary_files.h"

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <glib.h>
#include <unistd.h>

#include "base/ids.h"
#include "platform/held_folder.h"

namespace platform {

namespace {

/// Opens the file so that whoever else opens it has to wait until this is closed. Refused while anybody has
/// it open or mapped.
std::optional<OpenFile> open_alone(const OpenFile& found) {
  OpenFile file(::open(path_of(found).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
  // The system signals that somebody waits. Its usual signal would end this program; this one is ignored.
  if (::fcntl(file.number(), F_SETSIG, SIGURG) != 0) return std::nullopt;
  if (::fcntl(file.number(), F_SETLEASE, F_WRLCK) != 0) return std::nullopt;
  return file;
}

bool is_wanted(const OpenFile& file) { return ::fcntl(file.number(), F_GETLEASE) != F_WRLCK; }

bool is_hidden(const std::filesystem::path& name) { return name.native().starts_with('.'); }

/// Whether programs of this session are told to look there when they start, as for the key to the screen in
/// XAUTHORITY: nobody has it open, yet without it no new window opens.
bool is_in_environment(const std::filesystem::path& file) {
  const std::string ending = '/' + file.filename().native();
  for (char** variable = environ; *variable != nullptr; ++variable) {
    if (std::string_view(*variable).ends_with(ending)) return true;
  }
  return false;
}

struct Found {
  HeldFolder parent;
  OpenFile file;
  files::Facts facts;

  TemporaryFile described() const {
    return {.size = facts.names == 1 ? facts.on_disk.bytes : 0,
            .changed = std::max(facts.modified, facts.changed)};
  }
};

Result<Found> find_own(const std::filesystem::path& folder, const std::filesystem::path& file) {
  if (std::ranges::any_of(file, is_hidden) || is_in_environment(file)) return error::io(EPERM);
  // Another account may have put a link where the person's own folder was, which a restart has emptied.
  const HeldFolder top = TRY(HeldFolder::open(folder, LinksOf::PersonAndRoot));
  HeldFolder parent = TRY(top.below(file.has_parent_path() ? file.parent_path() : "."));
  OpenFile found = TRY(parent.find(file.filename()));
  const files::Facts facts = TRY(files::facts(found));
  if (!facts.is_regular || facts.owner != ::geteuid()) return error::io(EPERM);
  return Found{std::move(parent), std::move(found), facts};
}

}  // namespace

std::optional<TemporaryFile> find_temporary_file(const std::filesystem::path& folder,
                                                 const std::filesystem::path& file) {
  const Result<Found> found = find_own(folder, file);
  return found.ok() ? std::optional(found->described()) : std::nullopt;
}

Deletion delete_old_file(const std::filesystem::path& folder, const std::filesystem::path& file,
                         times::Time unchanged_since) {
  const Result<Found> found = find_own(folder, file);
  if (!found.ok()) return {Deletion::NotOurs};
  const auto [size, changed] = found->described();
  if (changed > unchanged_since) return {Deletion::TooRecent, size};
  const std::optional<OpenFile> alone = open_alone(found->file);
  if (!alone) return {Deletion::InUse, size};
  // Somebody may have written to it just before.
  if (files::facts(*alone).optional() != found->facts) return {Deletion::TooRecent, size};
  // Aside, it is not hidden: should it stay there, it is found again once it is old.
  const auto removal =
      remove_exactly(found->parent, file.filename(), ids::uuid() + ".old", [&](const files::Facts& there) {
        return there.identity == found->facts.identity && !is_wanted(*alone);
      });
  return {removal.ok() && *removal == Removal::Removed ? Deletion::Deleted : Deletion::InUse, size};
}

std::optional<std::filesystem::path> temporary_folder(const char* variable) {
  const char* const named = std::getenv(variable);
  if (named == nullptr || named[0] != '/') return std::nullopt;
  std::error_code missing, unknown_home;
  const std::filesystem::path folder = std::filesystem::canonical(named, missing);
  const std::filesystem::path home = std::filesystem::weakly_canonical(g_get_home_dir(), unknown_home);
  if (missing || unknown_home || std::ranges::mismatch(folder, home).in1 == folder.end()) return std::nullopt;
  return named;
}

}  // namespace platform
