#include "platform/mounts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "private_folder.h"

namespace {

TEST(Drives, AreWhatHoldsFilesOfThisComputer) {
  const PrivateFolder folder;
  const auto mount = [&](const std::string& device, const std::string& name, const std::string& source) {
    const auto point = folder.path() / name;
    std::filesystem::create_directories(point);
    return "1 1 " + device + " / " + point.string() + " rw - " + source + " rw\n";
  };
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

}  // namespace
