#include <chrono>
#include <cstdlib>
#include <gtest/gtest.h>

#include "base/unstoppable.h"

namespace {

using namespace std::chrono_literals;

/// No test goes through the proxy of whoever runs it.
class NoDesktopProxy : public testing::Environment {
  void SetUp() override { ::setenv("GIO_USE_PROXY_RESOLVER", "dummy", 1); }

  /// Who still looks for a proxy loads a library, and must not do so while this process ends.
  void TearDown() override { unstoppable::all_ended(std::chrono::steady_clock::now() + 1s); }
};

[[maybe_unused]] const auto* const environment = testing::AddGlobalTestEnvironment(new NoDesktopProxy);

}  // namespace
