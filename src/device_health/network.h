/*
 * Holds what a check of the network tells: one verdict for the whole, then the state of the
 * internet connection, the adapters and Bluetooth. Each type names its members in a list for the
 * record code.
 */
#pragma once

#include "device_health/verdict.h"

namespace device_health {

struct Adapter {
  std::string name;
  std::string description;
  /// "ethernet", "wifi", "mobile" or "other"
  std::string kind;
  /// "connected", "not_connected" or "off"
  std::string state;

  static constexpr auto fields = record::fields(
      record::field("name", &Adapter::name), record::field("description", &Adapter::description),
      record::field("kind", &Adapter::kind), record::field("state", &Adapter::state));
};

struct Bluetooth {
  std::string name;
  /// "on", "off", "turned_off", "problem" or "unknown"
  std::string state;
  std::optional<std::string> note;

  static constexpr auto fields =
      record::fields(record::field("name", &Bluetooth::name), record::field("state", &Bluetooth::state),
                     record::field("note", &Bluetooth::note));
};

struct Network {
  Verdict verdict;
  /// Whether the internet can be reached.
  std::optional<bool> internet;
  std::vector<Adapter> adapters;
  std::optional<Bluetooth> bluetooth;

  // A new member has to be entered here too. The verdict is listed through flattened and Bluetooth
  // through left_out, so neither is listed as a plain field.
  static constexpr auto fields = record::fields(
      record::flattened(&Network::verdict), record::field("internet", &Network::internet),
      record::field("adapters", &Network::adapters), record::left_out("bluetooth", &Network::bluetooth));
};

}  // namespace device_health
