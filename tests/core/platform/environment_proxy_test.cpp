/*
 * Sets the proxy variables of the environment and checks which proxy platform::environment_proxy
 * names for a URL, or that it names none.
 */
#include <cstdlib>
#include <gtest/gtest.h>

#include "platform/desktop_proxy.h"

namespace {

TEST(EnvironmentProxy, LeadsEverywhereButToItsExceptions) {
  ::setenv("https_proxy", "proxy.example:3128", 1);
  for (const auto& [url, no_proxy, is_used] : {
           std::tuple("https://www.shop.example/", "", true),
           std::tuple("http://www.shop.example/", "", false),
           std::tuple("https://www.shop.example/", "*", false),
           std::tuple("https://www.shop.example/", "localhost,.shop.example", false),
           std::tuple("https://www.shop.example/", "localhost, 127.0.0.1, shop.example", false),
           std::tuple("https://www.shop.example/", "localhost, *", false),
           std::tuple("https://www.shop.example/", "hop.example, 192.168.0.0/16", true),
           std::tuple("https://192.168.7.1:8443/", "hop.example, 192.168.0.0/16", false),
       }) {
    ::setenv("no_proxy", no_proxy, 1);
    EXPECT_EQ(platform::environment_proxy(url), is_used ? "http://proxy.example:3128" : "")
        << url << " without " << no_proxy;
  }
  ::unsetenv("no_proxy");
  ::unsetenv("https_proxy");
}

}  // namespace
