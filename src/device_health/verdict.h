#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "state/health_status.h"

namespace device_health {

/// How a part of the computer is. Every reading begins with one.
struct Verdict {
  HealthStatus status = HealthStatus::NotAvailable;
  /// One sentence, without its full stop.
  std::string summary;
  /// What the person can do.
  std::optional<std::string> advice;

  static constexpr auto fields =
      record::fields(record::field("status", &Verdict::status), record::field("summary", &Verdict::summary),
                     record::field("advice", &Verdict::advice));
  friend bool operator==(const Verdict&, const Verdict&) = default;
};

/// What every reading of the computer's parts says in this edition.
inline constexpr const char* kNotChecked = "Not checked on this system yet";

/// The reading of a part that was not read, and why.
template <class Reading>
Reading not_read(std::string why) {
  return {.verdict = {.summary = std::move(why)}};
}

/// "Alpha", "Alpha and Beta", "Alpha, Beta and Gamma"
std::string listed(const std::vector<std::string>& names);
/// Devices name themselves, at any length: a summary that holds their names is cut.
std::string cut_summary(std::string_view summary);
/// A name or label as the system gives it, made fit to show. May be empty.
std::string cut_name(std::string_view name, std::size_t longest);

/// What a list says together: its worst items speak for it.
struct Worst {
  HealthStatus status = HealthStatus::Ok;
  std::vector<std::string> names;
  /// The first that one of them gives.
  std::optional<std::string> advice;
};
template <class Item, class Name>
Worst worst_of(const std::vector<Item>& items, Name name_of) {
  Worst worst;
  for (const Item& item : items) worst.status = std::max(worst.status, item.status);
  for (const Item& item : items) {
    if (item.status != worst.status) continue;
    worst.names.push_back(name_of(item));
    if (!worst.advice) worst.advice = item.advice;
  }
  return worst;
}

}  // namespace device_health
