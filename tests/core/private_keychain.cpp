#include "private_keychain.h"

#include <gtest/gtest.h>

namespace {

/// No test reaches the keychain of whoever runs it.
class NoRealKeychain : public testing::Environment {
  void SetUp() override { local_secret::keychain::replace(std::make_shared<PrivateKeychain>()); }
};

[[maybe_unused]] const auto* const environment = testing::AddGlobalTestEnvironment(new NoRealKeychain);

}  // namespace
