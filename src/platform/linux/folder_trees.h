#pragma once

#include <cerrno>
#include <chrono>
#include <cstdint>
#include <list>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/files.h"
#include "base/times.h"
#include "platform/file_events.h"
#include "platform/linux/known_names.h"
#include "platform/linux/mount_table.h"
#include "platform/linux/watched_folders.h"
#include "platform/mounts.h"

struct inotify_event;

namespace platform {

/// Watches a folder with all below it through a queue of the system. It has no thread: whoever owns it waits
/// for the queue, reads it, and lets it look through folders piece by piece. For one thread.
///
/// Another account can make folders by the hundred thousand, in /tmp or in a shared folder among the person's
/// own. So what counts is who owns a folder: those of the person and of root are looked through first, and
/// others' take a quarter of all watches at most, and give them back where the person's need them. That some
/// of others' have none is no failure.
///
/// What it doesn't reach it never asks anything of, since whoever does so may wait for ever.
class FolderTrees {
 public:
  static Result<FolderTrees> open(std::filesystem::path top, std::vector<std::filesystem::path> left_out = {},
                                  Reach reach = Reach::Here);

  /// To be called first, and for whoever watches from then on, too. What changed since an earlier watch is
  /// told; without one, what the top held before the first asked for it is old news.
  void watch(const std::optional<ToldUntil>& since = {}, times::Time asked_at = times::now());

  /// Whether another FolderTrees has to watch the top.
  bool lies_elsewhere() const { return is_real_place_distant(place_); }

  /// Waits until events wait in the queue, something was mounted or taken away, `wake_up` can be read or the
  /// time has passed.
  void wait(const OpenFile& wake_up, std::chrono::milliseconds longest);
  /// Takes what waits in the queue. False when there is more than can be taken at once.
  bool read_queue();

  /// Whether folders wait to be looked through.
  bool is_looking() const { return !looks_.trees.empty() || !looks_at_others_.trees.empty(); }
  void look_on(std::chrono::nanoseconds longest);

  /// To be called before each read: no event tells what is mounted over a folder, or taken away again.
  void follow_mounts();
  /// To be called every few seconds, for what no event tells either: that another folder stands in the top's
  /// place, that a folder can be watched or a file read by now, and that nobody has closed a new file yet.
  void retry();

  /// Not while it is_looking().
  ToldUntil told_until() const { return {untold_since_.value_or(settled_), numbers_}; }
  /// What happened since the last call.
  std::vector<FileEvent> take_events() { return std::exchange(events_, {}); }
  /// The first folder that can't be watched.
  std::optional<UnwatchedFolder> unwatched() const;

 private:
  /// Whoever was told of a file may come for it this much later, and not find it once its folder was renamed.
  static constexpr std::chrono::minutes kUntilFetched{1};
  /// Why another account's folder is not watched: there are too many.
  static constexpr int kTooManyOfOthers = EDQUOT;
  /// For a Look: whatever is there is news.
  static constexpr times::Time kAlways = times::Time::min();

  /// A folder to watch and look through, with all below it. Files that changed before `since` are old news.
  struct Look {
    std::string folder;
    times::Time since;
    /// Nobody asks what happened before: files are passed over where the folder itself did not change.
    bool is_first = false;
    /// The folder above it was watched before. If this one was not, nobody has looked through it yet.
    bool is_in_watched = false;
    /// Something came into the folder above it, which may be this one.
    bool is_in_changed = false;
    /// It seemed to belong to another account.
    bool is_others = false;
    friend bool operator==(const Look&, const Look&) = default;
  };
  /// The upper folders first.
  using Tree = std::list<Look>;
  struct Failure {
    std::string folder;
    AppError error;
    times::Time since;
  };
  /// A folder that is held and watched.
  struct Entered {
    OpenFile folder;
    /// A path that leads to this very folder while it is held.
    std::string place;
    uint64_t number = 0;
    int watch = -1;
    bool is_others = false;
  };
  /// A folder that is being looked through. One with very many files takes several turns.
  struct Listing {
    Look look;
    Entered folder;
    std::filesystem::directory_iterator next;
    /// The tree that it is of; nullptr for another account's folder.
    Tree* tree = nullptr;
    bool is_new = false;
    bool has_changed = false;
  };
  struct Looks {
    /// The newest last and looked through first, so that a folder made a moment ago never waits for a large
    /// tree.
    std::list<Tree> trees;
    std::optional<Listing> current;
    std::size_t count() const { return trees.empty() ? 0 : trees.back().size(); }
  };
  struct Departed {
    std::string path;
    bool is_folder = false;
  };

  FolderTrees(OpenFile queue, std::filesystem::path top, std::vector<std::filesystem::path> left_out,
              Reach reach);

  /// A quarter of what the system allows stays for other programs.
  static std::size_t most_watches();

  void handle(const inotify_event& event);
  /// Whether the path is longer than any that can be opened.
  bool is_out_of_reach(const std::string& path);
  void handle_folder(const inotify_event& event, const std::string& path);
  void handle_file(const inotify_event& event, const std::string& path);
  void end_gulp();
  void tell_linked_files();
  void tell(FileEventKind kind, std::string path, bool had_file = false, uint32_t move = 0);
  /// Whether it is.
  bool note_if_closed_to_us(const std::string& path);
  void tell_found(const std::string& path, FileEventKind kind);

  /// Nobody is asked but the system's table of mounts. Of a path without links.
  bool reaches(const std::filesystem::path& path) const {
    return is_real_place_distant(path) == (reach_ == Reach::Elsewhere);
  }
  std::string find_place() const;
  void take_mounts();
  bool is_left_out(const std::string& folder, const files::Facts& facts) const;
  bool is_others(const std::string& folder, const files::Facts& facts) const;
  Result<Entered> enter(const std::string& folder);
  /// `place` leads to the folder. The person's takes its watch from others' when no more are left.
  Result<int> add_watch(const std::string& folder, const std::string& place, bool is_others);
  void failed(const Look& look, int system_error);
  void keep_untold(times::Time since);
  bool has_room(const std::string& folder, bool is_others) const;
  /// In this tree, or in a new one. Another account's folder waits behind all of the person's; there are
  /// never more of those than could be watched. False when there is nothing to look at, or no room.
  bool look_later(Look look, Tree* tree);
  bool look_at(std::string folder, times::Time since) {
    return look_later({std::move(folder), since}, nullptr);
  }
  /// Nothing when there is no need to go on, or no way.
  std::optional<Listing> begin(Look look, Tree* tree);
  /// False when it is at its end.
  bool go_on(Listing& listing, std::chrono::steady_clock::time_point end);
  void look_at_entry(const std::filesystem::directory_entry& entry, const Listing& listing);
  void folder_renamed(const std::string& from, const std::string& to);
  /// Whether it had been taken for the person's folders.
  bool forget_watch(int watch);
  void forget_tree(const std::string& folder);
  void forget_everything();
  void look_everywhere();
  void look_for_another_top();
  void retry_what_failed();
  void look_at_what_was_closed();
  void look_at_opened(const std::string& path);
  void forget_gone_folders();
  void look_since(const ToldUntil& since, Tree& tree);

  /// As its owner calls it, and where it really lies, which is how events name it.
  std::filesystem::path top_;
  std::string place_;
  std::vector<std::filesystem::path> left_out_;
  WatchedFolders folders_;
  /// Folders that we watch at most.
  std::size_t most_watches_ = most_watches();
  Reach reach_;
  /// Tells of changes for as long as it is open.
  OpenFile mount_table_;
  std::shared_ptr<const Mounts> known_mounts_;
  /// Those that are looked through where they lie below the top, and all others.
  MountPoints mounts_;
  /// Of the top and of what is mounted below it, once they are watched.
  std::map<std::string, uint64_t> numbers_;
  Looks looks_;
  /// All in one tree. Their turn comes when nothing else waits.
  Looks looks_at_others_;
  std::optional<Failure> failure_;
  bool has_left_out_others_ = false;
  std::vector<FileEvent> events_;
  /// How long all paths were that the system told of in this gulp.
  std::size_t gulp_size_ = 0;
  /// Whether there ever was such a file. Once its folder has a shorter path, it is news.
  bool any_out_of_reach_ = false;
  KnownNames names_;
  /// New files that were not closed yet, each with whether its name was known, and those among them that came
  /// with this gulp.
  std::unordered_map<std::string, bool> open_files_;
  std::vector<std::string> just_opened_;
  /// Files and folders that were told or met, and that we may not read: another account's, say, which may be
  /// given to this one. Those of other accounts apart, so that they take no room from root's.
  std::map<bool, std::set<std::string>> closed_to_us_;
  bool has_missed_events_ = false;
  /// What left its name in this gulp, by the number that joins it to its arrival.
  std::unordered_map<uint32_t, Departed> departed_;
  /// Folders that got another name in this gulp, and those that wait to be looked through for that.
  std::unordered_set<std::string> renamed_;
  std::unordered_set<std::string> looks_after_renaming_;
  /// Hashes of other accounts' folders that wait to be looked through as new ones: once is enough, however
  /// often they are renamed before their turn comes.
  std::unordered_set<std::size_t> others_to_find_;
  /// Everything that happened before this moment was told, but for what follows.
  times::Time settled_ = times::now();
  /// Since when there are new files that nobody has closed, or folders that can't be watched. The next watch
  /// has to look for them if this one ends before it can tell.
  std::optional<times::Time> untold_since_;
};

}  // namespace platform
