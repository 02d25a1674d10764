#pragma once

#include <memory>
#include <optional>

#include "base/times.h"
#include "db/database.h"

namespace monitors {

/// The moment before which real-time protection has scanned every change, kept in the store: what waits when
/// the program ends, however it does, is found by the next start. For one thread at a time.
class ScannedUntil {
 public:
  explicit ScannedUntil(std::shared_ptr<db::Database> store) : store_(std::move(store)) {}

  /// To be called once by each start: since when to look for changes. Nothing after the first start, and
  /// after several in a row that did not get through them: a file that ends the program must not end it for
  /// ever.
  std::optional<times::Time> begin();
  /// Writes at most once a minute, or at once when it is the `last` time.
  void reached(times::Time until, bool last = false);

 private:
  void write(times::Time until, int starts);

  const std::shared_ptr<db::Database> store_;
  times::Time written_;
  bool is_through_ = false;
};

}  // namespace monitors
