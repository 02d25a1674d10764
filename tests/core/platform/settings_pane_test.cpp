/*
 * Checks that open_settings starts the firewall's own program if there is one, and otherwise names
 * a package. The fixture points PATH at a private folder, so what is installed on the computer has
 * no influence.
 */
#include "platform/settings_pane.h"

#include <cstdlib>
#include <gtest/gtest.h>

#include "private_folder.h"
#include "soon.h"

namespace platform {
namespace {

/// The programs that a test finds are those in this folder alone.
class SettingsPaneTest : public testing::Test {
 protected:
  void SetUp() override { setenv("PATH", programs_.path().c_str(), 1); }
  void TearDown() override { setenv("PATH", path_.c_str(), 1); }

  // Copied when the fixture is constructed, before SetUp replaces the variable, so that TearDown
  // can restore it.
  const std::string path_ = getenv("PATH");
  const PrivateFolder programs_;
};

TEST_F(SettingsPaneTest, TheFirewallHasAWindowOfItsOwn) {
  const auto opened = programs_.path() / "opened";
  // The script needs nothing from the narrowed PATH: the shell has an absolute path and ":" is
  // built into it.
  put_program(programs_.path() / "firewall-config", "#!/bin/sh\n: > " + opened.string() + "\n");
  EXPECT_TRUE(open_settings(SettingsPane::Firewall).ok());
  EXPECT_TRUE(soon([&] { return std::filesystem::exists(opened); }));
}

TEST_F(SettingsPaneTest, WithoutOneThePersonReadsWhatBringsIt) {
  // The general settings program is there but does not count for the firewall.
  put_program(programs_.path() / "gnome-control-center", "#!/bin/sh\n");
  const auto opened = open_settings(SettingsPane::Firewall);
  ASSERT_FALSE(opened.ok());
  EXPECT_EQ(opened.error().message,
            "this computer has no program for its firewall's settings. The package gufw brings one.");
}

}  // namespace
}  // namespace platform
