/*
 * Checks how the system's mount table is read: which mounts count as drives, whether a huge table
 * hides any, and whether mounts that do not answer are left alone. The first two tests write their
 * own table under a private root, and the last one uses a real mount that stays silent.
 */
#include "platform/mounts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/mount.h>

#include "apart.h"
#include "engine/found_files.h"
#include "platform/accounts.h"
#include "private_folder.h"
#include "silent_computer.h"
#include "soon.h"

namespace {

TEST(Drives, AreWhatHoldsFilesOfThisComputer) {
  const PrivateFolder folder;
  // Makes the folder as well as its row, because the free space is asked of the real folder even
  // though the table is invented.
  const auto mount = [&](const std::string& device, const std::string& name, const std::string& source) {
    const auto point = folder.path() / name;
    std::filesystem::create_directories(point);
    return "1 1 " + device + " / " + point.string() + " rw - " + source + " rw\n";
  };
  // "again" has the device number 8:2 of "disk" and is the same drive. The snapshot, the packed
  // image and the network share are no drives either, which leaves two of six.
  put_file(folder.path() / "proc/self/mountinfo",
           mount("8:2", "disk", "ext4 /dev/sda2") + mount("8:2", "again", "ext4 /dev/sda2") +
               mount("0:40", "home", "zfs tank/home") +
               mount("0:41", "home/.zfs/snapshot/monday", "zfs tank/home@monday") +
               mount("7:1", "packed", "squashfs /dev/loop1") + mount("0:42", "share", "nfs4 server:/home"));
  std::vector<std::string> found;
  for (const auto& drive : platform::drives(folder.path())) {
    EXPECT_GT(drive.space.total, 0u);
    found.push_back(drive.mounted_at.filename());
  }
  EXPECT_THAT(found, testing::ElementsAre("disk", "home"));
}

TEST(MountedDrives, AreFoundBehindAllThatAnotherAccountMayMount) {
  const PrivateFolder folder;
  // Four characters stand for one blank, so this is a path of 4095 blanks, about the longest that
  // Linux takes.
  std::string longest;
  while (longest.size() < 4 * 4095) longest += "\\040";  // as the system writes a blank
  std::string table;
  // Each row holds that text three times, so 999 rows make about 49 million characters. The wanted
  // row comes last, where a reader with a smaller limit would miss it.
  for (int i = 0; i < 999; ++i)
    table += fmt::format("{} 1 0:{} / /{} rw - fuse.{} {} rw\n", i, i, longest, longest, longest);
  put_file(folder.path() / "proc/self/mountinfo",
           table + "1000 1 0:1000 / /media/a/STICK rw - tmpfs none rw\n");
  EXPECT_THAT(platform::mounts_in({"/media/a"}, folder.path()).value(),
              testing::ElementsAre("/media/a/STICK"));
}

// The system keeps one entry here for each thread of this process.
std::ptrdiff_t threads() { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); }

TEST(SilentMounts, AreLeftOutUntilTheyAnswer) {
  const PrivateFolder folder;
  const auto downloads = folder.path() / "Downloads", link = folder.path() / "link";
  const std::string silent = downloads / "silent";
  std::filesystem::create_directories(silent);
  std::filesystem::create_directory_symlink(downloads, link);
  put_file(downloads / "beside/file", "");
  const int failed = apart([&] {
    if (mount_silent_computer(silent, "fuse.davfs") < 0) return 2;
    ::alarm(20);
    const auto is_left_out = [&] {
      const platform::MountPoints mounted = platform::mount_points();
      return mounted.elsewhere.contains(silent) && !mounted.here.contains(silent);
    };
    if (!is_left_out()) return 3;
    // A look that hangs at the silent mount would keep a thread, so the count has to come back to
    // this number after all the questions below.
    const std::ptrdiff_t before = threads();
    if (platform::drive_space(silent)) return 4;
    for (const auto& drive : platform::drives()) {
      if (drive.mounted_at == silent) return 5;
    }
    if (platform::may_be_another_accounts(link / "silent/test.com")) return 11;
    // Only beside/file may be counted, whether the walk starts at the folder or at a link to it.
    for (const auto& root : {downloads, link}) {
      engine::FoundFiles files;
      engine::walk(root, {.depth = 5}, files, [] { return std::stop_token(); });
      if (files.count() != 1) return 6;
    }
    if (!soon([&] { return threads() <= before; })) return 7;  // one that was answered may still be ending
    // Somebody mounts it anew, while the old one hangs.
    if (::umount2(silent.c_str(), MNT_DETACH) != 0) return 8;
    // The path is the same but now answers, so it has to be judged by what is mounted there now
    // and not by what was found before.
    if (::mount("none", silent.c_str(), "tmpfs", 0, nullptr) != 0) return 9;
    return is_left_out() ? 10 : 0;
  });
  if (failed == 2) GTEST_SKIP() << "no such mounts here";
  EXPECT_EQ(failed, 0);
}

}  // namespace
