#include "protection/monitors/ransomware_activity.h"

#include <algorithm>
#include <utility>

#include "base/locked.h"
#include "protection/monitors/ransomware_names.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;
using platform::FileEventKind;

constexpr auto kWindow = 10s;
constexpr std::size_t kManyChanges = 20;
constexpr std::size_t kManyRenames = 10;
constexpr std::size_t kManyRansomRenames = 3;
constexpr std::size_t kFilesToCheck = 12;
/// Ransomware may write its copies into a folder of tools while the originals vanish elsewhere.
constexpr auto kAfterRemoval = 2s;
constexpr auto kQuiet = 30s;
/// It may make all its copies first.
constexpr auto kUntilLost = 1h;
constexpr std::size_t kMostMoves = 10'000;

/// What kinds of files came into protected folders from outside, by the numbers of their moves, which the
/// system counts for all. Each folder has trackers of its own: when a file moves from one to another, each
/// hears its half, and either may come first.
Locked<std::map<uint32_t, std::string>> kinds_moved_in;

bool has_new_name(const platform::FileEvent& event) {
  using enum FileEventKind;
  return event.kind == Created || event.kind == RenamedTo || event.kind == MovedIn;
}

std::size_t count_scrambled(const std::vector<SuspiciousFile>& files) {
  return std::ranges::count(files, true, &SuspiciousFile::is_scrambled);
}

/// Whether only their last endings tell the scrambled ones apart, as with an archive's "film.z01" and
/// "film.z02". What ransomware makes has the names of many files, or random ones.
bool are_parts_of_one(const std::vector<SuspiciousFile>& files) {
  const auto first = std::ranges::find(files, true, &SuspiciousFile::is_scrambled);
  return std::ranges::all_of(files, [&](const SuspiciousFile& file) {
    return file.is_scrambled != true || (!file.is_over_document && file.path.stem() == first->path.stem());
  });
}

/// Of those that give an answer.
bool most_are_scrambled(const std::vector<SuspiciousFile>& files) {
  constexpr std::size_t kFewestAnswers = 4;
  const std::size_t scrambled = count_scrambled(files);
  const std::size_t answers = scrambled + std::ranges::count(files, false, &SuspiciousFile::is_scrambled);
  return answers >= kFewestAnswers && 3 * scrambled >= 2 * answers;
}

}  // namespace

std::size_t RecentFiles::note(const SuspiciousFile& file, Moment now) {
  auto& files = folders_[file.path.parent_path()];
  files[file.path] = {now, file.is_over_document};
  std::erase_if(files, [&](const auto& known) { return now - known.second.when >= kWindow; });
  return files.size();
}

std::vector<SuspiciousFile> RecentFiles::newest(const std::string& folder) const {
  const auto found = folders_.find(folder);
  if (found == folders_.end()) return {};
  std::vector<std::pair<std::string, Change>> changes(found->second.begin(), found->second.end());
  std::ranges::sort(changes, std::greater(), [](const auto& change) { return change.second.when; });
  changes.resize(std::min(changes.size(), kFilesToCheck));
  std::vector<SuspiciousFile> files;
  for (auto& [path, change] : changes) files.push_back({std::move(path), change.is_over_document});
  return files;
}

void RecentFiles::drop_old(Moment now) {
  std::erase_if(folders_, [&](const auto& folder) {
    return std::ranges::all_of(folder.second,
                               [&](const auto& file) { return now - file.second.when >= kWindow; });
  });
}

void ActivityTracker::follow_moves() {
  const auto kinds = kinds_moved_in.lock_anyway();
  std::erase_if(departed_, [&](const auto& departed) {
    const auto came = kinds->find(departed.first);
    if (came == kinds->end()) return false;
    stands_elsewhere(departed.second.path, came->second, true);
    return true;
  });
}

void ActivityTracker::hear_of_gone(const platform::FileEvent& event, Moment now) {
  const std::filesystem::path folder = event.path.parent_path();
  drop_old(now);
  if (has_new_name(event) || event.kind == FileEventKind::Written) {
    lost_.changed(folder, now);
    count_in(event);
  } else if (platform::removes_name(event.kind)) {
    harmless_by_name_.erase(event.path);
    lost_.went(folder, kind_of(event.path), now);
    if (event.kind == FileEventKind::RenamedFrom && departed_.size() < kMostMoves)
      departed_.insert_or_assign(event.move, Departed{event.path, now});
    // Browsers delete their journals and locks all the time, and fill their caches beside them.
    if (is_named_like_a_document(event.path) && !is_kept_by_a_program(folder, protected_))
      vanished_->note(event, protected_folder_of(folder, protected_), now);
  }
}

std::optional<SuspiciousFolder> ActivityTracker::hear(const platform::FileEvent& event, Moment now) {
  const bool is_new_name = has_new_name(event);
  if (!is_new_name && event.kind != FileEventKind::Written) return std::nullopt;
  const std::filesystem::path folder = event.path.parent_path();
  drop_old(now);
  if (alerted_.contains(folder)) return std::nullopt;
  const std::string kind = kind_of(event.path);
  const bool is_over_another = !is_new_name || event.had_file;
  const SuspiciousFile file{event.path, is_over_another && is_document_or_text(kind)};
  const bool is_counted = counts(event.path, now);
  if (is_counted) lost_.changed(folder, now);
  count_in(event);
  const bool is_ransom_name =
      (is_new_name && has_ransom_extension(event.path)) || harmless_by_name_.contains(event.path);
  if (is_ransom_name && ransom_renames_.note(file, now) >= kManyRansomRenames &&
      looked_at_by_name_.insert(folder).second) {
    SuspiciousFolder suspicious{folder, ransom_renames_.newest(folder), true};
    ransom_renames_.forget(folder);
    return suspicious;
  }
  if (keep_for_later(file, is_counted, now) || !is_counted) return std::nullopt;
  const bool is_renamed = (is_new_name && event.kind != FileEventKind::Created) || is_ransom_name;
  RecentFiles& recent = is_renamed ? renames_ : changes_;
  const std::size_t many = is_renamed ? kManyRenames : kManyChanges;
  if (recent.note(file, now) < many) return std::nullopt;
  later_[folder] = {};
  return SuspiciousFolder{folder, recent.newest(folder)};
}

bool ActivityTracker::looked(SuspiciousFolder suspicious, Moment now) {
  auto& [folder, files, is_by_name] = suspicious;
  follow_moves();
  if (is_by_name) {
    looked_at_by_name_.erase(folder);
    if (count_scrambled(files) >= kManyRansomRenames) return leave_alone(folder);
    for (const SuspiciousFile& file : files) harmless_by_name_.insert(file.path);
    return false;
  }
  // Ransomware may copy documents to another folder, delete them and encrypt the copies at once. The system
  // then tells of each copy only once, as of a new file.
  const std::filesystem::path protected_folder = protected_folder_of(folder, protected_);
  for (SuspiciousFile& file : files) {
    if (is_document_or_text(kind_of(file.path)) &&
        vanished_->was_deleted_elsewhere(file.path.filename(), protected_folder, file.written))
      file.is_over_document = true;
  }
  const bool are_scrambled = most_are_scrambled(files) && !are_parts_of_one(files);
  if (are_scrambled && lost_for(suspicious) >= enough_lost(suspicious)) return leave_alone(folder);
  if (are_scrambled) wait_for_losses(suspicious, now);
  changes_.forget(folder);
  renames_.forget(folder);
  later_[folder].quiet_until = now + kQuiet;
  return false;
}

bool ActivityTracker::leave_alone(const std::filesystem::path& folder) {
  later_.erase(folder);
  scrambled_.erase(folder);
  return alerted_.insert(folder).second;
}

/// Half as many as there are scrambled ones, with those that these took the place of. A hundred are enough,
/// whatever else came.
std::size_t ActivityTracker::enough_lost(const SuspiciousFolder& scrambled) const {
  std::size_t looked_at = 0, over_documents = 0, came = kManyChanges;
  for (const SuspiciousFile& file : scrambled.files) {
    if (file.is_scrambled != true) continue;
    ++looked_at;
    if (file.is_over_document) ++over_documents;
    came = std::max(came, lost_.more_of(scrambled.folder, kind_of(file.path)));
  }
  if (2 * over_documents >= looked_at) return 0;
  constexpr std::size_t kMost = 100;
  return std::min(kMost, came / 2 - came * over_documents / looked_at);
}

std::size_t ActivityTracker::lost_for(const SuspiciousFolder& scrambled) const {
  const std::filesystem::path& folder = scrambled.folder;
  LostFiles::Kinds kinds;
  for (const SuspiciousFile& file : scrambled.files)
    if (file.is_scrambled == true) kinds.insert(kind_of(file.path));
  const LostFiles::Lost lost = lost_.in(folder, kinds);
  const std::size_t here = is_kept_by_a_program(folder, protected_) ? lost.documents : lost.all;
  // Copies may lie below their originals. Later, what people delete up there has nothing to do with them.
  return later_.contains(folder) ? here + lost_.documents_above(folder) : here;
}

void ActivityTracker::wait_for_losses(const SuspiciousFolder& scrambled, Moment now) {
  constexpr std::size_t kMostFolders = 1000;
  if (scrambled_.size() >= kMostFolders)
    scrambled_.erase(
        std::ranges::min_element(scrambled_, {}, [](const auto& waiting) { return waiting.second.until; }));
  scrambled_[scrambled.folder] = {now + kUntilLost, enough_lost(scrambled), scrambled};
}

std::vector<SuspiciousFolder> ActivityTracker::to_look_at_again(Moment now) {
  std::vector<SuspiciousFolder> suspicious;
  follow_moves();
  const auto is_quiet_over = [&](const LaterChanges& changes) {
    return changes.quiet_until && now >= *changes.quiet_until;
  };
  for (auto& [folder, changes] : later_) {
    if (!is_quiet_over(changes) || changes.files.size() < kManyChanges) continue;
    changes.files.resize(kFilesToCheck);
    suspicious.push_back({folder, {changes.files.begin(), changes.files.end()}});
    changes = {};
  }
  std::erase_if(later_, [&](const auto& later) { return is_quiet_over(later.second); });
  std::erase_if(scrambled_, [&](const auto& scrambled) {
    const auto& [folder, waiting] = scrambled;
    const bool has_lost = lost_for(waiting.scrambled) >= waiting.enough_lost;
    if (has_lost) {
      suspicious.push_back(waiting.scrambled);
      later_[folder].quiet_until.reset();
    }
    return has_lost || now >= waiting.until;
  });
  return suspicious;
}

/// In a folder that a program keeps, thousands of files change at every build.
bool ActivityTracker::counts(const std::filesystem::path& file, Moment now) const {
  return !is_kept_by_a_program(file.parent_path(), protected_) || is_named_like_a_document(file) ||
         now - vanished_->last() < kAfterRemoval;
}

void ActivityTracker::count_in(const platform::FileEvent& event) {
  const std::filesystem::path folder = event.path.parent_path();
  const std::string kind = kind_of(event.path);
  if (event.kind == FileEventKind::Written) return lost_.written(folder, kind);
  lost_.came(folder, kind);
  if (event.kind == FileEventKind::MovedIn) {
    const auto kinds = kinds_moved_in.lock_anyway();
    kinds->insert_or_assign(event.move, kind);
    if (kinds->size() > kMostMoves) kinds->erase(kinds->begin());  // the oldest: the system counts up
  }
  if (event.kind != FileEventKind::RenamedTo) return;
  const auto departed = departed_.extract(event.move);
  if (!departed) return;
  const std::filesystem::path& was = departed.mapped().path;
  stands_elsewhere(was, kind, was.parent_path() != folder);
}

void ActivityTracker::stands_elsewhere(const std::filesystem::path& was, const std::string& kind,
                                       bool is_in_another) {
  const std::string old_kind = kind_of(was);
  // A document with another ending may be encrypted afterwards.
  const bool may_be_whole = old_kind == kind ? is_in_another : !is_document_or_text(old_kind);
  if (may_be_whole) lost_.renamed(was.parent_path(), old_kind);
}

bool ActivityTracker::keep_for_later(const SuspiciousFile& file, bool is_counted, Moment now) {
  const auto later = later_.find(file.path.parent_path());
  if (later == later_.end()) return false;
  auto& [quiet_until, files] = later->second;
  if (quiet_until && now >= *quiet_until) return false;
  if (!is_counted) return true;
  std::erase_if(files, [&](const SuspiciousFile& known) { return known.path == file.path; });
  files.push_front(file);
  if (files.size() > kManyChanges) files.pop_back();
  return true;
}

/// Over weeks, files change in very many folders.
void ActivityTracker::drop_old(Moment now) {
  if (now - dropped_old_at_ < kWindow) return;
  dropped_old_at_ = now;
  std::erase_if(departed_, [&](const auto& departed) { return now - departed.second.when >= kWindow; });
  for (RecentFiles* files : {&changes_, &renames_, &ransom_renames_}) files->drop_old(now);
  lost_.drop_old(now, [this](const std::string& folder) {
    return later_.contains(folder) || scrambled_.contains(folder);
  });
}

}  // namespace monitors
