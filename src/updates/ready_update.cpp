/*
 * Waits for a quiet moment to tell of an update that is ready, and limits how often it tries. Each
 * minute the loop takes a snapshot of the state, and look counts the quiet minutes in a row. Once
 * there are enough, announce consults the stored tries, asks the feed again and notifies. The
 * tries are one setting that holds a version, a count and a time: next_try judges it, one_more_try
 * builds its next value, and announce saves that.
 */
#include "updates/ready_update.h"

#include "updates/remembered.h"

namespace updates {

namespace {

using namespace std::chrono_literals;

constexpr std::string_view kTries = "updates_auto_tries";
constexpr uint32_t kMostTries = 3;
constexpr auto kBetweenTries = 6h;

struct AutoTries {
  std::string version;
  uint32_t tries = 0;
  std::string at;
  static constexpr auto fields =
      record::fields(record::field("version", &AutoTries::version), record::field("tries", &AutoTries::tries),
                     record::field("at", &AutoTries::at));
};

// A record of another version counts as none, so each new version starts with all its tries.
std::optional<AutoTries> tries_of(std::string_view stored, const std::string& version) {
  auto tries = record::read<AutoTries>(stored).optional();
  return tries && tries->version == version ? std::move(tries) : std::nullopt;
}

/// Minutes in a row in which nobody would have minded.
struct Quiet {
  uint32_t minutes = 0;
  uint32_t needed = 0;
};

/// One try: tells the person when the feed still offers the version.
void announce(const ReadyUpdateServices& services, const std::string& version, Quiet& quiet) {
  const std::string stored = services.store.setting_or(kTries, "");
  const times::Time now = services.clock.now();
  switch (next_try(stored, version, now)) {
    case NextTry::TriedLately: return;
    // With the tries used up, the person is told without another question to the feed.
    case NextTry::GiveUp: return services.state.notify_once(version);
    case NextTry::Now: break;
  }
  switch (services.state.still_offered(90s)) {
    case Asked::Another:
    case Asked::Gone: return services.feed_changed.raise();
    case Asked::NoAnswer:
      quiet.minutes = quiet.needed;  // so that the next quiet minute asks again
      return;
    case Asked::Offered: break;
  }
  // Only a version that the feed has just confirmed uses up a try. The returns above leave the
  // record as it was.
  save_setting(services.store, kTries, one_more_try(stored, version, now));
  const UpdateStatus status = services.state.snapshot();  // another question may have changed it meanwhile
  if (status.phase == Phase::Ready) services.state.notify_once(status.available->version);
}

void look(const ReadyUpdateServices& services, const std::string& version, Quiet& quiet) {
  const shell::WindowView window = services.window();
  if (window == shell::WindowView::InFront || services.is_busy()) {
    quiet.minutes = 0;
    return;
  }
  // Set anew each quiet minute, as the window may change between hidden and behind others. Minutes
  // already counted stay: after 5 behind others, hiding it is enough at the next look.
  quiet.needed = window == shell::WindowView::Hidden ? 2 : 120;
  if (++quiet.minutes < quiet.needed) return;
  quiet.minutes = 0;
  announce(services, version, quiet);
}

}  // namespace

void announce_when_nobody_minds(const ReadyUpdateServices& services, const std::stop_token& stop) {
  Quiet quiet;
  while (services.clock.wait(stop, 1min)) {
    const UpdateStatus status = services.state.snapshot();
    if (status.phase != Phase::Ready || !status.available || !status.auto_check) {
      quiet.minutes = 0;
      continue;
    }
    look(services, status.available->version, quiet);
  }
}

NextTry next_try(std::string_view stored, const std::string& version, times::Time now) {
  const auto tries = tries_of(stored, version);
  if (!tries) return NextTry::Now;
  if (tries->tries >= kMostTries) return NextTry::GiveUp;
  // After a try at 08:00, 13:59 is too early and 14:00 is not. A time that can't be parsed holds
  // nothing back, but the count still limits the tries.
  const auto last = times::parse_rfc3339(tries->at);
  return last && now - *last < kBetweenTries ? NextTry::TriedLately : NextTry::Now;
}

std::string one_more_try(std::string_view stored, const std::string& version, times::Time now) {
  const auto before = tries_of(stored, version);
  return record::write(AutoTries{version, before ? before->tries + 1 : 1, times::rfc3339(now)});
}

}  // namespace updates
