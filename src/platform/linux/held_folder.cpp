#include "platform/held_folder.h"

#include <cerrno>
#include <deque>
#include <fcntl.h>
#include <linux/limits.h>
#include <linux/openat2.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "platform/accounts.h"
#include "platform/mounts.h"

namespace platform {

namespace {

Result<OpenFile> open_below(const OpenFile& folder, const std::filesystem::path& way, uint64_t flags) {
  open_how how{};
  how.flags = O_PATH | O_CLOEXEC | flags;
  how.resolve = RESOLVE_BENEATH | RESOLVE_NO_SYMLINKS | RESOLVE_NO_XDEV;
  return files::opened(
      static_cast<int>(::syscall(SYS_openat2, folder.number(), way.c_str(), &how, sizeof how)));
}

/// Whether somebody else can write there. A group of one's own has the account's number, and with an access
/// list the group's right stands for everybody on it.
bool is_writable_to_others(const OpenFile& folder, const struct stat& facts) {
  if ((facts.st_mode & S_IWOTH) != 0) return true;
  if ((facts.st_mode & S_IWGRP) == 0) return false;
  const bool is_own_group = facts.st_gid == ::getegid() && facts.st_gid == ::geteuid();
  return !is_own_group || ::getxattr(path_of(folder).c_str(), "system.posix_acl_access", nullptr, 0) > 0;
}

/// Whether only the person and root can have given this name there to what belongs to this account. Others
/// may move what is the person's into each other's place.
bool is_name_ours(const OpenFile& folder, uid_t owner) {
  struct stat facts {};
  if (::fstat(folder.number(), &facts) != 0 || is_another_accounts(facts.st_uid)) return false;
  const bool keeps_others_off = (facts.st_mode & S_ISVTX) != 0 && !is_another_accounts(owner);
  return keeps_others_off || !is_writable_to_others(folder, facts);
}

}  // namespace

std::filesystem::path path_of(const OpenFile& file) {
  // "self" would be another process to one that is started.
  return "/proc/" + std::to_string(::getpid()) + "/fd/" + std::to_string(file.number());
}

/// The way to a folder, gone step by step: each step starts at a folder that is held.
class WayToFolder {
 public:
  WayToFolder(const std::filesystem::path& path, LinksOf followed, bool makes_missing)
      : begins_at_(path.is_absolute() ? "/" : "."), followed_(followed), makes_missing_(makes_missing) {
    go_on_with(path);
  }

  Result<HeldFolder> to_the_end() {
    TRY(begin());
    while (!ahead_.empty()) TRY(step(Last::IsFolder));
    return HeldFolder(std::move(folder_));
  }

  /// The last name may be anything but a link that is followed. `mount` is where the path lies.
  Result<FilePlace> to_the_last_name(std::filesystem::path mount) {
    TRY(begin());
    while (last_.empty()) {
      if (ahead_.empty()) return error::io(EISDIR);
      TRY(step(Last::IsFile));
    }
    return FilePlace{HeldFolder(std::move(folder_)), std::move(last_), is_ours_, std::move(mount)};
  }

 private:
  enum class Last { IsFolder, IsFile };

  static constexpr int kFollowsNothing = O_PATH | O_NOFOLLOW | O_CLOEXEC;

  Result<> begin() {
    if (folder_.number() < 0)
      folder_ = TRY(files::opened(::open(begins_at_, O_PATH | O_DIRECTORY | O_CLOEXEC)));
    return {};
  }

  /// An absolute path begins anew.
  void go_on_with(const std::filesystem::path& path) {
    if (path.is_absolute()) {
      folder_ = OpenFile(::open("/", O_PATH | O_DIRECTORY | O_CLOEXEC));
      is_ours_ = true;
    }
    const std::filesystem::path names = path.relative_path();
    auto first = ahead_.begin();
    for (const std::filesystem::path& name : names) {
      // One that ends with "/" names a folder, as the system has it.
      first = std::next(ahead_.insert(first, name.empty() ? "." : name.native()));
    }
  }

  Result<> step(Last last) {
    const std::string name = std::move(ahead_.front());
    ahead_.pop_front();
    const bool is_file = last == Last::IsFile && ahead_.empty();
    // Asked for as a folder first: only then the system mounts there what it mounts on demand.
    OpenFile next(::openat(folder_.number(), name.c_str(), kFollowsNothing | O_DIRECTORY));
    if (next.number() < 0) next = OpenFile(::openat(folder_.number(), name.c_str(), kFollowsNothing));
    if (next.number() < 0 && errno == ENOENT && is_file) {
      is_ours_ = false;  // anybody may put something there by now
      return end_at(name);
    }
    if (next.number() < 0 && errno == ENOENT && makes_missing_) {
      if (::mkdirat(folder_.number(), name.c_str(), 0777) != 0 && errno != EEXIST) return error::io(errno);
      next = OpenFile(::openat(folder_.number(), name.c_str(), kFollowsNothing));
    }
    if (next.number() < 0) return error::io(errno);

    struct stat found {};
    if (::fstat(next.number(), &found) != 0) return error::io(errno);
    is_ours_ = is_ours_ && is_name_ours(folder_, found.st_uid);
    if (S_ISLNK(found.st_mode)) return follow(next, found.st_uid);
    if (is_file) return end_at(name);
    if (!S_ISDIR(found.st_mode)) return error::io(ENOTDIR);
    folder_ = std::move(next);
    return {};
  }

  Result<> end_at(const std::string& name) {
    last_ = name;
    return {};
  }

  Result<> follow(const OpenFile& link, uid_t owner) {
    constexpr int kMostLinks = 40;  // as many as the system follows
    if (++links_ > kMostLinks) return error::io(ELOOP);
    if (followed_ == LinksOf::PersonAndRoot && is_another_accounts(owner))
      return AppError{error::Kind::Io, "a link of another account is in the way", ELOOP};
    if (followed_ == LinksOf::PersonAndRoot && !is_ours_)
      return AppError{error::Kind::Io, "a link is in the way that other accounts can move", ELOOP};
    char target[PATH_MAX];
    const ssize_t length = ::readlinkat(link.number(), "", target, sizeof target);
    if (length < 0) return error::io(errno);
    go_on_with(std::string(target, static_cast<std::size_t>(length)));
    return {};
  }

  const char* const begins_at_;
  const LinksOf followed_;
  const bool makes_missing_;
  OpenFile folder_;
  std::deque<std::string> ahead_;
  std::string last_;
  /// Whether only the person and root can have put there what was passed so far, since the last link.
  bool is_ours_ = true;
  int links_ = 0;
};

Result<HeldFolder> HeldFolder::open(const std::filesystem::path& folder, LinksOf followed) {
  return WayToFolder(folder, followed, false).to_the_end();
}

Result<HeldFolder> HeldFolder::open_or_make(const std::filesystem::path& folder, LinksOf followed) {
  return WayToFolder(folder, followed, true).to_the_end();
}

Result<HeldFolder> HeldFolder::below(const std::filesystem::path& way) const {
  return HeldFolder(TRY(open_below(folder_, way, O_DIRECTORY)));
}

Result<OpenFile> HeldFolder::find(const std::filesystem::path& way) const {
  return open_below(folder_, way, 0);
}

std::filesystem::path HeldFolder::itself() const { return path_of(folder_); }

std::filesystem::path HeldFolder::at(const std::string& name) const { return itself() / name; }

Result<std::filesystem::path> HeldFolder::real_path() const {
  std::error_code failure;
  std::filesystem::path path = std::filesystem::read_symlink(itself(), failure);
  if (failure) return error::io(failure.value());
  return path;
}

Result<FilePlace> find_place(const std::filesystem::path& file) {
  return WayToFolder(file, LinksOf::PersonAndRoot, false).to_the_last_name(mount_point_of(file));
}

Result<FilePlace> make_place(const std::filesystem::path& file) {
  return WayToFolder(file, LinksOf::PersonAndRoot, true).to_the_last_name(mount_point_of(file));
}

namespace {

/// Where a file gets no second name, such as on a full disk: another account's quota must not protect what it
/// has put there. Whatever takes the name within this last instant would go in its stead.
Result<Removal> remove_in_its_place(const std::filesystem::path& place,
                                    const std::function<bool(const files::Facts& found)>& is_meant) {
  if (!is_meant(TRY(files::facts(place, files::Links::Refuse)))) return Removal::NotMeant;
  TRY(files::remove(place));
  return Removal::Removed;
}

}  // namespace

Result<Removal> remove_exactly(const HeldFolder& folder, const std::string& name, const std::string& aside,
                               const std::function<bool(const files::Facts& found)>& is_meant) {
  const std::filesystem::path place = folder.at(name), taken = folder.at(aside);
  if (files::exists(taken) || !files::rename(place, taken).ok()) return remove_in_its_place(place, is_meant);
  const Result<files::Facts> found = files::facts(taken, files::Links::Refuse);
  const bool is_this = found.ok() && is_meant(*found);
  const Result<> removed = is_this ? files::remove(taken) : Result<>();
  if (is_this && removed.ok()) return Removal::Removed;
  const bool is_back = files::rename_new(taken, place).ok();
  if (!removed.ok()) return removed.error();
  return is_back ? Removal::NotMeant : Removal::Displaced;
}

}  // namespace platform
