#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "platform/processes.h"

namespace performance {

/// Tells which of the processes that ran at one moment a person may end from here: those of this account,
/// but neither this program nor what it started.
class MayEnd {
 public:
  explicit MayEnd(const std::vector<platform::Process>& processes, int own_id = platform::own_process_id());
  bool operator()(const platform::Process& process) const;

 private:
  bool is_started_by_us(int id) const;

  std::map<int, int> parents_;
  int own_id_;
};

struct EndProcessOutcome {
  /// "gone", "changed", "protected" or "refused"
  std::string status;
  /// For the person.
  std::string message;

  static constexpr auto fields = record::fields(record::field("status", &EndProcessOutcome::status),
                                                record::field("message", &EndProcessOutcome::message));
};

/// Never ends one here, but says why. Name and start are those that were listed, the start in seconds since
/// 1970: by now the id may be another process's.
EndProcessOutcome end_process(int id, std::string_view name, uint64_t started_at);

uint64_t start_in_seconds(const platform::Process& process);

}  // namespace performance
