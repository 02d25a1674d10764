#pragma once

#include <algorithm>
#include <atomic>
#include <ctime>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>

#include "platform/linux/folder_trees.h"
#include "private_folder.h"

/// By how many seconds the program's clock is ahead of the disk's: everything is old once it is written.
extern std::atomic<time_t> clock_ahead;

/// Without a thread: what happens between two calls of news() is in the system's queue until the second.
class FolderTreesTest : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(top_ / "old");
    std::filesystem::create_directories(elsewhere_);
    write(top_ / "old/file");
    std::this_thread::sleep_for(
        std::chrono::milliseconds(150));  // older than the slack that clocks are given
    trees_.watch();
    EXPECT_TRUE(news().empty());
  }
  void TearDown() override { clock_ahead = 0; }

  /// Puts a folder with an old file, in "a/b", into the top.
  void move_old_tree_in() {
    std::filesystem::create_directories(elsewhere_ / "tree/a/b");
    write(elsewhere_ / "tree/a/b/file");
    clock_ahead = 3600;
    news();
    std::filesystem::rename(elsewhere_ / "tree", top_ / "tree");
    trees_.read_queue();
    trees_.look_on({});  // "tree" alone: the rest has to wait
  }

  static void write(const std::filesystem::path& path) { std::ofstream(path) << "content"; }

  void overflow() {
    std::ifstream limit("/proc/sys/fs/inotify/max_queued_events");
    std::size_t most_events = 0;
    limit >> most_events;
    for (std::size_t i = 0; i < most_events; i += 4) {
      std::filesystem::rename(top_ / "old/file", top_ / "file");
      std::filesystem::rename(top_ / "file", top_ / "old/file");
    }
  }

  std::vector<platform::FileEvent> news() {
    bool is_all = false;
    while (!is_all || trees_.is_looking()) {
      is_all = trees_.read_queue();
      trees_.look_on(std::chrono::seconds(1));
    }
    auto events = trees_.take_events();
    for (platform::FileEvent& event : events) event.move = 0;  // the system counts those of all
    return events;
  }

  /// Also what only the mounts tell.
  bool tells(const std::filesystem::path& file) {
    trees_.follow_mounts();
    const auto told = news();
    return std::ranges::find(told, file, &platform::FileEvent::path) != told.end();
  }

  PrivateFolder folder_;
  const std::filesystem::path top_ = folder_.path() / "top";
  const std::filesystem::path elsewhere_ = folder_.path() / "elsewhere";
  platform::FolderTrees trees_ = platform::FolderTrees::open(top_, {top_ / "own"}).value();
};
