#include "protection/monitors/changed_files.h"

#include <functional>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

#include "apart.h"
#include "platform/mounts.h"
#include "private_folder.h"
#include "protection/monitors/archive_scans.h"
#include "silent_computer.h"
#include "soon.h"

namespace {

using platform::FileEventKind;

/// Expects 0 of `check`, which gets a file on a mount that never answers.
void expect_beside_silence(const std::function<int(const std::filesystem::path& file)>& check) {
  const PrivateFolder folder;
  const auto silent = folder.path() / "silent";
  std::filesystem::create_directory(silent);
  const int failed = apart([&] {
    if (mount_silent_computer(silent, "fuse.davfs") < 0) return 2;
    ::alarm(20);
    return soon([&] { return platform::is_distant(silent / "file"); }) ? check(silent / "file") : 3;
  });
  if (failed == 2) GTEST_SKIP() << "no such mounts here";
  EXPECT_EQ(failed, 0);
}

TEST(ChangedFiles, AnotherAccountsWaitBehindThePersons) {
  const PrivateFolder folder;
  const auto theirs = put_file(folder.path() / "program.sh", "echo"),
             own = put_file(folder.path() / "text", "");
  if (::chown(theirs.c_str(), 4711, 4711) != 0) GTEST_SKIP() << "only root can make another account's file";
  monitors::ChangedFiles changed;
  changed.hear({{FileEventKind::Created, theirs}, {FileEventKind::Created, own}});
  EXPECT_EQ(changed.files().next({}, std::nullopt), own);
  EXPECT_EQ(changed.files().next({}, std::nullopt), theirs);
}

TEST(ChangedFiles, NobodyWaitsForWhatLiesOnASilentMount) {
  const PrivateFolder folder;
  const auto own = put_file(folder.path() / "program.sh", "echo");
  expect_beside_silence([&](const std::filesystem::path& silent) {
    monitors::ChangedFiles changed;
    changed.hear({{FileEventKind::Created, silent}, {FileEventKind::Created, own}});
    if (changed.files().next({}, std::nullopt) != own) return 4;
    return changed.distant().next({}, std::nullopt) == silent ? 0 : 5;
  });
}

TEST(ArchiveScans, ASilentMountKeepsNoOtherDistantFileWaiting) {
  expect_beside_silence([](const std::filesystem::path& silent) {
    monitors::ChangedFiles changed;
    monitors::ArchiveScans scans;
    changed.hear({{FileEventKind::Created, silent}});
    const std::jthread scanning(
        [&](const std::stop_token& stop) { scans.run({}, changed, changed.distant(), stop); });
    if (!soon([&] { return scans.any(); })) return 4;
    return scans.take().at(0).result->kept_closed ? 0 : 5;
  });
}

}  // namespace
