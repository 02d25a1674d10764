#pragma once

#include "shell/desktop.h"
#include "updates/update_state.h"

namespace updates {

/// What the loop below works with. All of it outlives the loop.
struct ReadyUpdateServices {
  UpdateState& state;
  db::Database& store;
  std::function<shell::WindowView()> window;
  /// Whether a scan runs, or the person plays.
  std::function<bool()> is_busy;
  /// Raised when the feed has changed its mind about the version that is ready.
  WakeUp& feed_changed;
  const Clock& clock = system_clock();
};

/// Once a minute: tells the person of an update that is ready, at a moment that disturbs nobody. That is when
/// the window was hidden for 2 minutes, or behind others for 2 hours, and nothing ran. Only the person has it
/// installed.
void announce_when_nobody_minds(const ReadyUpdateServices& services, const std::stop_token& stop);

enum class NextTry { Now, TriedLately, GiveUp };
/// What the setting "updates_auto_tries" allows for a version: three tries, six hours apart.
NextTry next_try(std::string_view stored, const std::string& version, times::Time now);
/// The setting after one more.
std::string one_more_try(std::string_view stored, const std::string& version, times::Time now);

}  // namespace updates
