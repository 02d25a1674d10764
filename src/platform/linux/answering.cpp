#include "platform/answering.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <map>
#include <optional>

#include "base/files.h"
#include "base/locked.h"
#include "platform/linux/folder_places.h"
#include "platform/linux/mount_table.h"

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;

/// What was learned in the last seconds of the mounts that may fall silent.
class Mounts {
 public:
  void look_again() {
    constexpr auto kKnownFor = std::chrono::seconds(2);
    if (Clock::now() < outdated_) return;
    answering_.clear();
    for (const Mount& mount : read_mounts().value_or({})) {
      if (may_fall_silent(mount) && !holds_home(mount)) answering_.emplace(mount.point, std::nullopt);
    }
    outdated_ = Clock::now() + kKnownFor;
  }

  /// Of whatever is none of them, too.
  bool is_answering(const std::string& mount) {
    const auto known = answering_.find(mount);
    if (known == answering_.end()) return true;
    if (!known->second) known->second = places_.find(mount).has_value();
    return *known->second;
  }

  /// Whether this lies on one of them.
  bool hold(const std::string& path) const {
    return std::ranges::any_of(answering_,
                               [&](const auto& mount) { return files::lies_in(path, mount.first); });
  }

 private:
  std::map<std::string, std::optional<bool>> answering_;
  Clock::time_point outdated_ = {};
  FolderPlaces places_;
};

}  // namespace

/// Goes along the path and its links, and reads none that lies on a mount in question: what answered a moment
/// ago may be silent by now, and everybody else would wait.
bool answers(const std::filesystem::path& path) {
  constexpr int kMostLinks = 40;
  static Locked<Mounts> mounts;
  const auto held = mounts.lock_anyway();
  held->look_again();
  std::filesystem::path at = "/";
  std::deque<std::filesystem::path> rest(path.begin(), path.end());
  for (int links = 0; !rest.empty() && links <= kMostLinks;) {
    const std::filesystem::path next = (at / rest.front()).lexically_normal();
    rest.pop_front();
    if (!held->is_answering(next)) return false;
    std::error_code is_no_link;
    std::filesystem::path target;
    if (!held->hold(next)) target = std::filesystem::read_symlink(next, is_no_link);
    if (target.empty()) {
      at = next;
      continue;
    }
    ++links;
    rest.insert(rest.begin(), target.begin(), target.end());
  }
  return true;
}

}  // namespace platform
