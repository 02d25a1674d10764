#include <algorithm>
#include <array>
#include <cerrno>
#include <fcntl.h>
#include <fstream>
#include <limits>
#include <linux/openat2.h>
#include <sys/inotify.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "base/logging.h"
#include "platform/accounts.h"
#include "platform/held_folder.h"
#include "platform/linux/folder_trees.h"

/// How FolderTrees looks through folders: at first, and wherever no event tells what happened.
namespace platform {

namespace {

constexpr uint32_t kWanted = IN_CREATE | IN_CLOSE_WRITE | IN_MOVED_FROM | IN_MOVED_TO | IN_DELETE |
                             IN_MOVE_SELF | IN_ONLYDIR | IN_EXCL_UNLINK;

/// We may miss a change by this much, though all before a moment seems told: whoever writes a file may close
/// it later, or stand still in between on a busy computer, and what is written below a new mount is hidden
/// from us before retry() knows of it.
constexpr auto kToldLater = std::chrono::seconds(20);

/// A file that is gone did not change.
bool changed_since(const std::string& path, times::Time since) {
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  return facts.ok() && facts->changed >= since;
}

/// The folder itself. Another account can put a link in its way, which would have us watch ever more of the
/// person's own folders by other names.
Result<OpenFile> open_folder(const std::string& folder) {
  open_how how{};
  how.flags = O_PATH | O_DIRECTORY | O_CLOEXEC;
  how.resolve = RESOLVE_NO_SYMLINKS;
  const long opened = ::syscall(SYS_openat2, AT_FDCWD, folder.c_str(), &how, sizeof how);
  return files::opened(static_cast<int>(opened));
}

std::size_t hash_of(const std::string& folder) { return std::hash<std::string>()(folder); }

AppError watch_error(int system_error) {
  if (system_error != ENOSPC) return error::io(system_error);
  return {error::Kind::Io, "the system's table of watched folders is full", ENOSPC};
}

}  // namespace

std::size_t FolderTrees::most_watches() {
  std::size_t most = std::numeric_limits<std::size_t>::max();
  for (const char* limit : {"/proc/sys/fs/inotify/max_user_watches", "/proc/sys/user/max_inotify_watches"}) {
    std::size_t allowed = 0;
    if (std::ifstream(limit) >> allowed) most = std::min(most, allowed - allowed / 4);
  }
  return most;
}

/// A folder that stands in another's place brings its old files, and so does what is mounted below by now, or
/// was then and hid them.
void FolderTrees::look_since(const ToldUntil& since, Tree& tree) {
  const auto since_when = [&](const std::string& folder) {
    const auto known = since.folders.find(folder);
    const Result<files::Facts> facts = files::facts(folder, files::Links::Refuse);
    const bool is_known = known != since.folders.end();
    if (is_known && facts.ok() && facts->identity.second == known->second) return since.moment - kToldLater;
    forget_tree(folder);  // others may have watched it all the time
    return kAlways;
  };
  tree.push_back({place_, since_when(place_)});
  std::set<std::string> mounts = mounts_.here;
  for (const auto& [folder, number] : since.folders) mounts.insert(folder);
  for (const std::string& mount : mounts) {
    const bool is_below = mount != place_ && files::lies_in(mount, place_);
    if (is_below && reaches(mount) && since_when(mount) == kAlways) look_at(mount, kAlways);
  }
}

/// The system dropped events. Whatever changed since all was well is told again, once everything has been
/// looked through that waits for it already. A top without a watch stands in another's place by then, and all
/// that it brought is news.
void FolderTrees::look_everywhere() {
  has_missed_events_ = true;
  Tree everything = {{.folder = place_, .since = settled_ - kToldLater, .is_in_watched = true}};
  if (looks_.trees.empty() || looks_.trees.front() != everything)
    looks_.trees.push_front(std::move(everything));
}

void FolderTrees::look_on(std::chrono::nanoseconds longest) {
  const auto end = std::chrono::steady_clock::now() + longest;
  while (is_looking()) {
    Looks& looks = looks_.trees.empty() ? looks_at_others_ : looks_;
    Tree& newest = looks.trees.back();
    if (!looks.current && !newest.empty()) {
      Look look = std::move(newest.front());
      newest.pop_front();
      looks.current = begin(std::move(look), &looks == &looks_ ? &newest : nullptr);
    }
    if (looks.current && !go_on(*looks.current, end)) looks.current.reset();
    if (!looks.current && newest.empty()) looks.trees.pop_back();
    if (std::chrono::steady_clock::now() >= end) return;
  }
}

bool FolderTrees::is_left_out(const std::string& folder, const files::Facts& facts) const {
  return std::ranges::any_of(left_out_, [&](const std::filesystem::path& left_out) {
    if (!folder.ends_with(left_out.filename().native())) return false;
    const Result<files::Facts> found = files::facts(left_out);
    return found.ok() && found->identity == facts.identity;
  });
}

bool FolderTrees::is_others(const std::string& folder, const files::Facts& facts) const {
  return is_another_accounts(facts.owner) && folder != place_;
}

Result<FolderTrees::Entered> FolderTrees::enter(const std::string& folder) {
  if (!reaches(folder)) return error::io(ENOENT);
  OpenFile opened = TRY(open_folder(folder));
  if (is_distant(opened) == (reach_ == Reach::Here)) return error::io(ENOENT);  // it was mounted just now
  const files::Facts facts = TRY(files::facts(opened));
  if (is_left_out(folder, facts)) return error::io(ENOENT);
  const bool belongs_to_others = is_others(folder, facts);
  std::string place = path_of(opened);
  const int watch = TRY(add_watch(folder, place, belongs_to_others));
  return Entered{std::move(opened), std::move(place), facts.identity.second, watch, belongs_to_others};
}

Result<int> FolderTrees::add_watch(const std::string& folder, const std::string& place, bool is_others) {
  for (;;) {
    const bool is_full = !has_room(folder, is_others);
    const int watch = is_full ? -1 : ::inotify_add_watch(folders_.queue(), place.c_str(), kWanted);
    if (watch >= 0) return watch;
    if (!is_full && errno != ENOSPC) return error::io(errno);
    if (is_others) return error::io(kTooManyOfOthers);
    if (!WatchedFolders::end_one_of_others()) return error::io(ENOSPC);
  }
}

bool FolderTrees::has_room(const std::string& folder, bool is_others) const {
  const bool is_new = !folders_.has(folder);
  const std::size_t others = looks_at_others_.count() + (is_new ? folders_.count_of_others() : 0);
  if (is_others && others >= most_watches_ / 4) return false;
  return !is_new || folder == place_ || folders_.count() < most_watches_;
}

bool FolderTrees::look_later(Look look, Tree* tree) {
  if (!reaches(look.folder)) return false;
  const Result<files::Facts> facts = files::facts(look.folder, files::Links::Refuse);
  if (!facts.ok() && files::is_gone(facts.error())) return false;
  look.is_others = look.folder != place_ && (!facts.ok() || is_others(look.folder, *facts));
  if (look.is_others && !has_room(look.folder, true)) {
    failed(look, kTooManyOfOthers);
    return false;
  }
  if (look.is_others) {
    if (look.since == kAlways && !others_to_find_.insert(hash_of(look.folder)).second) return true;
    if (looks_at_others_.trees.empty()) looks_at_others_.trees.emplace_back();
    tree = &looks_at_others_.trees.back();
  } else if (tree == nullptr) {
    tree = &looks_.trees.emplace_back();
  }
  tree->push_back(std::move(look));
  return true;
}

/// What can't be entered because it has another name by now is found unwatched below that name.
std::optional<FolderTrees::Listing> FolderTrees::begin(Look look, Tree* tree) {
  looks_after_renaming_.erase(look.folder);
  if (look.is_others && look.since == kAlways) others_to_find_.erase(hash_of(look.folder));
  Result<Entered> entered = enter(look.folder);
  if (!entered.ok()) {
    failed(look, entered.error().system_error);
    return std::nullopt;
  }
  const bool is_new = folders_.add(entered->watch, look.folder, entered->is_others);
  if (look.folder == place_ || mounts_.here.contains(look.folder)) numbers_[look.folder] = entered->number;
  if (!is_new && look.since == kAlways) return std::nullopt;  // its watch has told everything
  std::error_code failure;
  std::filesystem::directory_iterator next(entered->place, failure);
  if (failure) {
    forget_watch(entered->watch);
    failed(look, failure.value());
    return std::nullopt;
  }
  const Result<files::Facts> now = files::facts(entered->folder);
  const bool has_changed = now.ok() && now->changed >= look.since;
  const bool may_just_have_come = has_changed && look.is_in_changed;
  if (is_new && (look.is_in_watched || may_just_have_come)) look.since = kAlways;
  return Listing{std::move(look), std::move(entered).value(), std::move(next), tree, is_new, has_changed};
}

bool FolderTrees::go_on(Listing& listing, std::chrono::steady_clock::time_point end) {
  constexpr int kAtOnce = 16;  // another computer may take its time for each
  std::error_code failure;
  for (int count = 1; listing.next != std::filesystem::directory_iterator(); ++count) {
    look_at_entry(*listing.next, listing);
    listing.next.increment(failure);
    if (failure) {
      const Look look = listing.look;
      forget_watch(listing.folder.watch);  // and the listing with it: the next look finds the folder as new
      failed(look, failure.value());
      return false;
    }
    if (count % kAtOnce == 0 && std::chrono::steady_clock::now() >= end) return true;
  }
  return false;
}

void FolderTrees::look_at_entry(const std::filesystem::directory_entry& entry, const Listing& listing) {
  const Look& look = listing.look;
  const std::string path = look.folder + entry.path().native().substr(listing.folder.place.size());
  if (mounts_.elsewhere.contains(path) || is_out_of_reach(path)) return;
  std::error_code failure;
  if (entry.is_symlink(failure)) return;
  if (entry.is_directory(failure)) {
    look_later({path, look.since, look.is_first, !listing.is_new, listing.has_changed}, listing.tree);
    return;
  }
  if (!entry.is_regular_file(failure)) return;
  names_.add_found(listing.folder.watch, std::string_view(path).substr(path.rfind('/') + 1));
  if (look.since == kAlways) {
    tell_found(path, FileEventKind::Created);
  } else if ((listing.has_changed || !look.is_first) && changed_since(path, look.since)) {
    tell_found(path, FileEventKind::Written);
  }
}

/// What happened to it of late was no event, because nobody watched or the system dropped it.
void FolderTrees::tell_found(const std::string& path, FileEventKind kind) {
  tell(changed_since(path, times::now() - kUntilFetched) ? kind : FileEventKind::Found, path);
}

void FolderTrees::failed(const Look& look, int system_error) {
  // It is gone or no folder any more, or nobody can open it: links lead in a circle, or too many folders lie
  // in each other. Or it is somebody else's, whose files we could not read either.
  constexpr std::array kNothingToWatch = {ENOENT, ENOTDIR, ELOOP, ENAMETOOLONG};
  if (std::ranges::find(kNothingToWatch, system_error) != kNothingToWatch.end()) return;
  if (system_error == EACCES && look.folder != place_) {
    note_if_closed_to_us(look.folder);
    return;
  }
  const bool is_left_out = system_error == kTooManyOfOthers;
  if (is_left_out && !std::exchange(has_left_out_others_, true))
    logging::warn("Not all folders are watched: other accounts have too many, such as {}", look.folder);
  const times::Time since = look.since == kAlways ? settled_ : look.since;
  if (!is_left_out) keep_untold(since);
  // Below a watched top, a folder without a watch is news as a whole anyway.
  const times::Time look_since = look.folder == place_ ? look.since : since;
  const times::Time earliest = std::min(failure_ ? failure_->since : look_since, look_since);
  // The person's folder comes first: there may be room for it when there is none for others'.
  if (!failure_ || (!is_left_out && !unwatched()))
    failure_ = {look.folder, watch_error(system_error), earliest};
  failure_->since = earliest;
}

std::optional<UnwatchedFolder> FolderTrees::unwatched() const {
  if (!failure_ || failure_->error.system_error == kTooManyOfOthers) return std::nullopt;
  return UnwatchedFolder{failure_->folder, failure_->error};
}

}  // namespace platform
