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

  const std::vector<std::string> arguments = {"quelvane", "quelvane.desktop:open/scan", "\xff"};
  auto later = std::async([&] { return SingleInstance::claim(folder, arguments).value(); });
  Tasks tasks;
  std::promise<std::vector<std::string>> received;
  first->listen(tasks, [&](const auto& taken) { received.set_value(taken); }).value();
  EXPECT_THAT(received.get_future().get(),
              testing::ElementsAre("quelvane", "quelvane.desktop:open/scan", "\uFFFD"));
  EXPECT_EQ(later.get(), nullptr);

  tasks.stop();
  first.reset();
  EXPECT_NE(SingleInstance::claim(folder, arguments).value(), nullptr) << "the folder is free again";
}

TEST(SingleInstance, AFileInTheFoldersPlaceIsAnIoError) {
  const PrivateFolder parent;
  files::replace(parent.path() / "file", "x").value();
  const auto claimed = SingleInstance::claim(parent.path() / "file", {});
  ASSERT_FALSE(claimed.ok());
  EXPECT_EQ(claimed.error().kind, error::Kind::Io);
}

}  // namespace
