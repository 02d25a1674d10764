#pragma once

#include "base/times.h"
#include "protection_service/link.h"
#include "watching/watch_report.h"

/// What a company's console gets to see of What's Watching. Only the protection service tells it, while it
/// holds the membership.
namespace watching {

struct WatcherReport {
  std::string id;
  Area area = Area::Management;
  Verdict verdict = Verdict::Check;
  std::string title;
  std::string detail;
  std::string can;
  std::string why;
  bool known = false;

  static constexpr auto fields = record::fields(
      record::field("id", &WatcherReport::id), record::field("area", &WatcherReport::area),
      record::field("verdict", &WatcherReport::verdict), record::field("title", &WatcherReport::title),
      record::field("detail", &WatcherReport::detail), record::field("can", &WatcherReport::can),
      record::field("why", &WatcherReport::why), record::field("known", &WatcherReport::known));
};

struct LeftoverReport {
  std::string id;
  LeftoverKind kind = LeftoverKind::Startup;
  std::string title;
  std::string detail;
  std::string effect;
  Scope scope = Scope::User;

  static constexpr auto fields = record::fields(
      record::field("id", &LeftoverReport::id), record::field("kind", &LeftoverReport::kind),
      record::field("title", &LeftoverReport::title), record::field("detail", &LeftoverReport::detail),
      record::field("effect", &LeftoverReport::effect), record::field("scope", &LeftoverReport::scope));
};

struct WatchingReport {
  /// Of this form.
  uint32_t version = 1;
  std::string checked_at;
  bool supported = false;
  std::vector<std::string> not_read;
  std::vector<WatcherReport> watchers;
  std::vector<LeftoverReport> leftovers;

  static constexpr auto fields = record::fields(record::field("version", &WatchingReport::version),
                                                record::field("checked_at", &WatchingReport::checked_at),
                                                record::field("supported", &WatchingReport::supported),
                                                record::field("not_read", &WatchingReport::not_read),
                                                record::field("watchers", &WatchingReport::watchers),
                                                record::field("leftovers", &WatchingReport::leftovers));
};

/// The reading without this program's own line, and within 200 KiB: the last items go first, and it says how
/// many. `now` is for a reading whose time can't be read.
WatchingReport watching_report(const WatchReport& reading, times::Time now);

/// Hands the reading to the protection service, for the console. Only once the person was told that it sees
/// this. Without the service nothing is sent; the log tells of a failure.
void hand_over(const WatchReport& reading, protection_service::ServiceLink& link);

}  // namespace watching
