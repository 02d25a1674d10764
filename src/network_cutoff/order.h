#pragma once

#include "network_cutoff/company_records.h"

namespace network_cutoff {

/// The console's order as it is kept and shown. Its texts are clean and never too long.
struct Order {
  /// The id of the console's action. "trial" marks a cut-off that somebody only tries out.
  std::string action;
  std::string organization;
  std::string by;
  /// An e-mail address.
  std::optional<std::string> contact;
  std::string reason;
  std::optional<std::string> asked_at;
  ReleaseCheck release;
  std::optional<std::string> release_at;

  /// Fails with a sentence for the console when its release code could never be checked.
  static Result<Order> from_console(const std::string& action, const Details& details);

  static constexpr auto fields = record::fields(
      record::field("action", &Order::action), record::field("organization", &Order::organization),
      record::field("by", &Order::by), record::field("contact", &Order::contact),
      record::field("reason", &Order::reason), record::field("asked_at", &Order::asked_at),
      record::field("release", &Order::release), record::field("release_at", &Order::release_at));
};

}  // namespace network_cutoff
