/*
 * Translates between the watch numbers of an inotify queue and folders, by a tree with one node
 * for each name in a path. by_watch_ points into that tree, and a path is put together from the
 * names on the way up, so a rename moves one node and leaves those below it as they are. add,
 * forget and rename let go of watches through clear, which keeps by_watch_ and the counts in step.
 * The list of queues and their sets are shared under one lock, but the tree is not, so
 * end_one_of_others leaves the tree alone.
 */
#include "platform/linux/watched_folders.h"

#include <algorithm>
#include <sys/inotify.h>
#include <utility>

namespace platform {

namespace {

/// Takes the first name off a path; empty at its end.
std::string_view next_name(std::string_view& path) {
  // From "/home//ana" this takes "home" and leaves "//ana". Where only slashes remain, the search
  // finds nothing and min cuts off the whole rest.
  path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
  const std::string_view name = path.substr(0, path.find('/'));
  path.remove_prefix(name.size());
  return name;
}

}  // namespace

WatchedFolders::WatchedFolders(OpenFile queue) : queue_(new Queue{std::move(queue)}) {
  const auto queues = queues_.lock_anyway();
  // The list holds weak pointers, so it keeps no queue alive; entries of queues that have ended
  // are swept out here.
  std::erase_if(*queues, [](const auto& known) { return known.expired(); });
  queues->push_back(queue_);
}

std::size_t WatchedFolders::count_of_others() const {
  const auto queues = queues_.lock_anyway();
  return queue_->of_others.size();
}

bool WatchedFolders::end_one_of_others() {
  const auto queues = queues_.lock_anyway();
  for (const auto& known : *queues) {
    const auto queue = known.lock();
    if (queue == nullptr || queue->of_others.empty()) continue;
    const auto latest = std::prev(queue->of_others.end());
    ::inotify_rm_watch(queue->file.number(), *latest);
    // The tree of that queue's owner still has the watch. Its absence from this set is how clear
    // later learns that it ended and was counted off.
    queue->of_others.erase(latest);
    --count_;
    return true;
  }
  return false;
}

bool WatchedFolders::add(int watch, const std::string& folder, bool is_others) {
  if (const Place* known = find(folder); known != nullptr && known->watch == watch) return false;
  // The number may still stand for another folder. This comes before make, since removing unused
  // places could otherwise take away the new one, which has no watch yet.
  forget(watch);
  Place& place = make(folder);
  // A different watch that the folder had would otherwise stay in by_watch_ and in the counts.
  clear(place);
  place.watch = watch;
  by_watch_[watch] = &place;
  place.is_others = is_others;
  const auto queues = queues_.lock_anyway();
  if (is_others) queue_->of_others.insert(watch);
  else ++queue_->persons;
  ++count_;
  return true;
}

std::optional<std::string> WatchedFolders::folder_of(int watch) const {
  const auto found = by_watch_.find(watch);
  if (found == by_watch_.end()) return std::nullopt;
  std::vector<const std::string*> names;
  for (const Place* place = found->second; place->above != nullptr; place = place->above)
    names.push_back(place->name);
  // The top place has no name, so a watch on it gives no names and needs its slash here.
  std::string folder = names.empty() ? "/" : "";
  for (auto name = names.rbegin(); name != names.rend(); ++name) folder.append("/").append(**name);
  return folder;
}

bool WatchedFolders::has(const std::string& folder) const {
  const Place* const place = find(folder);
  return place != nullptr && place->watch != kNone;
}

bool WatchedFolders::forget(int watch) {
  const auto found = by_watch_.find(watch);
  if (found == by_watch_.end()) return false;
  Place* const place = found->second;
  const bool had_ended = clear(*place);
  remove_if_unused(place);
  return had_ended;
}

void WatchedFolders::rename(const std::string& from, const std::string& to) {
  Place* const place = find(from);
  std::string_view names = to;
  if (place == nullptr || place->above == nullptr || next_name(names).empty() || from == to) return;
  // The node is taken out before make runs, so that a new name below the old one gets fresh places
  // and the folder can't end up inside itself.
  auto moved = place->above->below.extract(*place->name);
  Place* const old_place = place->above;

  Place& replaced = make(to);
  Place& above = *replaced.above;
  // A copy, because the original is a key that the erase below destroys.
  const std::string name = *replaced.name;
  // by_watch_ points to these places, which are about to be destroyed, and their watches have to
  // leave the counts.
  for (const int watch : all_in(replaced)) clear(*by_watch_.at(watch));
  above.below.erase(name);
  moved.key() = name;
  place->above = &above;
  place->name = &above.below.insert(std::move(moved)).position->first;
  // Unless it went with what was replaced, which only a missed event can bring about.
  if (!from.starts_with(to + '/')) remove_if_unused(old_place);
}

std::vector<int> WatchedFolders::within(const std::string& folder) const {
  const Place* const place = find(folder);
  return place == nullptr ? std::vector<int>() : all_in(*place);
}

WatchedFolders::Place* WatchedFolders::find(std::string_view folder) const {
  Place* place = top_.get();
  for (std::string_view name = next_name(folder); !name.empty(); name = next_name(folder)) {
    const auto found = place->below.find(name);
    if (found == place->below.end()) return nullptr;
    place = found->second.get();
  }
  return place;
}

WatchedFolders::Place& WatchedFolders::make(std::string_view folder) {
  Place* place = top_.get();
  for (std::string_view name = next_name(folder); !name.empty(); name = next_name(folder)) {
    // The name above is the map's own key, which stays where it is while other names come and go.
    const auto [found, is_new] = place->below.try_emplace(std::string(name));
    if (is_new) {
      found->second = std::make_unique<Place>();
      found->second->above = place;
      found->second->name = &found->first;
    }
    place = found->second.get();
  }
  return *place;
}

/// It may still lead to others.
bool WatchedFolders::clear(Place& place) {
  if (place.watch == kNone) return false;
  const int watch = std::exchange(place.watch, kNone);
  by_watch_.erase(watch);
  const auto queues = queues_.lock_anyway();
  // Say watch 7 of another account was ended and the total went from 5 to 4: erase finds nothing,
  // so this is true and the total stays 4. Watches of the person are never ended that way.
  const bool had_ended = place.is_others && queue_->of_others.erase(watch) == 0;
  if (!place.is_others) --queue_->persons;
  if (!had_ended) --count_;
  return had_ended;
}

void WatchedFolders::remove_if_unused(Place* place) {
  while (place->above != nullptr && place->watch == kNone && place->below.empty()) {
    // Kept first, since the erase destroys the place together with its name. Going up ends at the
    // first place that is watched or leads to others.
    Place* const above = place->above;
    above->below.erase(above->below.find(*place->name));
    place = above;
  }
}

std::vector<int> WatchedFolders::all_in(const Place& place) {
  std::vector<int> watches;
  std::vector<const Place*> ahead = {&place};
  while (!ahead.empty()) {
    const Place& next = *ahead.back();
    ahead.pop_back();
    if (next.watch != kNone) watches.push_back(next.watch);
    for (const auto& [name, below] : next.below) ahead.push_back(below.get());
  }
  return watches;
}

/// Folders that were moved into each other can be deeper than any stack.
WatchedFolders::Place::~Place() {
  std::vector<std::unique_ptr<Place>> ahead;
  const auto take = [&](Place& place) {
    for (auto& [name, below] : place.below) ahead.push_back(std::move(below));
    place.below.clear();
  };
  take(*this);
  // Each place gives up those below it before it is destroyed, so its own destructor finds none
  // and the calls don't nest with the depth.
  while (!ahead.empty()) {
    const std::unique_ptr<Place> next = std::move(ahead.back());
    ahead.pop_back();
    take(*next);
  }
}

}  // namespace platform
