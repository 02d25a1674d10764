#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/locked.h"
#include "db/database.h"
#include "db/threat_log.h"
#include "state/types.h"

namespace monitors {

/// What one monitor tells the threat log. A row that the store refuses waits here, and is raised again. For
/// one thread, but for problem().
class Alerts {
 public:
  explicit Alerts(std::shared_ptr<db::Database> store) : store_(std::move(store)) {}

  /// After a failure it waits.
  Result<> raise(types::ThreatInfo threat, std::optional<std::string> source = {},
                 std::string_view action = db::actions::kAlerted);
  /// To be called every few seconds. Stops at the first that is refused again.
  void raise_waiting();
  /// Drops what waits to be told of this file: something else has become of it.
  void forget(std::string_view path);
  bool any_waiting() const { return !waiting_.empty(); }
  bool is_waiting(std::string_view path, std::string_view name) const;
  /// For the person, from any thread: what the log does not tell them yet, and why. Empty when it tells all.
  std::string problem() { return *problem_.lock_anyway(); }

 private:
  struct Row {
    types::ThreatInfo threat;
    std::optional<std::string> source;
    std::string action;
  };

  const std::shared_ptr<db::Database> store_;
  std::deque<Row> waiting_;
  Locked<std::string> problem_;
};

}  // namespace monitors
