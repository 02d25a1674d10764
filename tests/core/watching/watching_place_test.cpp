/*
 * Asks a table of places two questions: whether a place is a policy, and whether it belongs to the
 * user or the computer. Groups are judged by what they hold, at any depth.
 */
#include <gtest/gtest.h>

#include "watching/place.h"

namespace {

using namespace watching;

TEST(WatchingPlace, TellsPoliciesAndWhoseSettingItIs) {
  // An unrelated key comes first, so a policy has to be found among all the values.
  const auto registry = [](const char* key, bool machine_wide = false) {
    return Place{RegistryValues{{{"Other\\Key", "a"}, {key, "b"}}, machine_wide}};
  };
  const Place service{SystemService{"s"}}, shortcut{StartupShortcut{"p"}}, policy{Policy{}};
  const struct {
    Place place;
    bool is_policy;
    Scope scope;
  } cases[] = {
      {registry("SOFTWARE\\Policies\\Maker"), true, Scope::User},
      {registry("software\\policies", true), false, Scope::Computer},
      {{RegistryKey{"Software\\Policies\\Maker"}}, false, Scope::User},
      {{ScheduledTask{"t"}}, false, Scope::Computer},
      {{UserProxy{}}, false, Scope::User},
      {{Certificate{true}}, false, Scope::Computer},
      {{Several{}}, false, Scope::User},
      {{Several{{shortcut, service}}}, false, Scope::Computer},
      {{Several{{shortcut, {Several{{policy}}}}}}, true, Scope::User},
  };
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    EXPECT_EQ(cases[i].place.is_policy(), cases[i].is_policy) << i;
    EXPECT_EQ(scope_of(cases[i].place), cases[i].scope) << i;
  }
}

}  // namespace
