#include "platform/answering.h"

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "base/folder_entries.h"
#include "base/locked.h"
#include "platform/linux/mount_table.h"

namespace platform {

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

std::atomic<std::chrono::seconds> longest_patience = kPatience;

/// What was learned of one mount. Whoever asks for it meanwhile waits for the same answer.
struct Asked {
  const std::filesystem::path mount;
  std::mutex mutex;
  std::condition_variable answered;
  /// While there is no answer, nobody asks a second time.
  std::optional<Clock::time_point> asked_at = {};
  /// An answer holds for a moment.
  Clock::time_point answered_until = {};
  struct Hanging {
    Clock::time_point since;
    std::weak_ptr<const void> who;
  };
  std::vector<Hanging> hanging = {};
};

/// Nothing where the system itself answers.
std::shared_ptr<Asked> asked_of(const std::filesystem::path& path) {
  const auto mounts = current_mounts();
  const Mount* const mount = mount_of(*mounts, real_place(path));
  if (mount == nullptr || !mount->may_fall_silent) return nullptr;
  /// By their mounts' numbers.
  static Locked<std::map<std::string, std::shared_ptr<Asked>>> all;
  const auto held = all.lock_anyway();
  std::erase_if(*held, [&](const auto& known) {
    return std::ranges::find(*mounts, known.first, &Mount::id) == mounts->end();
  });
  auto& known = (*held)[mount->id];
  if (known == nullptr) known = std::make_shared<Asked>(mount->point);
  return known;
}

Result<> ask(const std::shared_ptr<Asked>& asked) {
  return unstoppable::start_thread("folder", [asked] {
    constexpr auto kKnownFor = 2s;
    const FolderEntries is_answered(asked->mount);  // the system may remember where it is, not what it holds
    const std::lock_guard lock(asked->mutex);
    asked->asked_at.reset();
    asked->answered_until = Clock::now() + kKnownFor;
    asked->answered.notify_all();
  });
}

/// For whoever holds its lock.
bool is_silent(const std::shared_ptr<Asked>& asked, std::chrono::seconds patience) {
  constexpr int kMostHanging = 8;
  const auto now = Clock::now();
  std::erase_if(asked->hanging, [](const auto& one) { return one.who.expired(); });
  // On a slow line others may only have been less patient.
  const auto hangs = [&](const auto& one) { return now - one.since >= kPatience; };
  if (std::ranges::count_if(asked->hanging, hangs) >= kMostHanging) return true;
  if (!asked->asked_at && now >= asked->answered_until) {
    if (!ask(asked).ok()) return true;
    asked->asked_at = now;
  }
  return asked->asked_at && now - *asked->asked_at >= std::min(patience, longest_patience.load());
}

}  // namespace

bool is_silent(const std::filesystem::path& path, std::chrono::seconds patience) {
  const auto asked = asked_of(path);
  if (asked == nullptr) return false;
  const std::lock_guard lock(asked->mutex);
  return is_silent(asked, patience);
}

bool answers(const std::filesystem::path& path, std::chrono::seconds patience) {
  const auto asked = asked_of(path);
  if (asked == nullptr) return true;
  std::unique_lock lock(asked->mutex);
  while (!is_silent(asked, patience)) {
    if (!asked->asked_at) return true;
    asked->answered.wait_until(lock, std::min(*asked->asked_at + patience, Clock::now() + 1s));
  }
  return false;
}

void lose_patience() { longest_patience = 1s; }

void note_hanging(const std::filesystem::path& path, std::weak_ptr<const void> who) {
  const auto asked = asked_of(path);
  if (asked == nullptr) return;
  const std::lock_guard lock(asked->mutex);
  asked->hanging.push_back({Clock::now(), std::move(who)});
}

}  // namespace platform
