#include "platform/answering.h"

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "base/folder_entries.h"
#include "base/locked.h"
#include "platform/linux/mount_table.h"

namespace platform {

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

/// What was learned of one mount. Whoever asks for it meanwhile waits for the same answer.
struct Asked {
  std::filesystem::path mount;
  /// While it is silent, nobody asks a second time.
  std::optional<unstoppable::Question<bool>> question = {};
  Clock::time_point latest = {};
  /// An answer holds for a moment.
  Clock::time_point answered_until = {};
  std::vector<std::weak_ptr<const void>> hanging = {};
};

/// Nothing where the system itself answers.
std::shared_ptr<Locked<Asked>> asked_of(const std::filesystem::path& path) {
  const auto mounts = current_mounts();
  const Mount* const mount = mount_of(*mounts, real_place(path));
  if (mount == nullptr || !mount->may_fall_silent) return nullptr;
  /// By their mounts' numbers.
  static Locked<std::map<std::string, std::shared_ptr<Locked<Asked>>>> all;
  const auto held = all.lock_anyway();
  std::erase_if(*held, [&](const auto& known) {
    return std::ranges::find(*mounts, known.first, &Mount::id) == mounts->end();
  });
  auto& known = (*held)[mount->id];
  if (known == nullptr) known = std::make_shared<Locked<Asked>>(Asked{mount->point});
  return known;
}

bool answers_now(Asked& asked) {
  constexpr auto kLongestWait = 1s;
  constexpr auto kKnownFor = 2s;
  constexpr std::size_t kMostHanging = 8;
  std::erase_if(asked.hanging, [](const auto& who) { return who.expired(); });
  if (asked.hanging.size() >= kMostHanging) return false;
  if (Clock::now() < asked.answered_until) return true;
  const bool is_late = asked.question && Clock::now() >= asked.latest;
  if (is_late && asked.question->wait_until(asked.latest, {}))
    asked.question.reset();  // it may be over again
  if (!asked.question) {
    auto question = unstoppable::Question<bool>::ask("folder", [mount = asked.mount](auto) {
      const FolderEntries is_answered(mount);  // the system may remember where it is, but not what it holds
      return true;
    });
    if (!question.ok()) return false;
    asked.question.emplace(std::move(question).value());
    asked.latest = Clock::now() + kLongestWait;
  }
  if (!asked.question->wait_until(asked.latest, {})) return false;
  asked.question.reset();
  asked.answered_until = Clock::now() + kKnownFor;
  return true;
}

}  // namespace

bool answers(const std::filesystem::path& path) {
  const auto asked = asked_of(path);
  return asked == nullptr || answers_now(*asked->lock_anyway());
}

void note_hanging(const std::filesystem::path& path, std::weak_ptr<const void> who) {
  if (const auto asked = asked_of(path)) asked->lock_anyway()->hanging.push_back(std::move(who));
}

}  // namespace platform
