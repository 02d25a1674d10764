/*
 * Mounts a tmpfs as if it were a removable drive, listens for its ejection in a second thread, and
 * lets a pretended desktop announce it in two ways, mixed with announcements that must not count.
 */
#include "platform/ejections.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

#include "ejecting_desktop.h"
#include "own_mounts.h"
#include "private_folder.h"
#include "soon.h"

namespace {

TEST(Ejections, AreHeardFromWhoeverTakesADriveAwayAndFromNobodyElse) {
  if (!can_mount()) GTEST_SKIP() << "no mounts of one's own here";
  if (run_where_it_can_mount()) return;
  const PrivateFolder folder;
  const std::filesystem::path drive = folder.path() / "MY STICK";
  std::filesystem::create_directory(drive);
  // A tmpfs takes any source name, so the mount table shows dm-7 without such a device.
  ASSERT_EQ(std::system(("mount -t tmpfs /dev/dm-7 '" + drive.native() + "'").c_str()), 0);

  EjectingDesktop desktop;
  std::atomic<int> heard = 0;
  // Declared after the desktop and the counter, so it is stopped and joined before they go.
  std::jthread listener([&](const std::stop_token& stop) {
    platform::listen_for_ejections(
        drive, [&] { ++heard; }, stop);
  });
  const auto by_file_manager = [&] {
    desktop.say_that_it_leaves(folder.path() / "OTHER");
    desktop.say_that_it_leaves(drive);
  };
  const auto by_disk_service = [&] {
    desktop.try_at_once("sdb1");
    // The hyphen of "dm-7" is written here as its hexadecimal code, 2d.
    desktop.try_at_once("dm_2d7", "filesystem-check");
    desktop.pretend_to_try("dm_2d7");
    desktop.try_at_once("dm_2d7");
  };
  for (const std::function<void()>& eject :
       {std::function<void()>(by_file_manager), std::function<void()>(by_disk_service)}) {
    // The first ones may come before anybody listens.
    int tries = 0;
    const int before = heard;
    EXPECT_TRUE(soon([&] {
      const int last = heard;
      eject();
      ++tries;
      for (int waited = 0; waited < 1000 && heard == last; ++waited)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      return heard >= before + 5;
    }));
    // Each try holds one real ejection, so a higher count means that something else was heard.
    EXPECT_LE(heard - before, tries);
  }
  EXPECT_EQ(std::system(("umount '" + drive.native() + "'").c_str()), 0);
}

}  // namespace
