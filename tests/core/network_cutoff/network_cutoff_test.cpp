/*
 * Checks cutting a computer off from the network and giving it back, from the texts of an order to
 * real packets. The first tests look at orders and at the list of rules. CutoffTest then runs
 * NetworkCutoff with a pretended filter, where new objects on the same folder play other processes
 * or a restart. CutoffNetworkTest uses the system's filter in a private network with a neighbour,
 * and kills the work at one step after another. Throughout, the saved state decides whether the
 * block belongs in place.
 */
#include "network_cutoff/network_cutoff.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <mutex>
#include <thread>

#include "base/base64.h"
#include "file_steps.h"
#include "network_cutoff/rules.h"
#include "private_folder.h"
#include "private_network.h"

namespace network_cutoff {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

// The salt of 8 bytes, the hash of 32 and the 10'000 iterations are the smallest values that are
// accepted.
Details details() {
  return {.organization = "Acme",
          .by = "Ravi",
          .reason = "A stolen laptop",
          .release = {base64::encode("8 bytes!"), base64::encode(std::string(32, 'h')), 10'000}};
}

Order order(const std::string& action = "a1") { return Order::from_console(action, details()).value(); }

const times::Time kNow = *times::parse_rfc3339("2026-03-05T09:37:00Z");

TEST(CutoffOrder, ShowsCleanTexts) {
  Details said = details();
  // 121 characters: cut to 120 the text ends in a space, and trimming that leaves 119.
  said.organization = std::string(119, 'x') + " y";
  // Blanks and control characters, among them U+0085 in its two UTF-8 bytes. Nothing is left of
  // it, so the default name takes its place.
  said.by = " \t\x01\xC2\x85 ";
  said.contact = "ravi@example.org\n";
  // Just the escape character goes; without it the rest is plain text and does not colour a
  // terminal.
  said.reason = "\x1B[31mwhy";
  const Order cleaned = Order::from_console(std::string(70, '1'), said).value();
  EXPECT_EQ(cleaned.action, std::string(64, '1'));
  EXPECT_EQ(cleaned.organization, std::string(119, 'x'));
  EXPECT_EQ(cleaned.by, "Your administrator");
  EXPECT_EQ(cleaned.contact, "ravi@example.org");
  EXPECT_EQ(cleaned.reason, "[31mwhy");
  // A contact that is not an address as a whole is dropped, not repaired, and the order stays
  // valid without it.
  for (const char* no_address : {"call me", "ravi @example.org", "ravi@example.org or Mia", ""}) {
    said.contact = no_address;
    EXPECT_EQ(Order::from_console("a", said)->contact, std::nullopt) << no_address;
  }
}

TEST(CutoffOrder, ACodeThatCannotBeCheckedIsRefused) {
  const auto with = [](std::size_t salt, std::size_t hash, uint32_t iterations) {
    Details said = details();
    said.release = {base64::encode(std::string(salt, 's')), base64::encode(std::string(hash, 'h')),
                    iterations};
    return Order::from_console("a", said);
  };
  // This and the next line are the two ends of what is accepted: a salt of 8 to 64 bytes and
  // 10'000 to 2'000'000 iterations, with a hash of exactly 32 bytes. The refused ones each step
  // over one end by one.
  EXPECT_TRUE(with(8, 32, 10'000).ok());
  EXPECT_TRUE(with(64, 32, 2'000'000).ok());
  const Result<Order> refused[] = {with(7, 32, 10'000), with(65, 32, 10'000), with(8, 31, 10'000),
                                   with(8, 33, 10'000), with(8, 32, 9'999),   with(8, 32, 2'000'001)};
  for (const Result<Order>& order : refused) {
    ASSERT_FALSE(order.ok());
    EXPECT_EQ(order.error().message,
              "Not cut off: the console's release code is not one this version of Quelvane can check.");
  }
}

TEST(CutoffRules, OpenTheWayToTheConsoleAlone) {
  const auto address = [](const char* text) { return IpAddress::parse(text).value(); };
  // One address is given twice and must yield one rule. The proxy has an IPv6 address, so its rule
  // is expected in layers 1, 5 and 7 but not in 0, 4 and 6.
  const Allowed allowed{{address("192.0.2.7"), address("2001:db8::7"), address("192.0.2.7")},
                        SocketAddress{address("2001:db8::9"), 3128}};
  // Keeps the order of the rules within a layer, which is compared too: the block has to come
  // last, after what it makes exceptions for.
  std::map<int, std::vector<std::string>> names;
  for (const platform::Rule& rule : rules(allowed)) names[rule.layer].push_back(rule.name);
  const std::string dns = "DNS for Quelvane's service", console = "the console, for Quelvane's service",
                    proxy = "this computer's proxy, for Quelvane's service",
                    neighbours = "IPv6 neighbour discovery", block = "block everything else";
  for (const int layer : {0, 4, 6}) {
    EXPECT_THAT(names[layer], ElementsAre("loopback", "DHCP", dns, dns, console, block));
  }
  for (const int layer : {1, 5, 7}) {
    EXPECT_THAT(names[layer], ElementsAre("loopback", "DHCP", neighbours, neighbours, neighbours, neighbours,
                                          neighbours, dns, dns, console, proxy, block));
  }
  // Layers 2 and 3 have no rule for DNS, the console or the proxy; 8 and 9 below do not even let
  // loopback through.
  EXPECT_THAT(names[2], ElementsAre("loopback", "DHCP", block));
  EXPECT_THAT(names[3], ElementsAre("loopback", "DHCP", neighbours, neighbours, neighbours, neighbours,
                                    neighbours, block));
  EXPECT_THAT(names[8], ElementsAre(block));
  EXPECT_THAT(names[9], ElementsAre(block));
}

/// Remembers what it was told, and refuses when asked to.
struct PretendedFilter : platform::PacketFilter {
  // Kept apart from the filter because each NetworkCutoff owns a filter of its own, while all of
  // them must see the same installed keys, as on a real system. The mutex is static so that a test
  // can still assign a whole new Seen.
  struct Seen {
    std::vector<std::string> keys;
    int installs = 0;
    bool refuses = false;
    bool is_slow = false;
    std::function<void()> at_install = [] {};
    /// Only a lock on a file keeps two cutoffs from telling it something at once.
    inline static std::mutex mutex;
  };
  explicit PretendedFilter(Seen& seen) : seen(seen) {}

  Result<std::vector<std::string>> installed_keys() override {
    const std::lock_guard lock(seen.mutex);
    return seen.keys;
  }
  Result<std::vector<std::string>> install(const std::vector<platform::Rule>&, const std::string&) override {
    if (seen.refuses) return error::config("no rights");
    // Called before the lock is taken, so that another cutoff can reach the filter while this one
    // is in the middle of installing.
    seen.at_install();
    const std::lock_guard lock(seen.mutex);
    // The number makes the keys of two installations differ: "key 1", then "key 2". A state that
    // was not updated shows by that.
    seen.keys = {"key " + std::to_string(++seen.installs), "b"};
    // Reports a failure after the keys are in, so the caller cannot take an error to mean that
    // nothing was installed.
    if (seen.is_slow) return error::config("no answer");
    return seen.keys;
  }
  Result<> remove_all() override {
    if (seen.refuses) return error::config("no rights");
    const std::lock_guard lock(seen.mutex);
    seen.keys.clear();
    return {};
  }
  Seen& seen;
};

class CutoffTest : public testing::Test {
 protected:
  NetworkCutoff cutoff() {
    // Every call makes a new object, but the folder, filter_ and pins_ are shared. Whatever a
    // second object knows of the first must come from there.
    return NetworkCutoff({
        .folder = folder_.path() / "cutoff",
        .own_program = "0",
        .console_names = {"console.example", "api.example", "gone.example"},
        .proxy_host = "proxy.example",
        .proxy_port = 3128,
        .filter = std::make_unique<PretendedFilter>(filter_),
        .resolve_name =
            [](const std::string& name) {
              // One name has no address, and the others share one, the proxy's included.
              return name == "gone.example" ? std::vector<IpAddress>()
                                            : std::vector{IpAddress::parse("192.0.2.7").value()};
            },
        .set_pins =
            [this](const auto& pins) {
              const std::lock_guard lock(filter_.mutex);
              pins_ = pins;
            },
    });
  }
  std::filesystem::path file(const char* name) const { return folder_.path() / "cutoff" / name; }
  // "none" stands for a file that cannot be read, which is how tests see that one is gone.
  std::string read(const char* name) const { return files::read(file(name), 1 << 20).value_or("none"); }

  PrivateFolder folder_;
  PretendedFilter::Seen filter_;
  std::optional<api::Pins> pins_;
};

TEST_F(CutoffTest, IsSavedAndGivenBack) {
  NetworkCutoff first = cutoff();
  EXPECT_EQ(first.cut_off(order(), kNow).value(),
            "Cut off from the network. Only Quelvane can reach the console.");
  const State state = cutoff().state().value();
  EXPECT_EQ(state.since, "2026-03-05T09:37:00Z");
  EXPECT_EQ(state.keys, filter_.keys);
  // A name without addresses stays in the state with an empty list, but gets no entry in the pins
  // below.
  EXPECT_EQ(state.console.at("gone.example").size(), 0U);
  EXPECT_EQ(state.proxy->second, "192.0.2.7:3128");
  const std::vector kThere = {IpAddress::parse("192.0.2.7").value()};
  EXPECT_EQ(pins_,
            (api::Pins{{"api.example", kThere}, {"console.example", kThere}, {"proxy.example", kThere}}));

  EXPECT_EQ(cutoff().release("console", kNow).value(), "Network given back.");
  EXPECT_THAT(read("released.json"), HasSubstr("\"how\": \"console\""));
  EXPECT_EQ(pins_, std::nullopt);
  EXPECT_THAT(filter_.keys, ElementsAre());
  EXPECT_EQ(cutoff().release("console", kNow).value(), "It was not cut off.");

  // After a cutoff with the action "trial" is released, the record must still name "a1" from
  // before.
  cutoff().cut_off(order("trial"), kNow).value();
  cutoff().release("code", kNow).value();
  EXPECT_THAT(read("released.json"), HasSubstr("\"action\": \"a1\""));
}

TEST_F(CutoffTest, WhatFailsLeavesNothingBehind) {
  filter_.refuses = true;
  EXPECT_EQ(cutoff().cut_off(order(), kNow).error().message, "Not cut off: no rights");
  EXPECT_EQ(read("state.json"), "none");

  // Replaces the whole Seen, so it no longer refuses. The filter now installs its keys and then
  // fails, and cut_off() has to take them out again.
  filter_ = {.is_slow = true};
  EXPECT_EQ(cutoff().cut_off(order(), kNow).error().message, "Not cut off: no answer");
  EXPECT_THAT(filter_.keys, ElementsAre());

  std::filesystem::remove_all(file(""));
  // With a file where the folder should be, the state cannot be written, and then the order must
  // fail as a whole.
  files::replace(folder_.path() / "cutoff", "a file in the folder's place").value();
  EXPECT_THAT(cutoff().cut_off(order(), kNow).error().message,
              StartsWith("Not cut off: its state could not be saved ("));
}

TEST_F(CutoffTest, AFurtherOrderPutsTheBlockBackOrSaysThatItIsGone) {
  NetworkCutoff cutoff = this->cutoff();
  cutoff.cut_off(order(), kNow).value();
  EXPECT_EQ(cutoff.cut_off(order(), kNow).value(), "It was already cut off.");
  EXPECT_EQ(filter_.installs, 1);

  files::replace(file("tries.json"), "{}").value();
  for (const auto& [action, answer] :
       {std::pair{"a1", "It was already cut off."},
        std::pair{"a2", "It was already cut off. Its new reason and release code are in place."}}) {
    // As if somebody had emptied the system's filter. The same order and a new one must both
    // install again and save the new keys, where the repeated order above found its keys in place
    // and left installs at 1.
    filter_.keys.clear();
    EXPECT_EQ(cutoff.cut_off(order(action), kNow).value(), answer);
    EXPECT_EQ(cutoff.state()->keys, filter_.keys);
    EXPECT_EQ(filter_.keys.size(), 2U);
  }
  EXPECT_EQ(read("tries.json"), "none");

  filter_.keys.clear();
  filter_.refuses = true;
  // The order is saved even though the block cannot be put back, "a3" as well, which arrives while
  // the filter refuses.
  for (const char* action : {"a2", "a3"}) {
    EXPECT_EQ(cutoff.cut_off(order(action), kNow).error().message, "The block is not in place: no rights");
    // Its release code must work.
    EXPECT_EQ(cutoff.state()->order.action, action);
  }
  EXPECT_EQ(cutoff.problem(), "The block is not in place: no rights");
  filter_.refuses = false;
  // Tries again by itself once the filter allows it, and clears the problem when that works.
  cutoff.ensure();
  EXPECT_EQ(cutoff.problem(), std::nullopt);
}

TEST_F(CutoffTest, IsNotGivenBackWhileItsStateStays) {
  cutoff().cut_off(order(), kNow).value();
  filter_.refuses = true;
  EXPECT_EQ(cutoff().release("console", kNow).error().message, "Not given back: no rights");
  filter_.refuses = false;

  std::filesystem::remove(file("state.json"));
  // A folder with something in it cannot be removed like a file. Release must then report a
  // failure, because a state that stays would count as cut off.
  std::filesystem::create_directories(file("state.json") / "in the way");
  EXPECT_THAT(cutoff().release("console", kNow).error().message, StartsWith("Not given back: "));
}

TEST_F(CutoffTest, WhatAnotherProcessReleasedIsOverHereToo) {
  NetworkCutoff here = cutoff();
  here.cut_off(order(), kNow).value();
  // Also empties the keys, so ensure() has to install, is refused, and leaves a problem for the
  // later check to see cleared.
  filter_ = {.refuses = true};
  here.ensure();
  EXPECT_NE(here.problem(), std::nullopt);
  filter_.refuses = false;

  // Both objects set the same pins_, so the other one's release clears them here too. Putting them
  // back leaves it to here.ensure() to notice that the state is gone and drop them.
  const std::optional<api::Pins> ours = pins_;
  cutoff().release("console", kNow).value();
  pins_ = ours;  // each process has its own
  here.ensure();
  EXPECT_EQ(here.problem(), std::nullopt);
  EXPECT_EQ(pins_, std::nullopt);
}

TEST_F(CutoffTest, IsNotCutAgainByWhoLookedBeforeItsRelease) {
  cutoff().cut_off(order(), kNow).value();
  // Makes ensure() install again, which is the moment when the hook lets a release begin.
  filter_.keys.clear();
  // Outlives the hook, which returns without waiting for the release: that may be held up until
  // ensure() is done.
  std::jthread releasing;
  filter_.at_install = [&] {
    // As another process does it: with an object of its own.
    releasing = std::jthread([&] { cutoff().release("console", kNow).value(); });
    // Time for the release to get in between, if nothing holds it off.
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  };
  cutoff().ensure();
  // The release must be over before the checks. Then neither a state nor keys may be left,
  // whatever ensure() was about to install.
  releasing.join();
  EXPECT_EQ(cutoff().state(), std::nullopt);
  EXPECT_THAT(filter_.keys, ElementsAre());
}

}  // namespace

/// The real filters, on a network with one neighbour who is also the console.
class CutoffNetworkTest : public CutoffTest {
 protected:
  // Hides the one with the pretended filter. The account decides who counts as the service: "0" is
  // the one these tests run as, and any other makes us an ordinary program.
  NetworkCutoff cutoff(const std::string& account = "0") {
    return NetworkCutoff({
        .folder = folder_.path() / "cutoff",
        .own_program = account,
        .console_names = {"console.example"},
        .filter = platform::system_packet_filter(),
        .resolve_name =
            [](const std::string&) {
              return std::vector{IpAddress::parse("10.9.8.2").value(), IpAddress::parse("fd09::2").value()};
            },
        .set_pins = [](const auto&) {},
    });
  }
};

TEST_F(CutoffNetworkTest, OnlyTheServiceReachesTheConsoleAndNothingGoesOn) {
  run_in_private_network([&](PrivateNetwork& network) {
    using namespace sockets;
    // As usual firewalls do: what was begun may go on.
    PrivateNetwork::shell(
        "nft 'table inet usual { chain in { type filter hook input priority 0; ct state established accept; "
        "}; "
        "chain out { type filter hook output priority 0; ct state established accept; }; }'");
    for (const std::string there : {"10.9.8.2", "fd09::2"}) {
      SCOPED_TRACE(there);
      const std::string here = there == "10.9.8.2" ? "10.9.8.1" : "fd09::1";
      const OpenFile web = network.as_neighbour([&] { return listen(there, 80); });
      const OpenFile console = network.as_neighbour([&] { return listen(there, 443); });
      const OpenFile own = listen(here, 8080);
      // This connection and the datagram sockets are opened before the cutoff, so that talk()
      // shows whether traffic already under way is blocked too.
      const OpenFile calling = connect(there, 80).value();
      const OpenFile called = accept(web);
      const OpenFile datagrams = bind_udp(here, 5000);
      const OpenFile their_datagrams = network.as_neighbour([&] { return bind_udp(there, 53); });
      // Sends a digit each way over TCP and then over UDP, and returns those that arrived: "1234"
      // on an open network, "" when nothing gets through. A partial text tells which way is still
      // open.
      const auto talk = [&] {
        std::string heard;
        send(calling, "1");
        heard += receive(called);
        send(called, "2");
        heard += receive(calling);
        send_to(datagrams, there, 53, "3");
        heard += receive(their_datagrams);
        send_to(their_datagrams, here, 5000, "4");
        return heard + receive(datagrams);
      };
      ASSERT_EQ(talk(), "1234");

      // We are somebody else than the service.
      cutoff("12345").cut_off(order(), kNow).value();
      EXPECT_EQ(talk(), "");
      EXPECT_TRUE(is_cut_off(there, 80));
      EXPECT_TRUE(is_cut_off(there, 443));
      EXPECT_TRUE(network.as_neighbour([&] { return is_cut_off(here, 8080); }));
      EXPECT_TRUE(connects(here, 8080));  // never leaves this computer
      // Releases with another account than the one that cut off; the shared folder is what
      // connects the two.
      cutoff().release("console", kNow).value();
      EXPECT_TRUE(connects(there, 80));

      // We are the service.
      cutoff().cut_off(order(), kNow).value();
      const std::optional<OpenFile> to_console = connect(there, 443);
      ASSERT_TRUE(to_console);
      const OpenFile at_console = accept(console);
      send(at_console, "hello");
      EXPECT_EQ(receive(*to_console), "hello");
      EXPECT_TRUE(is_cut_off(there, 80));
      // Being the service opens the way out to the console, not the way in.
      EXPECT_TRUE(network.as_neighbour([&] { return is_cut_off(here, 8080); }));

      // Takes away all tables. The line after proves that the block is really gone, so that the
      // next check owes its result to ensure().
      PrivateNetwork::shell("nft flush ruleset");
      EXPECT_TRUE(connects(there, 80));
      cutoff().ensure();
      EXPECT_TRUE(is_cut_off(there, 80));
      // Empties two chains but leaves the table and the other chains standing. ensure() has to
      // notice missing rules, not just a missing table.
      PrivateNetwork::shell(
          "nft flush chain inet quelvane_cutoff layer0; nft flush chain inet quelvane_cutoff layer1");
      cutoff().ensure();
      EXPECT_TRUE(is_cut_off(there, 80));

      cutoff().release("console", kNow).value();
      EXPECT_TRUE(connects(there, 80));
      EXPECT_TRUE(network.as_neighbour([&] { return connects(here, 8080); }));
    }
  });
}

TEST_F(CutoffNetworkTest, KilledAtAnyStepTheNetworkBecomesWhatIsSaved) {
  run_in_private_network([&](PrivateNetwork& network) {
    const OpenFile web = network.as_neighbour([] { return sockets::listen("10.9.8.2", 80); });
    const auto check = [&](const std::string& when) {
      cutoff().ensure();
      // A kill may fall before or after the state is saved, so both results are allowed, as long
      // as the network matches the state once ensure() has run.
      const auto expected = cutoff().state() ? sockets::is_cut_off : sockets::connects;
      EXPECT_TRUE(expected("10.9.8.2", 80)) << when;
    };
    int kills = 0;
    // Kills at step 0, 1, 2 and so on until a run gets through to its end. That last run is
    // checked and counted too.
    for (bool killed = true; killed; ++kills) {
      std::filesystem::remove_all(folder_.path() / "cutoff");
      // The state went with the folder, but the last round may have left the block in place.
      // Releasing opens the network again, so that the next round starts from there.
      cutoff().release("test", kNow).value();
      killed = file_steps::killed_at(kills, [&] { cutoff().cut_off(order(), kNow).value(); });
      check("cutting off, step " + std::to_string(kills));
    }
    // Nine or more rounds, of which the last was not killed: at least eight steps were tried. It
    // guards against a loop that ends early and proves nothing.
    EXPECT_GT(kills, 8);
    kills = 0;
    for (bool killed = true; killed; ++kills) {
      // Whatever the killed release of the last round left, this brings back a complete cutoff to
      // release.
      cutoff().cut_off(order(), kNow).value();
      killed = file_steps::killed_at(kills, [&] { cutoff().release("test", kNow).value(); });
      check("releasing, step " + std::to_string(kills));
    }
    EXPECT_GT(kills, 3);
  });
}

}  // namespace network_cutoff
