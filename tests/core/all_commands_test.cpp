/*
 * Checks the command lists against each other: each known name has a command, and the built
 * commands with a known name are as many as all built ones, so none lies outside.
 */
#include "app/all_commands.h"

#include <gtest/gtest.h>
#include <iostream>

namespace {

TEST(AllCommands, EveryNameIsKnownAndNoBuiltOneIsMissingFromThem) {
  const shell::Commands all = app::all_commands();
  const shell::Commands built = app::built_commands();
  std::size_t count = 0;
  for (const std::string_view name : app::command_names()) {
    EXPECT_NE(all.find(std::string(name)), nullptr) << name;
    if (built.find(std::string(name)) != nullptr) ++count;
  }
  EXPECT_EQ(count, built.size()) << "a built command has a name that no page knows";
  std::cout << count << " of " << app::command_names().size() << " commands are built\n";
}

}  // namespace
