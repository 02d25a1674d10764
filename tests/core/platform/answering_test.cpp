/*
 * Mounts a silent computer's folder and checks that platform::answers gives up on paths there,
 * also through a link, while a local path answers even if its file is missing.
 */
#include "platform/answering.h"

#include <gtest/gtest.h>
#include <thread>

#include "apart.h"
#include "private_folder.h"
#include "silent_computer.h"

namespace {

TEST(Answering, NobodyWaitsForAnotherComputerThatAnswersNoMore) {
  const PrivateFolder folder;
  // The number tells the outcomes apart: 2 means no mount, 3 that a silent path answered, 4 that a
  // local one did not.
  const int failed = apart([&] {
    const auto remote = folder.path() / "remote", link = folder.path() / "link";
    std::filesystem::create_directory(remote);
    std::filesystem::create_directory_symlink("../" / folder.path().filename() / "remote", link);
    if (mount_silent_computer(remote) < 0) return 2;
    ::alarm(20);
    std::this_thread::sleep_for(std::chrono::seconds(2));  // an earlier test may have had the mounts listed
    for (const auto& silent : {remote, remote / "sub/file", link, link / "file"}) {
      if (platform::answers(silent, std::chrono::seconds(1))) return 3;
    }
    return platform::answers(folder.path()) && platform::answers(folder.path() / "missing") ? 0 : 4;
  });
  if (failed == 2) GTEST_SKIP() << "no such mounts here";
  EXPECT_EQ(failed, 0);
}

}  // namespace
