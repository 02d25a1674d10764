#include <gtest/gtest.h>

#include "firewall/new_rule.h"

namespace firewall {

namespace {

struct Typed {
  std::string name = "Web";
  std::string direction = "in";
  std::string action = "allow";
  std::string protocol = "tcp";
  std::string ports = {};
  std::string program = {};
};

Result<NewRule> check(const Typed& typed) {
  return check_new_rule(typed.name, typed.direction, typed.action, typed.protocol, typed.ports,
                        typed.program);
}

TEST(NewFirewallRule, IsReadAsPeopleTypeIt) {
  const NewRule rule = check({.name = " Web ",
                              .direction = "Inbound",
                              .action = " BLOCK ",
                              .protocol = "Udp",
                              .ports = " 080, 443 , 1000 - 2000,5000-5000 ",
                              .program = R"('C:\Tools\x.exe')"})
                           .value();
  EXPECT_EQ(rule.name, "Web");
  EXPECT_EQ(rule.direction, "in");
  EXPECT_EQ(rule.action, "block");
  EXPECT_EQ(rule.protocol, "UDP");
  EXPECT_EQ(rule.ports, "80,443,1000-2000,5000-5000");
  EXPECT_EQ(rule.program, R"(C:\Tools\x.exe)");

  const NewRule broad =
      check({.direction = " OUT ", .protocol = "any", .ports = "Any", .program = "ANY"}).value();
  EXPECT_EQ(broad.ports, std::nullopt);
  EXPECT_EQ(broad.program, std::nullopt);
  std::string umlauts;
  for (int i = 0; i < 255; ++i) umlauts += "\xC3\xA4";
  EXPECT_TRUE(check({.name = umlauts}).ok());
  EXPECT_TRUE(check({.program = R"(%ProgramFiles%\App\app.exe)"}).ok());
  EXPECT_TRUE(check({.program = R"(\\server\app.exe)"}).ok());
}

TEST(NewFirewallRule, ItsFirstFaultIsTold) {
  const std::string no_port =
      " is not a port. Use a number from 1 to 65535, a range such as 1000-2000, or several separated by "
      "commas.";
  const std::string no_path = "Give the program's full path, such as C:\\Program Files\\App\\app.exe.";
  const std::string forbidden = "A program's path cannot contain \" < > | * ? or a line break.";
  const std::pair<Typed, std::string> kCases[] = {
      {{.name = " ", .direction = "both"}, "Give the rule a name."},
      {{.name = std::string(256, 'a')}, "A rule's name can be up to 255 characters."},
      {{.name = "a\" dir=out"}, "A rule's name cannot contain a double quote or a line break."},
      {{.name = "a\xC2\x85z"}, "A rule's name cannot contain a double quote or a line break."},
      {{.name = "  All  "}, "\"all\" means every rule to the system, so a rule cannot be called that."},
      {{.direction = "both"}, "Direction must be 'in' or 'out'."},
      {{.action = "drop"}, "Action must be 'allow' or 'block'."},
      {{.protocol = "icmp"}, "Protocol must be TCP, UDP or Any."},
      {{.ports = "80,,81"}, "One of the ports in the list is empty."},
      {{.ports = "2000-1000"}, "2000-1000 ends before it starts."},
      {{.ports = "0"}, "0 is not a port: ports go from 1 to 65535."},
      {{.ports = "99999999999"}, "99999999999 is not a port: ports go from 1 to 65535."},
      {{.ports = "8o"}, "\"8o\"" + no_port},
      {{.ports = "1-2-3"}, "\"2-3\"" + no_port},
      {{.protocol = "any", .ports = "80"}, "A port can only be set for TCP or UDP."},
      {{.program = "x.exe"}, no_path},
      {{.program = "%x"}, no_path},
      {{.program = "C:\\a|b"}, forbidden},
  };
  for (const auto& [typed, fault] : kCases) {
    const Result<NewRule> rule = check(typed);
    EXPECT_EQ(rule.ok() ? "" : rule.error().message, fault);
  }
}

TEST(ExistingFirewallRule, IsNamedSafely) {
  for (const char* safe : {" all", "Web"}) EXPECT_TRUE(check_existing_rule_name(safe).ok()) << safe;
  for (const char* unsafe : {"", "  ", "ALL", "a\"b", "a\nb"}) {
    EXPECT_FALSE(check_existing_rule_name(unsafe).ok()) << unsafe;
  }
}

}  // namespace

}  // namespace firewall
