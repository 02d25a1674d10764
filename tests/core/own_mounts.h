#pragma once

#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

#include "platform/program.h"

/// Whether tests can have mounts of their own on this computer.
inline bool can_mount() { return std::system("unshare -Urm true 2> /dev/null") == 0; }

/// Runs the test itself once more where its mounts touch nothing of this computer. False when this is there.
inline bool run_where_it_can_mount() {
  if (std::getenv("QUELVANE_OWN_MOUNTS") != nullptr) return false;
  const auto* test = testing::UnitTest::GetInstance()->current_test_info();
  const std::string command = "QUELVANE_OWN_MOUNTS=1 unshare -Urm '" + platform::program_file()->native() +
                              "' --gtest_filter=" + test->test_suite_name() + "." + test->name();
  EXPECT_EQ(std::system(command.c_str()), 0);
  return true;
}
