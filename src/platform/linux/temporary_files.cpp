#include "platform/temporary_files.h"

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <glib.h>
#include <linux/openat2.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "base/files.h"
#include "base/ids.h"

namespace platform {

namespace {

/// A handle that names what is there and does not open it: opening a pipe would wake who waits at its other
/// end.
OpenFile find_below(const OpenFile& folder, const std::filesystem::path& path) {
  open_how how{};
  how.flags = O_PATH | O_CLOEXEC;
  how.resolve = RESOLVE_BENEATH | RESOLVE_NO_SYMLINKS | RESOLVE_NO_XDEV;
  return OpenFile(static_cast<int>(::syscall(SYS_openat2, folder.number(), path.c_str(), &how, sizeof how)));
}

/// Opens the file so that whoever else opens it has to wait until this is closed. Refused while anybody has
/// it open or mapped.
std::optional<OpenFile> open_alone(const OpenFile& found) {
  const std::string path = "/proc/self/fd/" + std::to_string(found.number());
  OpenFile file(::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
  // The system signals that somebody waits. Its usual signal would end this program; this one is ignored.
  if (::fcntl(file.number(), F_SETSIG, SIGURG) != 0) return std::nullopt;
  if (::fcntl(file.number(), F_SETLEASE, F_WRLCK) != 0) return std::nullopt;
  return file;
}

bool is_wanted(const OpenFile& file) { return ::fcntl(file.number(), F_GETLEASE) != F_WRLCK; }

/// The system deletes names, not files, and another file may have taken the name a moment ago. So the file
/// gets a name that nobody else knows, and is looked at again. One that turns out to be another, or that
/// somebody has begun to open, goes back. It keeps the new name only if its own was taken in that instant, or
/// this program ended; it is not hidden, so that it is found again once it is old.
bool remove_name(const OpenFile& folder, const std::string& name, const OpenFile& file) {
  const std::string aside = ids::uuid() + ".old";
  if (::renameat(folder.number(), name.c_str(), folder.number(), aside.c_str()) != 0) return false;
  const auto moved = files::facts(find_below(folder, aside));
  const auto meant = files::facts(file);
  if (moved.ok() && meant.ok() && moved->identity == meant->identity && !is_wanted(file) &&
      ::unlinkat(folder.number(), aside.c_str(), 0) == 0) {
    return true;
  }
  ::renameat2(folder.number(), aside.c_str(), folder.number(), name.c_str(), RENAME_NOREPLACE);
  return false;
}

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
  OpenFile parent;
  OpenFile file;
  files::Facts facts;

  TemporaryFile described() const {
    return {.size = facts.names == 1 ? facts.size : 0, .changed = std::max(facts.modified, facts.changed)};
  }
};

std::optional<Found> find_own(const std::filesystem::path& folder, const std::filesystem::path& file) {
  if (std::ranges::any_of(file, is_hidden) || is_in_environment(file)) return std::nullopt;
  const OpenFile top(::open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
  OpenFile parent = find_below(top, file.has_parent_path() ? file.parent_path() : ".");
  OpenFile found = find_below(parent, file.filename());
  const auto facts = files::facts(found);
  if (!facts.ok() || !facts->is_regular || facts->owner != ::geteuid()) return std::nullopt;
  return Found{std::move(parent), std::move(found), *facts};
}

}  // namespace

std::optional<TemporaryFile> find_temporary_file(const std::filesystem::path& folder,
                                                 const std::filesystem::path& file) {
  const std::optional<Found> found = find_own(folder, file);
  return found ? std::optional(found->described()) : std::nullopt;
}

Deletion delete_old_file(const std::filesystem::path& folder, const std::filesystem::path& file,
                         times::Time unchanged_since) {
  const std::optional<Found> found = find_own(folder, file);
  if (!found) return {Deletion::NotOurs};
  const auto [size, changed] = found->described();
  if (changed > unchanged_since) return {Deletion::TooRecent, size};
  const std::optional<OpenFile> alone = open_alone(found->file);
  if (!alone) return {Deletion::InUse, size};
  // Somebody may have written to it just before.
  if (files::facts(*alone).optional() != found->facts) return {Deletion::TooRecent, size};
  return {remove_name(found->parent, file.filename(), *alone) ? Deletion::Deleted : Deletion::InUse, size};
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
