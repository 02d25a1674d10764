#include <chrono>
#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>

#include "base/unstoppable.h"

namespace {

using namespace std::chrono_literals;

/// No test goes through the proxy of whoever runs it.
class NoDesktopProxy : public testing::Environment {
  void SetUp() override { ::setenv("GIO_USE_PROXY_RESOLVER", "dummy", 1); }

  /// Who still looks for a proxy loads a library, and must not do so while this process ends.
  void TearDown() override {
    const auto end_of_patience = std::chrono::steady_clock::now() + 1s;
    while (unstoppable::any_left() && std::chrono::steady_clock::now() < end_of_patience)
      std::this_thread::sleep_for(1ms);
  }
};

[[maybe_unused]] const auto* const environment = testing::AddGlobalTestEnvironment(new NoDesktopProxy);

}  // namespace
