/*
 * Checks the autostart entry that starts the program at login: writing it, removing it, and
 * reading what a person or a removed program made of it. XDG_CONFIG_HOME points to a private
 * folder, so the real entries stay untouched.
 */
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
  // The entry starts the program that wrote it, here the test itself, with its path in quotes.
  EXPECT_THAT(files::read(entry, 1000).value(), testing::HasSubstr("quelvane-tests\" --minimized\n"));

  EXPECT_FALSE(platform::starts_nothing_at_login(item).value());

  // Hidden=true counts as switched off. That is not the same as an entry whose program is gone, so
  // both answers are false.
  files::replace(entry, "[Desktop Entry]\nHidden=true\n").value();
  EXPECT_FALSE(platform::starts_at_login(item).value());
  EXPECT_FALSE(platform::starts_nothing_at_login(item).value());
  platform::stop_starting_at_login(item).value();
  // The second call finds no entry and must succeed too.
  platform::stop_starting_at_login(item).value();
  EXPECT_FALSE(std::filesystem::exists(entry));
  unsetenv("XDG_CONFIG_HOME");
}

TEST(StartAtLogin, KnowsWhenItsProgramIsGone) {
  const PrivateFolder folder;
  setenv("XDG_CONFIG_HOME", folder.path().c_str(), 1);
  const platform::LoginItem item{"quelvane.desktop", "Quelvane", "--minimized"};
  // Writes an entry with this command and tells whether its program was found.
  const auto names = [&](const std::string& exec) {
    files::replace(folder.path() / "autostart" / "quelvane.desktop", "[Desktop Entry]\nExec=" + exec + "\n")
        .value();
    return !platform::starts_nothing_at_login(item).value();
  };
  files::create_folder(folder.path() / "autostart").value();
  const auto program = folder.path() / R"(50% "of" $a\b)";
  files::replace(program, "").value();
  std::filesystem::permissions(program, std::filesystem::perms::owner_all);
  const std::string place = "\"" + folder.path().string();

  // Two layers of escaping are undone: the file's strings turn four backslashes into two, and the
  // quoted argument turns two into one. "%%" stands for one percent sign.
  EXPECT_TRUE(names(place + R"(/50%% \\"of\\" \\$a\\\\b" --minimized)"));
  EXPECT_FALSE(names(place + "/gone\" --minimized"));
  // The quote is never closed, so this names no program.
  EXPECT_FALSE(names(place));
  unsetenv("XDG_CONFIG_HOME");
}

}  // namespace
