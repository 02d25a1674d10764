#pragma once

#include <algorithm>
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

/// On a slow line an answer comes behind all that is just being written there: for that long, whoever wants
/// something there waits for a sign of life. What others wait for has less patience.
constexpr std::chrono::seconds kPatience(10);

/// Whether whoever looks at what lies there gets an answer. Waits for one until there was none for that long.
/// It may fall silent the next moment: what must go on in any case has look_anywhere().
bool answers(const std::filesystem::path& path, std::chrono::seconds patience = kPatience);

/// Whether nobody has answered there for that long. Never waits: the first who asks hears that somebody does.
bool is_silent(const std::filesystem::path& path, std::chrono::seconds patience);

/// From now on everybody's patience is a second at most, since the program ends.
void lose_patience();

/// Notes that somebody hangs there, for as long as `who` lives. Where too many do for too long, nobody
/// answers.
void note_hanging(const std::filesystem::path& path, std::weak_ptr<const void> who);

/// What `look` makes of what lies there. On this computer it looks at once, on the calling thread. Elsewhere
/// it does so on another one, which must own all that it uses, and there is nothing: after kPatience, where
/// the whole folder of the other computer is silent; after `longest_hang`, where only this place is, or where
/// that is less; and once `stop` is requested. The look then goes on whenever it can, and its own token is
/// requested.
template <class T>
std::optional<T> look_anywhere(const std::filesystem::path& path,
                               typename unstoppable::Question<T>::Work look, const std::stop_token& stop,
                               std::chrono::seconds longest_hang = std::chrono::minutes(1)) {
  using Clock = std::chrono::steady_clock;
  if (!leads_elsewhere(path)) return look(stop);
  // Less than that is only what it takes to ask in vain again and again.
  constexpr auto kSomeWork = std::chrono::milliseconds(1);
  const auto who = std::make_shared<char>();
  const auto patience = std::min(longest_hang, kPatience);
  if (is_silent(path, patience)) return std::nullopt;
  auto question = unstoppable::Question<T>::ask(
      "distant-look", [look = std::move(look), who](std::stop_token given_up) { return look(given_up); });
  std::chrono::nanoseconds worked(0);
  auto worked_at = Clock::now();
  while (question.ok()) {
    const auto end_of_wait = Clock::now() + std::chrono::seconds(1);
    std::optional<T> seen = question->wait_until(end_of_wait, stop);
    if (seen || Clock::now() < end_of_wait) return seen;  // earlier than that, none will come
    if (is_silent(path, patience)) break;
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
