#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/record.h"

/// A company can cut a computer off the network. These records go between the cut-off and the company's
/// console.
namespace network_cutoff {

/// How the code is checked that gives the network back without the console. The console makes it.
struct ReleaseCheck {
  /// Base64, like the hash.
  std::string salt;
  std::string hash;
  uint32_t iterations = 0;

  static constexpr auto fields =
      record::fields(record::field("salt", &ReleaseCheck::salt), record::field("hash", &ReleaseCheck::hash),
                     record::field("iterations", &ReleaseCheck::iterations));
};

/// What the console says with its order. The texts are as they came: clean them before anybody sees them.
struct Details {
  std::string organization;
  std::string by;
  std::optional<std::string> contact;
  std::string reason;
  ReleaseCheck release;
  /// When the console asked, in its own words.
  std::optional<std::string> at;

  static constexpr auto fields = record::fields(
      record::or_default("organization", &Details::organization), record::or_default("by", &Details::by),
      record::field("contact", &Details::contact), record::or_default("reason", &Details::reason),
      record::field("release", &Details::release), record::field("at", &Details::at));
};

/// The last time the network was given back.
struct Released {
  /// The id of the order that had cut it.
  std::string action;
  /// "console" when the console did it.
  std::string how;
  std::string at;

  static constexpr auto fields =
      record::fields(record::field("action", &Released::action), record::field("how", &Released::how),
                     record::field("at", &Released::at));
};

/// What the console hears of the cut-off.
struct Report {
  /// Whether this computer can be cut off.
  bool available = false;
  bool on = false;
  std::optional<std::string> since;
  /// The id of the order in force.
  std::optional<std::string> action;
  std::optional<std::string> problem;
  std::optional<Released> released;

  static constexpr auto fields = record::fields(
      record::field("available", &Report::available), record::field("on", &Report::on),
      record::left_out("since", &Report::since), record::left_out("action", &Report::action),
      record::left_out("problem", &Report::problem), record::left_out("released", &Report::released));
};

}  // namespace network_cutoff
