#include "platform/answering.h"

#include <chrono>
#include <deque>
#include <map>

#include "base/locked.h"
#include "platform/linux/folder_places.h"
#include "platform/linux/mount_table.h"
#include "platform/mounts.h"

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;

/// What was learned in the last seconds.
struct OtherComputers {
  std::set<std::string> mounts;
  std::map<std::string, bool> answering;
  Clock::time_point outdated = {};
  FolderPlaces places;
};

/// Where a path enters one of the mounts, also by a link; empty when it enters none. Asks nothing behind it.
std::string entered_mount(const std::filesystem::path& path, const std::set<std::string>& mounts) {
  constexpr int kMostLinks = 40;
  std::filesystem::path at = "/";
  std::deque<std::filesystem::path> rest(path.begin(), path.end());
  for (int links = 0; !rest.empty() && links <= kMostLinks;) {
    const std::filesystem::path next = (at / rest.front()).lexically_normal();
    rest.pop_front();
    if (mounts.contains(next.native())) return next;
    std::error_code is_no_link;
    const std::filesystem::path target = std::filesystem::read_symlink(next, is_no_link);
    if (is_no_link) {
      at = next;
      continue;
    }
    ++links;
    rest.insert(rest.begin(), target.begin(), target.end());
  }
  return "";
}

}  // namespace

bool answers(const std::filesystem::path& path) {
  constexpr auto kKnownFor = std::chrono::seconds(2);
  static Locked<OtherComputers> others;
  const auto held = others.lock_anyway();
  if (Clock::now() >= held->outdated) {
    held->mounts = mount_points().value_or({}).without_disk;
    // Whoever enters one of these waits until it is mounted, from wherever.
    for (const Mount& mount : read_mounts().value_or({})) {
      if (mount.kind == "autofs") held->mounts.insert(mount.point);
    }
    held->answering.clear();
    held->outdated = Clock::now() + kKnownFor;
  }
  const std::string mount = entered_mount(path, held->mounts);
  if (mount.empty()) return true;
  const auto [known, is_new] = held->answering.try_emplace(mount, false);
  if (is_new) known->second = held->places.find(mount).has_value();
  return known->second;
}

}  // namespace platform
