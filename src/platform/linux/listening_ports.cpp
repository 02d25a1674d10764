#include "platform/listening_ports.h"

#include <charconv>
#include <fstream>
#include <sstream>

#include "base/files.h"

namespace platform {

namespace {

/// An address stands there as its bytes in the order in which this computer keeps numbers: 127.0.0.1 is
/// "0100007F", and over IPv6 has a beginning of its own.
bool is_for_own_programs(std::string_view address) {
  constexpr std::string_view kOwnV6 = "00000000000000000000000001000000";
  constexpr std::string_view kV4OverV6 = "0000000000000000FFFF0000";
  if (address == kOwnV6) return true;
  if (address.starts_with(kV4OverV6)) address.remove_prefix(kV4OverV6.size());
  return address.size() == 8 && address.ends_with("7F");
}

Result<> read_open_ports(const std::filesystem::path& list, std::set<uint16_t>& ports) {
  constexpr std::string_view kListening = "0A";
  std::ifstream lines(list);
  std::string line;
  if (!std::getline(lines, line)) return error::io(ENOENT);
  while (std::getline(lines, line)) {
    // "   0: 0100007F:0016 00000000:0000 0A ..."
    std::istringstream words(line);
    std::string number, here, there, state;
    words >> number >> here >> there >> state;
    if (state != kListening) break;  // the connections follow, which may be many
    const std::string_view address = std::string_view(here).substr(0, here.find(':'));
    uint16_t port = 0;
    std::from_chars(here.data() + std::min(address.size() + 1, here.size()), here.data() + here.size(), port,
                    16);
    if (!is_for_own_programs(address)) ports.insert(port);
  }
  return {};
}

}  // namespace

Result<std::set<uint16_t>> ports_open_to_others(const std::filesystem::path& root) {
  std::set<uint16_t> ports;
  TRY(read_open_ports(root / "proc/net/tcp", ports));
  read_open_ports(root / "proc/net/tcp6", ports).ignore();  // not there where IPv6 is switched off
  return ports;
}

}  // namespace platform
