#include "platform/answering.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <memory>
#include <optional>

#include "base/folder_entries.h"
#include "base/locked.h"
#include "base/unstoppable.h"
#include "platform/linux/mount_table.h"
#include "platform/mounts.h"

namespace platform {

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

/// What was learned of one mount. Whoever asks for it meanwhile waits for the same answer.
struct Asked {
  /// While it is silent, nobody asks a second time.
  std::optional<unstoppable::Question<bool>> question = {};
  Clock::time_point latest = {};
  /// An answer holds for a moment.
  Clock::time_point answered_until = {};
};

bool answers_now(Asked& asked, const std::filesystem::path& mount) {
  constexpr auto kLongestWait = 1s;
  constexpr auto kKnownFor = 2s;
  if (Clock::now() < asked.answered_until) return true;
  const bool is_late = asked.question && Clock::now() >= asked.latest;
  if (is_late && asked.question->wait_until(asked.latest, {}))
    asked.question.reset();  // it may be over again
  if (!asked.question) {
    auto question = unstoppable::Question<bool>::ask("folder", [mount](auto) {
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
  const auto mounts = current_mounts();
  const Mount* const mount = mount_of(*mounts, real_place(path));
  if (mount == nullptr || !mount->is_elsewhere) return true;
  /// By their mounts' numbers.
  static Locked<std::map<std::string, std::shared_ptr<Locked<Asked>>>> all;
  std::shared_ptr<Locked<Asked>> asked;
  {
    const auto held = all.lock_anyway();
    std::erase_if(*held, [&](const auto& known) {
      return std::ranges::find(*mounts, known.first, &Mount::id) == mounts->end();
    });
    auto& known = (*held)[mount->id];
    if (known == nullptr) known = std::make_shared<Locked<Asked>>();
    asked = known;
  }
  return answers_now(*asked->lock_anyway(), mount->point);
}

}  // namespace platform
