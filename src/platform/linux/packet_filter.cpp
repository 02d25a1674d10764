/*
 * Translates rules for packets into a script for nftables and has nft carry it out. `install`
 * gives each layer a chain with its rules, worded by `in_words`, and adds the hooks that jump to
 * these chains. nft applies a script as a whole or not at all, so a failed `install` leaves the
 * earlier table in force. The class keeps no state: what is installed is read from the system by
 * `installed_keys`.
 */
#include "platform/packet_filter.h"

#include <algorithm>
#include <fmt/format.h>
#include <sstream>

#include "base/text.h"
#include "platform/hidden.h"

namespace platform {

namespace {

// The rules are a table of nftables, with a chain for each layer. A layer's rule that permits goes back to
// the hook, which leads on to the next layer.

constexpr std::string_view kTable = "inet quelvane_cutoff";

enum class Way { Out, In, Through };

// Even layers are for IPv4 and odd ones for IPv6, as `in_words` relies on. 0, 1, 4 and 5 go out,
// 2, 3, 6 and 7 come in, and from 8 on packets are passed through.
Way way_of(uint8_t layer) {
  if (layer >= 8) return Way::Through;
  return layer == 0 || layer == 1 || layer == 4 || layer == 5 ? Way::Out : Way::In;
}

Result<std::string> run(const std::string& script) {
  // The script goes in through standard input, for which "-" stands. "-s" and "-t" keep counters
  // and the contents of sets out of a listing, so it doesn't change with the traffic. Errors
  // arrive in the same output, from which the message below is taken.
  const auto output = hidden::output_within({.program = "/usr/sbin/nft",
                                             .arguments = {"-nn", "-s", "-t", "-f", "-"},
                                             .input = script,
                                             .with_errors = true},
                                            std::chrono::seconds(10));
  if (!output) return error::config("nftables does not answer or is not installed");
  if (output->exit_status == 0) return output->standard_output;
  // The first line says what is wrong, the others show where.
  const std::string& said = output->standard_output;
  return error::config("nftables: " + text::valid_utf8(text::trim(said.substr(0, said.find('\n')))));
}

/// A condition in the words of nftables.
struct Words {
  // Only `Out` is told apart below. Packets passing through are worded like incoming ones: the
  // remote side is their source, the local port their destination.
  Way way;
  bool is_v6;
  bool is_icmp;
  const std::string& own_account;

  std::string operator()(const Loopback&) const { return way == Way::Out ? "oif lo" : "iif lo"; }
  std::string operator()(const Protocol& protocol) const {
    return fmt::format("meta l4proto {}", protocol.number);
  }
  std::string operator()(const LocalPort& port) const {
    // ICMPv6 has no ports; the number is the message's type there, so 135 becomes "icmpv6 type
    // 135".
    if (is_icmp) return fmt::format("icmpv6 type {}", port.number);
    return fmt::format("th {} {}", way == Way::Out ? "sport" : "dport", port.number);
  }
  std::string operator()(const RemotePort& port) const {
    return fmt::format("th {} {}", way == Way::Out ? "dport" : "sport", port.number);
  }
  std::string operator()(const RemoteAddress& remote) const {
    return fmt::format("{} {} {}", is_v6 ? "ip6" : "ip", way == Way::Out ? "daddr" : "saddr",
                       remote.address.text());
  }
  std::string operator()(const OwnProgram&) const { return "meta skuid " + own_account; }
};

// Conditions stand side by side in one line, so all must hold. In layer 4, protocol 17 with remote
// port 53, permitted under the name "dns", becomes: meta l4proto 17 th dport 53 return comment
// "dns".
std::string in_words(const Rule& rule, const std::string& own_account) {
  // Found out before anything is worded, since the port may stand ahead of the protocol among the
  // conditions.
  const bool is_icmp = std::ranges::any_of(rule.conditions, [](const Condition& condition) {
    const auto* protocol = std::get_if<Protocol>(&condition);
    return protocol != nullptr && protocol->number == 58;
  });
  const Words words{way_of(rule.layer), rule.layer % 2 == 1, is_icmp, own_account};
  std::string line;
  for (const Condition& condition : rule.conditions) line += std::visit(words, condition) + " ";
  return line + fmt::format("{} comment \"{}\"\n", rule.permit ? "return" : "drop", rule.name);
}

/// The hooks lead a packet through its layers. What arrives is an answer when our own program has sent
/// something the other way. Connection tracking can't tell that: it also knows what others began earlier.
constexpr std::string_view kHooks = R"(
  set asked4 {{
    type ipv4_addr . inet_proto . inet_service . inet_service
    size 65535
    flags dynamic,timeout
    timeout 10m
  }}
  set asked6 {{
    type ipv6_addr . inet_proto . inet_service . inet_service
    size 65535
    flags dynamic,timeout
    timeout 10m
  }}
  chain output {{
    type filter hook output priority 0; policy accept;
    meta nfproto ipv4 jump layer0
    meta nfproto ipv4 jump layer4
    meta nfproto ipv6 jump layer1
    meta nfproto ipv6 jump layer5
    oif != lo meta skuid {0} update @asked4 {{ ip daddr . meta l4proto . th dport . th sport }}
    oif != lo meta skuid {0} update @asked6 {{ ip6 daddr . meta l4proto . th dport . th sport }}
  }}
  chain input {{
    type filter hook input priority 0; policy accept;
    ip saddr . meta l4proto . th sport . th dport @asked4 goto layer6
    ip6 saddr . meta l4proto . th sport . th dport @asked6 goto layer7
    meta nfproto ipv4 jump layer2
    meta nfproto ipv4 jump layer6
    meta nfproto ipv6 jump layer3
    meta nfproto ipv6 jump layer7
  }}
  chain forward {{
    type filter hook forward priority 0; policy accept;
    meta nfproto ipv4 jump layer8
    meta nfproto ipv6 jump layer9
  }}
)";

class Nftables : public PacketFilter {
 public:
  /// Every line of the listing, behind the name of its chain.
  Result<std::vector<std::string>> installed_keys() override {
    // Without the table nft fails, so the caller gets an error and not an empty list.
    std::istringstream listing(TRY(run(fmt::format("list table {}\n", kTable))));
    std::vector<std::string> keys;
    std::string part;
    for (std::string line; std::getline(listing, line);) {
      const std::string_view rule = text::trim(line);
      // A line that ends in a brace opens a part, and its text goes in front of each line that
      // follows: "chain layer4 { th dport 53 drop". An empty chain yields no key.
      if (rule.ends_with('{')) part = rule;
      else if (!rule.empty() && rule != "}") keys.push_back(part + " " + std::string(rule));
    }
    return keys;
  }

  Result<std::vector<std::string>> install(const std::vector<Rule>& rules,
                                           const std::string& own_program) override {
    // The number is put into the script as it is, so nothing but digits may pass. Empty text needs
    // its own test, because `all_of` is true for it.
    if (own_program.empty() || !std::ranges::all_of(own_program, text::is_ascii_digit)) {
      return error::config("\"" + own_program + "\" is no account's number");
    }
    // A table must exist to be deleted.
    std::string script = fmt::format("add table {0}\ndelete table {0}\ntable {0} {{\n", kTable);
    // The hooks jump to the chains by name, so a layer without rules gets its chain as well.
    for (uint8_t layer = 0; layer < kLayers; ++layer) {
      std::vector<Rule> own;
      std::ranges::copy_if(rules, std::back_inserter(own),
                           [&](const Rule& rule) { return rule.layer == layer; });
      // nftables goes through a chain from the top and the first verdict ends it, so the heaviest
      // rule must come first. Rules of equal weight keep the order in which they were given.
      std::ranges::stable_sort(own, std::greater(), &Rule::weight);
      script += fmt::format("chain layer{} {{\n", layer);
      for (const Rule& rule : own) script += in_words(rule, own_program);
      script += "}\n";
    }
    // Formatting turns the doubled braces of `kHooks` into single ones and fills in the account's
    // number. The last brace closes the table.
    TRY(run(script + fmt::format(kHooks, own_program) + "}\n"));
    // Read back because nft lists rules in its own wording, which may differ from the script's.
    // Only these keys can be compared with a later listing.
    return installed_keys();
  }

  Result<> remove_all() override {
    // Succeeds also when nothing was installed: the table is then created and deleted in one go.
    TRY(run(fmt::format("add table {0}\ndelete table {0}\n", kTable)));
    return {};
  }
};

}  // namespace

std::unique_ptr<PacketFilter> system_packet_filter() { return std::make_unique<Nftables>(); }

}  // namespace platform
