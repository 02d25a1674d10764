/*
 * Checks that a log file begins anew when full, comes back after it was deleted and tells why it
 * can't be opened, and that log targets follow from source paths.
 */
#include "app/log_file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "private_folder.h"

namespace {

TEST(LogFile, BeginsAnewWhenItIsFull) {
  const PrivateFolder folder;
  const auto file = folder.path() / "quelvane.log";
  // Ten bytes short of a million, while the first line needs about fifty. Afterwards the file
  // holds the two new lines and none of the old text.
  files::replace(file, std::string(999'990, 'x')).value();
  const auto log = app::LogFile::open(folder.path()).value();
  log->write({logging::Level::Warn, "app_lib::quit", "first"});
  // The line break and the escape byte each become a space, so a message stays on one line and
  // can't steer a terminal.
  log->write({logging::Level::Error, "app_lib", "sec\nond\x1b[2J"});
  EXPECT_THAT(
      files::read(file, 1000).value(),
      testing::MatchesRegex("\\[....-..-..\\]\\[..:..:..\\]\\[app_lib::quit\\]\\[WARN\\] first\n"
                            "\\[....-..-..\\]\\[..:..:..\\]\\[app_lib\\]\\[ERROR\\] sec ond \\[2J\n"));
}

TEST(LogFile, ComesBackWhenSomebodyDeletedIt) {
  const PrivateFolder folder;
  const auto log = app::LogFile::open(folder.path() / "logs").value();
  std::filesystem::remove_all(folder.path() / "logs");
  log->write({logging::Level::Warn, "app_lib::quit", "still here"});
  EXPECT_THAT(files::read(folder.path() / "logs/quelvane.log", 1000).value(),
              testing::HasSubstr("still here"));
}

TEST(LogFile, TellsWhyItCantBeOpened) {
  const PrivateFolder folder;
  std::filesystem::create_directories(folder.path() / "quelvane.log");
  EXPECT_EQ(app::LogFile::open(folder.path()).error().system_error, EISDIR);
}

TEST(Logging, TargetsAreModulePaths) {
  EXPECT_EQ(logging::target_of("/src/api/plain.cpp"), "app_lib::api::plain");
  // Files under app/ share the bare root, and the system's folder under platform/ is left out.
  EXPECT_EQ(logging::target_of("/src/app/set_up.cpp"), "app_lib");
  EXPECT_EQ(logging::target_of("/src/platform/linux/folders.cpp"), "app_lib::platform::folders");
}

}  // namespace
