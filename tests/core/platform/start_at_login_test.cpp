#include "platform/start_at_login.h"

#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "private_folder.h"

namespace {

TEST(StartAtLogin, FollowsWhatThePersonDidToTheEntry) {
  const PrivateFolder folder;
  setenv("XDG_CONFIG_HOME", folder.path().c_str(), 1);
  const platform::LoginItem item{"quelvane.desktop", "Quelvane", "--minimized"};
  const auto entry = folder.path() / "autostart" / "quelvane.desktop";

  EXPECT_FALSE(platform::starts_at_login(item).value());
  platform::start_at_login(item).value();
  EXPECT_TRUE(platform::starts_at_login(item).value());
  EXPECT_THAT(files::read(entry, 1000).value(), testing::HasSubstr("quelvane-tests\" --minimized\n"));

  files::replace(entry, "[Desktop Entry]\nHidden=true\n").value();
  EXPECT_FALSE(platform::starts_at_login(item).value());
  platform::stop_starting_at_login(item).value();
  platform::stop_starting_at_login(item).value();
  EXPECT_FALSE(std::filesystem::exists(entry));
  unsetenv("XDG_CONFIG_HOME");
}

}  // namespace
