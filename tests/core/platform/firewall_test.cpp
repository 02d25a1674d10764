/*
 * Checks what platform::firewall_state concludes about ufw, firewalld and nftables. Files of ufw
 * and nftables are laid out under a temporary root that is passed in, while firewalld is asked
 * over a private bus that stands in for the system bus. The fixture brings that bus up for each
 * test, and start_firewalld puts a connection on it that answers in firewalld's name.
 */
#include "platform/firewall.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "private_folder.h"

namespace {

using platform::firewall_state;
using platform::FirewallState;

/// A system bus of its own. It could start firewalld, which would leave a mark.
class FirewallTest : public testing::Test {
 protected:
  // The service folder has to be known before the bus comes up, and the address exists only after
  // that.
  FirewallTest() {
    // If a call made the bus start the service, touch would create mark_ and so betray it.
    files::replace(
        folder_.path() / "firewalld.service",
        "[D-BUS Service]\nName=org.fedoraproject.FirewallD1\nExec=/usr/bin/touch " + mark_.string())
        .value();
    g_test_dbus_add_service_dir(bus_, folder_.path().c_str());
    g_test_dbus_up(bus_);
    ::setenv("DBUS_SYSTEM_BUS_ADDRESS", g_test_dbus_get_bus_address(bus_), 1);
  }
  // Lets go of the connection before its bus is stopped; where no firewalld was started, there is
  // nothing to clear.
  ~FirewallTest() override {
    g_clear_object(&firewalld_);
    ::unsetenv("DBUS_SYSTEM_BUS_ADDRESS");
    g_test_dbus_stop(bus_);
    g_object_unref(bus_);
  }

  /// Runs, and says that its state is this one.
  void start_firewalld(const char* state) {
    constexpr auto kFlags = static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                              G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
    firewalld_ = g_dbus_connection_new_for_address_sync(g_test_dbus_get_bus_address(bus_), kFlags, nullptr,
                                                        nullptr, nullptr);
    // The filter is in place before the name is requested, so no question to that name can arrive
    // without an answer. The text is not copied here: it must outlive the connection, as the
    // literals passed by the tests do.
    g_dbus_connection_add_filter(firewalld_, answer, const_cast<char*>(state), nullptr);
    g_autoptr(GVariant) named = g_dbus_connection_call_sync(
        firewalld_, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", "RequestName",
        g_variant_new("(su)", "org.fedoraproject.FirewallD1", 0), nullptr, G_DBUS_CALL_FLAGS_NONE, -1,
        nullptr, nullptr);
    ASSERT_NE(named, nullptr);
  }

  PrivateFolder folder_;
  // Built from folder_, so it has to be declared after it.
  const std::filesystem::path mark_ = folder_.path() / "started";

 private:
  // Runs in GDBus's own thread for messages in both directions. A message that is returned goes on
  // its way; null means that it was dealt with here, and then the filter has to release it.
  static GDBusMessage* answer(GDBusConnection* bus, GDBusMessage* message, gboolean incoming,
                              gpointer state) {
    const char* const asked = g_dbus_message_get_member(message);
    if (!incoming || asked == nullptr || std::string_view(asked) != "Get") return message;
    g_autoptr(GDBusMessage) reply = g_dbus_message_new_method_reply(message);
    // A property's value is answered as a variant within a tuple, hence "(v)". Whichever property
    // was asked for, the state is the answer.
    g_dbus_message_set_body(reply, g_variant_new("(v)", g_variant_new_string(static_cast<char*>(state))));
    g_dbus_connection_send_message(bus, reply, G_DBUS_SEND_MESSAGE_FLAGS_NONE, nullptr, nullptr);
    g_object_unref(message);
    return nullptr;
  }

  GTestDBus* bus_ = g_test_dbus_new(G_TEST_DBUS_NONE);
  GDBusConnection* firewalld_ = nullptr;
};

TEST_F(FirewallTest, UfwGoesByItsConfiguration) {
  const std::string drops = "IPV6=yes\nDEFAULT_INPUT_POLICY=\"DROP\"\nDEFAULT_OUTPUT_POLICY=\"ACCEPT\"\n";
  // In "by hand" the later line wins, and neither quotes, capitals nor the comment behind it
  // matter. An enabled ufw whose input policy is missing is Unknown rather than Enabled.
  const struct {
    const char* about;
    std::string conf;
    std::string defaults;
    FirewallState state;
    bool is_installed = true;
  } kCases[] = {
      {"switched on", "# ENABLED=no\nENABLED=yes\nLOGLEVEL=low\n", drops, FirewallState::Enabled},
      {"by hand", "ENABLED=no\nENABLED='YES' # at last", drops, FirewallState::Enabled},
      {"as installed", "ENABLED=no\n", drops, FirewallState::Disabled},
      {"lets everything in", "ENABLED=yes\n", "DEFAULT_INPUT_POLICY=\"ACCEPT\"\n", FirewallState::Disabled},
      {"removed, with its configuration left", "ENABLED=yes\n", drops, FirewallState::Disabled, false},
      {"says nothing", "LOGLEVEL=low\n", drops, FirewallState::Unknown},
      {"half a configuration", "ENABLED=yes\n", "", FirewallState::Unknown},
  };
  for (const auto& [about, conf, defaults, state, is_installed] : kCases) {
    // A new root for each row, so that no file of an earlier row is found.
    const PrivateFolder root;
    for (const char* folder : {"etc/ufw", "etc/default", "usr/sbin"}) {
      std::filesystem::create_directories(root.path() / folder);
    }
    files::replace(root.path() / "etc/ufw/ufw.conf", conf).value();
    files::replace(root.path() / "etc/default/ufw", defaults).value();
    // Without the program, the configuration left behind counts for nothing.
    if (is_installed) files::replace(root.path() / "usr/sbin/ufw", "").value();
    EXPECT_EQ(firewall_state(root.path()), state) << about;
  }
}

// While nobody owns the name, firewalld counts as off, and asking must not make the bus start it.
// Once it runs, the same question gives Enabled.
TEST_F(FirewallTest, FirewalldIsAskedButNeverStarted) {
  EXPECT_EQ(firewall_state(folder_.path()), FirewallState::Disabled);
  EXPECT_FALSE(std::filesystem::exists(mark_));
  start_firewalld("RUNNING");
  EXPECT_EQ(firewall_state(folder_.path()), FirewallState::Enabled);
}

TEST_F(FirewallTest, FirewalldThatFailedProvesNothing) {
  start_firewalld("FAILED");
  EXPECT_EQ(firewall_state(folder_.path()), FirewallState::Unknown);
}

TEST_F(FirewallTest, RulesCountThatAServicePutIn) {
  // A chain that neither has a policy nor refuses anything, so it must not count as a firewall.
  const std::string accepts =
      "table inet filter {\n  chain input { type filter hook input priority 0; }\n}\n";
  // Words count only as rules: the "#" within quotes starts no comment, so the reject behind it is
  // seen, while "drop" in a comment, a text or the name "no-drop" is not. A pattern that matches
  // no file is harmless, but a fixed name that is missing, or a file that includes itself, leaves
  // the state Unknown.
  const struct {
    const char* about;
    std::string rules;
    FirewallState state;
    std::string active = "active";
  } kCases[] = {
      {"as installed", accepts, FirewallState::Disabled},
      {"a policy", "chain input { policy drop; }", FirewallState::Enabled},
      {"a rule", "tcp dport 22 log prefix \"#1 \" reject\n", FirewallState::Enabled},
      {"only words", accepts + "# drop\ncomment \"drop\"\nchain no-drop {}", FirewallState::Disabled},
      {"not put in", "policy drop;", FirewallState::Disabled, "inactive"},
      {"another file's", accepts + "include \"/etc/nftables.d/*.nft\"", FirewallState::Enabled},
      {"beside it", "include \"nftables.d/a.nft\"", FirewallState::Enabled},
      {"in no file at all", "include \"/etc/none/*.nft\"", FirewallState::Disabled},
      {"in a missing file", "include \"/etc/none\"", FirewallState::Unknown},
      {"in itself", "include \"/etc/nftables.conf\"", FirewallState::Unknown},
      {"an open text", accepts + "\"", FirewallState::Disabled},
  };
  for (const auto& [about, rules, state, active] : kCases) {
    const PrivateFolder root;
    std::filesystem::create_directories(root.path() / "run/systemd/system");
    // Answers for systemctl: the row's state if the third argument is nftables.service, otherwise
    // inactive.
    put_program(root.path() / "usr/bin/systemctl",
                "#!/bin/sh\n[ $3 = nftables.service ] && echo ActiveState=" + active +
                    " || echo ActiveState=inactive\n");
    put_file(root.path() / "etc/nftables.conf", rules);
    // There in every row, but it has an effect only where the rules include it, by full path
    // within the root or relative to the including file.
    put_file(root.path() / "etc/nftables.d/a.nft", "policy drop;");
    EXPECT_EQ(firewall_state(root.path()), state) << about;
  }
}

}  // namespace
