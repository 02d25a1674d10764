#include "firewall/network_scan.h"

#include <algorithm>
#include <arpa/inet.h>
#include <chrono>
#include <sys/socket.h>

#include "base/files.h"
#include "base/open_port.h"

namespace firewall {

namespace {

using namespace std::chrono_literals;

constexpr std::pair<uint16_t, const char*> kPorts[] = {
    {21, "FTP"},   {22, "SSH"},        {23, "Telnet"},     {25, "SMTP"},     {53, "DNS"},
    {80, "HTTP"},  {110, "POP3"},      {135, "MSRPC"},     {139, "NetBIOS"}, {443, "HTTPS"},
    {445, "SMB"},  {993, "IMAPS"},     {3306, "MySQL"},    {3389, "RDP"},    {5432, "PostgreSQL"},
    {5900, "VNC"}, {8080, "HTTP-Alt"}, {8443, "HTTPS-Alt"}};
/// Whoever is there has one of these open, as a rule.
constexpr uint16_t kLikelyPorts[] = {80, 445, 22, 443};

/// Of a public name server. Nothing is sent there: the system only says which way it would go.
constexpr const char* kOnTheInternet = "9.9.9.9";

std::vector<PortInfo> open_ports(const IpAddress& address, const std::stop_token& stop) {
  std::vector<PortInfo> open;
  for (const auto& [port, service] : kPorts) {
    if (!stop.stop_requested() && is_open_port({address, port}, 300ms)) open.push_back({port, service});
  }
  return open;
}

}  // namespace

Result<IpAddress> local_ip() {
  const OpenFile socket(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
  const sockaddr_in there{
      .sin_family = AF_INET, .sin_port = htons(53), .sin_addr = {::inet_addr(kOnTheInternet)}};
  sockaddr_in here{};
  socklen_t size = sizeof here;
  if (::connect(socket.number(), reinterpret_cast<const sockaddr*>(&there), sizeof there) != 0 ||
      ::getsockname(socket.number(), reinterpret_cast<sockaddr*>(&here), &size) != 0) {
    return error::config("Could not determine local IP");
  }
  return *IpAddress::from(reinterpret_cast<const sockaddr&>(here));
}

Result<NetworkScanResult> scan_network(const std::stop_token& stop) {
  const auto start = std::chrono::steady_clock::now();
  NetworkScanResult result;
  result.local_ip = TRY(local_ip()).text();
  const std::string network = result.local_ip.substr(0, result.local_ip.rfind('.') + 1);
  result.subnet = network + "0/24";
  for (int last = 1; last < 255; ++last) {
    if (stop.stop_requested()) return error::config("Network scan failed: the program ends");
    const std::string ip = network + std::to_string(last);
    const IpAddress address = *IpAddress::parse(ip);
    const bool is_local = ip == result.local_ip;
    const auto answers = [&](uint16_t port) { return is_open_port({address, port}, 150ms); };
    if (!is_local && !std::ranges::any_of(kLikelyPorts, answers)) continue;
    NetworkDevice device{.ip = ip, .open_ports = open_ports(address, stop), .is_local = is_local};
    std::set<int> numbers;
    for (const PortInfo& port : device.open_ports) numbers.insert(port.port);
    device.device_type = is_local ? "This Device" : device_type(numbers);
    result.devices.push_back(std::move(device));
  }
  const auto taken = std::chrono::steady_clock::now() - start;
  result.scan_duration_ms =
      static_cast<uint64_t>(std::chrono::duration_cast<std::chrono::milliseconds>(taken).count());
  return result;
}

std::string device_type(const std::set<int>& open_ports) {
  const auto has = [&](int port) { return open_ports.contains(port); };
  const bool has_web = has(80) || has(443);
  const bool shares_files = has(445) || has(139);
  if (has(3389)) return "Windows PC";
  if (has(22) && !has(80)) return "Server/IoT";
  if (has_web && shares_files) return "Network Storage (NAS)";
  if (has_web && has(53)) return "Router/Gateway";
  if (has_web) return "Web Device";
  if (has(5900)) return "VNC Device";
  if (shares_files) return "Windows/Samba Device";
  return open_ports.empty() ? "Unknown Device" : "Network Device";
}

}  // namespace firewall
