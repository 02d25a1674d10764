/*
 * Checks that one launch holds a folder and that later ones hand it their arguments. claim gives
 * an instance to the first and null to a later launch whose arguments have arrived. Arguments are
 * received only after listen, so a later claim has to wait until then.
 */
#include "platform/single_instance.h"

#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "private_folder.h"

namespace {

using platform::SingleInstance;

TEST(SingleInstance, HandsALaterLaunchToTheRunningOne) {
  const PrivateFolder parent;
  // Longer than a socket's address may be.
  const auto folder = parent.path() / std::string(120, 'd');
  auto first = SingleInstance::claim(folder, {}).value();
  ASSERT_NE(first, nullptr);

  // The last argument is not valid UTF-8 and arrives as the replacement character U+FFFD.
  const std::vector<std::string> arguments = {"quelvane", "quelvane.desktop:open/scan", "\xff"};
  auto later = std::async([&] { return SingleInstance::claim(folder, arguments).value(); });
  Tasks tasks;
  std::promise<std::vector<std::string>> received;
  first->listen(tasks, [&](const auto& taken) { received.set_value(taken); }).value();
  EXPECT_THAT(received.get_future().get(),
              testing::ElementsAre("quelvane", "quelvane.desktop:open/scan", "\uFFFD"));
  EXPECT_EQ(later.get(), nullptr);

  // The listening stops before the instance goes, and only then can the folder be claimed anew.
  tasks.stop();
  first.reset();
  EXPECT_NE(SingleInstance::claim(folder, arguments).value(), nullptr) << "the folder is free again";
}

TEST(SingleInstance, HoldsTheFolderBeforeASocketCanBeMade) {
  const PrivateFolder folder;
  const auto socket = folder.path() / "instance.socket";
  // A folder with something in it cannot be replaced by a socket, nor removed as a leftover file
  // would be. The claim has to succeed all the same.
  std::filesystem::create_directories(socket / "in the way");
  const auto first = SingleInstance::claim(folder.path(), {}).value();
  ASSERT_NE(first, nullptr);
  auto later = std::async([&] { return SingleInstance::claim(folder.path(), {"later"}).value(); });
  Tasks tasks;
  std::promise<std::vector<std::string>> received;
  first->listen(tasks, [&](const auto& taken) { received.set_value(taken); }).value();
  // The way is cleared only after listen has returned, so the running instance has to try again by
  // itself for "later" to arrive.
  std::filesystem::remove_all(socket);
  EXPECT_THAT(received.get_future().get(), testing::ElementsAre("later"));
  EXPECT_EQ(later.get(), nullptr);
}

TEST(SingleInstance, AFileInTheFoldersPlaceIsAnIoError) {
  const PrivateFolder parent;
  files::replace(parent.path() / "file", "x").value();
  const auto claimed = SingleInstance::claim(parent.path() / "file", {});
  ASSERT_FALSE(claimed.ok());
  EXPECT_EQ(claimed.error().kind, error::Kind::Io);
}

}  // namespace
