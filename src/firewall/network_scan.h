#pragma once

#include <set>
#include <stop_token>
#include <vector>

#include "base/ip_address.h"
#include "base/record.h"

/// Looks who else is on the local network, and what they offer.
namespace firewall {

struct PortInfo {
  uint16_t port = 0;
  std::string service;
  bool open = true;

  static constexpr auto fields =
      record::fields(record::field("port", &PortInfo::port), record::field("service", &PortInfo::service),
                     record::field("open", &PortInfo::open));
};

struct NetworkDevice {
  std::string ip;
  std::optional<std::string> hostname;
  std::vector<PortInfo> open_ports;
  /// What it seems to be, in words for the person.
  std::string device_type;
  bool is_local = false;

  static constexpr auto fields = record::fields(record::field("ip", &NetworkDevice::ip),
                                                record::field("hostname", &NetworkDevice::hostname),
                                                record::field("open_ports", &NetworkDevice::open_ports),
                                                record::field("device_type", &NetworkDevice::device_type),
                                                record::field("is_local", &NetworkDevice::is_local));
};

struct NetworkScanResult {
  std::vector<NetworkDevice> devices;
  std::string local_ip;
  std::string subnet;
  uint64_t scan_duration_ms = 0;

  static constexpr auto fields =
      record::fields(record::field("devices", &NetworkScanResult::devices),
                     record::field("local_ip", &NetworkScanResult::local_ip),
                     record::field("subnet", &NetworkScanResult::subnet),
                     record::field("scan_duration_ms", &NetworkScanResult::scan_duration_ms));
};

/// This computer's IPv4 address on the way to the internet. Sends nothing and doesn't wait. Fails without
/// such a way.
Result<IpAddress> local_ip();

/// Knocks at every address of this computer's network, which takes minutes. Fails without a network, and when
/// it is stopped.
Result<NetworkScanResult> scan_network(const std::stop_token& stop);

std::string device_type(const std::set<int>& open_ports);

}  // namespace firewall
