#include "firewall/network_scan.h"

#include <algorithm>
#include <arpa/inet.h>
#include <chrono>
#include <fmt/format.h>
#include <poll.h>
#include <sys/socket.h>

#include "base/files.h"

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

sockaddr_in address_of(const std::string& ip, uint16_t port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  ::inet_pton(AF_INET, ip.c_str(), &address.sin_addr);
  return address;
}

bool connects(const std::string& ip, uint16_t port, std::chrono::milliseconds longest) {
  const sockaddr_in address = address_of(ip, port);
  const OpenFile socket(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  if (::connect(socket.number(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0)
    return true;
  if (errno != EINPROGRESS) return false;
  pollfd event{socket.number(), POLLOUT, 0};
  if (::poll(&event, 1, static_cast<int>(longest.count())) != 1) return false;
  int failure = 0;
  socklen_t size = sizeof failure;
  return ::getsockopt(socket.number(), SOL_SOCKET, SO_ERROR, &failure, &size) == 0 && failure == 0;
}

std::vector<PortInfo> open_ports(const std::string& ip, const std::stop_token& stop) {
  std::vector<PortInfo> open;
  for (const auto& [port, service] : kPorts) {
    if (!stop.stop_requested() && connects(ip, port, 300ms)) open.push_back({port, service});
  }
  return open;
}

}  // namespace

Result<IpAddress> local_ip() {
  const OpenFile socket(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
  const sockaddr_in there = address_of(kOnTheInternet, 53);
  sockaddr_in here{};
  socklen_t size = sizeof here;
  char text[INET_ADDRSTRLEN] = "";
  if (::connect(socket.number(), reinterpret_cast<const sockaddr*>(&there), sizeof there) == 0 &&
      ::getsockname(socket.number(), reinterpret_cast<sockaddr*>(&here), &size) == 0 &&
      ::inet_ntop(AF_INET, &here.sin_addr, text, sizeof text) != nullptr) {
    return *IpAddress::parse(text);
  }
  return error::config("Could not determine local IP");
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
    const bool is_local = ip == result.local_ip;
    const auto answers = [&](uint16_t port) { return connects(ip, port, 150ms); };
    if (!is_local && !std::ranges::any_of(kLikelyPorts, answers)) continue;
    NetworkDevice device{.ip = ip, .open_ports = open_ports(ip, stop), .is_local = is_local};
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
