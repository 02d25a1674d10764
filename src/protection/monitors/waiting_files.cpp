/*
 * Queues paths by folder, first come, first served. add() gives a new folder the next turn, and
 * take() moves the folder with the lowest turn into in_turn_ and hands out its names one by one.
 * Each entry of folders_ has exactly one in turns_, which holds an iterator to it, so both must
 * change together. events_heard() starts the clearing: names of missing files are set aside first
 * and dropped some rounds later.
 */
#include "protection/monitors/waiting_files.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "base/files.h"
#include "platform/mounts.h"

namespace monitors {

namespace {

// The views point into `names`, which must outlive them unchanged. "a\0b\0a\0" is read at 0, 2 and
// 4 and gives a and b.
std::set<std::string_view> all_of(const std::string& names) {
  std::set<std::string_view> all;
  for (std::size_t at = 0; at < names.size();) {
    const std::string_view name = names.c_str() + at;
    all.insert(name);
    at += name.size() + 1;
  }
  return all;
}

std::string each_once(const std::string& names) {
  std::string kept;
  for (const std::string_view name : all_of(names)) kept.append(name) += '\0';
  return kept;
}

bool is_gone(const std::string& path) {
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  // Any other failure, such as a denied access, doesn't count as gone.
  return !facts.ok() && files::is_gone(facts.error());
}

}  // namespace

bool follow_folder(std::string& path, const std::string& from, const std::string& to) {
  // The slash keeps a rename of /a/b from touching /a/bc. A path equal to `from` has the string's
  // closing zero there and is refused.
  if (!path.starts_with(from) || path[from.size()] != '/') return false;
  path.replace(0, from.size(), to);
  return true;
}

void WaitingFiles::add(std::string_view path) {
  const std::size_t name = path.rfind('/') + 1;
  const auto [known, is_new] = folders_.try_emplace(std::string(path.substr(0, name)));
  Folder& folder = known->second;
  if (is_new) turns_.emplace(folder.turn = ++last_turn_, known);
  folder.names.append(path.substr(name)) += '\0';
  // Roughly the bytes kept: /d/x.txt adds 8, then /d/y adds only 1.
  added_ += path.size() - (is_new ? 0 : name);
}

std::optional<std::string> WaitingFiles::take() {
  if (in_turn_.names.empty()) {
    if (turns_.empty()) return std::nullopt;
    const auto next = turns_.extract(turns_.begin()).mapped();
    // Missed names are given too, as their files may yet turn up.
    in_turn_ = {next->first, each_once(next->second.names + next->second.missed)};
    folders_.erase(next);
  }
  const std::string_view name = in_turn_.names.c_str() + in_turn_.at;
  std::string path = in_turn_.folder + std::string(name);
  in_turn_.at += name.size() + 1;
  if (in_turn_.at == in_turn_.names.size()) in_turn_ = {};
  return path;
}

void WaitingFiles::folder_renamed(const std::string& from, const std::string& to) {
  const std::string before = from + '/';
  follow_folder(in_turn_.folder, from, to);
  std::vector<Folders::node_type> moved;
  for (auto next = folders_.lower_bound(before); next != folders_.end() && next->first.starts_with(before);) {
    moved.push_back(folders_.extract(next++));
  }
  for (Folders::node_type& folder : moved) {
    follow_folder(folder.key(), from, to);
    // Missed files may lie under the new name, so they wait as normal names again.
    folder.mapped().names += std::exchange(folder.mapped().missed, {});
    auto [place, is_moved, left_over] = folders_.insert(std::move(folder));
    if (is_moved) {
      // Taking the node out made the stored iterator invalid.
      turns_[place->second.turn] = place;
    } else {
      // The new path already waits: it keeps its own turn and takes over the names.
      place->second.names += left_over.mapped().names;
      turns_.erase(left_over.mapped().turn);
    }
  }
}

void WaitingFiles::events_heard() {
  // Counts down first, so that no new look starts while missed names still wait to be forgotten.
  if (rounds_left_ > 0 && --rounds_left_ == 0) forget_missed();
  if (rounds_left_ == 0 && added_ >= added_until_look_) look_for_all();
}

void WaitingFiles::look_for_all() {
  /// Within so many, whatever had happened by now is heard, however much it was.
  constexpr int kRounds = 20;
  std::size_t found = 0;
  for (auto& [path, folder] : folders_) {
    // Whoever closes the queue must not wait for a silent folder.
    const bool may_be_silent = platform::is_real_place_distant(path);
    const std::string names = std::exchange(folder.names, {});
    for (const std::string_view name : all_of(names)) {
      std::string& place = !may_be_silent && is_gone(path + std::string(name)) ? folder.missed : folder.names;
      place.append(name) += '\0';
    }
    found += path.size() + folder.names.size();
  }
  added_ = 0;
  // If 5 MiB remain, the next look waits for 5 MiB more.
  added_until_look_ = std::max(found, kLeastToLook);
  rounds_left_ = kRounds;
}

void WaitingFiles::forget_missed() {
  for (auto& [path, folder] : folders_) {
    folder.missed = {};
    // The turn goes first, while its folder still exists.
    if (folder.names.empty()) turns_.erase(folder.turn);
  }
  std::erase_if(folders_, [](const auto& folder) { return folder.second.names.empty(); });
}

}  // namespace monitors
