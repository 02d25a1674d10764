#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <utility>

#include "base/unstoppable.h"
#include "platform/answering.h"

namespace engine {

/// What `look` makes of a file for which another computer or some program has to answer. These may fall
/// silent at any moment, and whoever looked would wait for ever. Then there is nothing, and once `stop` is
/// requested. `look` must own all that it uses.
template <class T>
std::optional<T> look_at_distant(const std::filesystem::path& file,
                                 typename unstoppable::Question<T>::Work look, const std::stop_token& stop) {
  using Clock = std::chrono::steady_clock;
  if (!platform::answers(file)) return std::nullopt;
  auto question = unstoppable::Question<T>::ask("distant-file", std::move(look));
  while (question.ok() && platform::answers(file)) {
    const auto end_of_wait = Clock::now() + std::chrono::seconds(1);
    std::optional<T> seen = question->wait_until(end_of_wait, stop);
    if (seen || Clock::now() < end_of_wait) return seen;  // earlier than that, none will come
  }
  return std::nullopt;
}

}  // namespace engine
