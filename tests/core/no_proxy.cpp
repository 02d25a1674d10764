#include <cstdlib>
#include <gtest/gtest.h>

namespace {

/// No test goes through the proxy of whoever runs it.
class NoDesktopProxy : public testing::Environment {
  void SetUp() override { ::setenv("GIO_USE_PROXY_RESOLVER", "dummy", 1); }
};

[[maybe_unused]] const auto* const environment = testing::AddGlobalTestEnvironment(new NoDesktopProxy);

}  // namespace
