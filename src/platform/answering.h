#pragma once

#include <chrono>
#include <filesystem>
#include <memory>
#include <optional>
#include <stop_token>
#include <utility>

#include "base/unstoppable.h"
#include "platform/mounts.h"

/// The folder of another computer, or of a program such as one for WebDAV, may answer no more, and then keeps
/// whoever looks there waiting for ever.
namespace platform {

/// Whether whoever looks at what lies there gets an answer. Waits a second at most. It may fall silent the
/// next moment: what must go on in any case has look_anywhere().
bool answers(const std::filesystem::path& path);

/// Notes that somebody hangs there, for as long as `who` lives. Where too many do, nobody answers.
void note_hanging(const std::filesystem::path& path, std::weak_ptr<const void> who);

/// What `look` makes of what lies there. On this computer it looks at once, on the calling thread. Elsewhere
/// it does so on another one, which must own all that it uses, and there is nothing: soon, where the whole
/// folder of the other computer is silent; after `longest_hang`, where only this place is; and once `stop` is
/// requested. The look then goes on whenever it can, and its own token is requested.
template <class T>
std::optional<T> look_anywhere(const std::filesystem::path& path,
                               typename unstoppable::Question<T>::Work look, const std::stop_token& stop,
                               std::chrono::seconds longest_hang = std::chrono::minutes(1)) {
  using Clock = std::chrono::steady_clock;
  if (!leads_elsewhere(path)) return look(stop);
  // Less than that is only what it takes to ask in vain again and again.
  constexpr auto kSomeWork = std::chrono::milliseconds(1);
  const auto who = std::make_shared<char>();
  if (!answers(path)) return std::nullopt;
  auto question = unstoppable::Question<T>::ask(
      "distant-look", [look = std::move(look), who](std::stop_token given_up) { return look(given_up); });
  std::chrono::nanoseconds worked(0);
  auto worked_at = Clock::now();
  while (question.ok() && answers(path)) {
    const auto end_of_wait = Clock::now() + std::chrono::seconds(1);
    std::optional<T> seen = question->wait_until(end_of_wait, stop);
    if (seen || Clock::now() < end_of_wait) return seen;  // earlier than that, none will come
    if (question->worked() > worked + kSomeWork) {
      worked = question->worked();
      worked_at = Clock::now();
    } else if (Clock::now() >= worked_at + longest_hang) {
      note_hanging(path, who);
      break;
    }
  }
  return std::nullopt;
}

}  // namespace platform
