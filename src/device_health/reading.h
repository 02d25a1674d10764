#pragma once

#include "base/logging.h"
#include "base/unstoppable.h"

/// A device may never answer, so each is read on a thread of its own, which is given up when it takes too
/// long.
namespace device_health {

/// What is still to come from such a thread; nothing when the system gave none.
template <class Reading>
using Awaited = std::optional<unstoppable::Question<Reading>>;

/// `read` must own all that it uses.
template <class Reading>
Awaited<Reading> on_thread(const std::string& thread, std::function<Reading()> read) {
  auto question =
      unstoppable::Question<Reading>::ask(thread, [read = std::move(read)](auto) { return read(); });
  if (!question.ok())
    logging::warn("Device health: {} could not start: {}", thread, question.error().message);
  return std::move(question).optional();
}

/// Nothing when there is no reading at the deadline, or when the program ends before. The name is for the
/// log.
template <class Reading>
std::optional<Reading> wait_until(Awaited<Reading>& awaited, std::string_view name,
                                  std::chrono::steady_clock::time_point deadline,
                                  const std::stop_token& stop) {
  std::optional<Reading> reading = awaited ? awaited->wait_until(deadline, stop) : std::nullopt;
  if (!reading && !stop.stop_requested())
    logging::warn("Device health: the {} check did not answer in time", name);
  return reading;
}

/// What is said of a part in place of its reading.
inline std::string late_answer(std::chrono::seconds limit) {
  return fmt::format("This computer did not answer within {} seconds. Run the check again later.",
                     limit.count());
}

}  // namespace device_health
