/*
 * Tests the parts of web protection that need no running filter. Typed names are normalised or
 * refused, browser settings are searched for lookups that go past the filter, and two lookups are
 * judged to tell whether the filter works. The report of a safe site runs against a small local
 * server, with the name normalised before it is sent.
 */
#include <gmock/gmock.h>

#include "private_folder.h"
#include "small_server.h"
#include "web_protection/browsers.h"
#include "web_protection/filter_check.h"
#include "web_protection/host_name.h"
#include "web_protection/safe_site.h"

namespace web_protection {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

TEST(HostName, IsAWebsitesOrNone) {
  // Exactly 253 characters, the most a name may have. The dot at the end is removed before
  // counting, so it does no harm, while one more letter at the front is too much.
  const std::string longest = std::string(250, 'a') + ".in";
  for (const auto& [typed, name] :
       std::vector<std::pair<std::string, std::string>>{{"  Bank.EXAMPLE.org.. ", "bank.example.org"},
                                                        {".local.a-b_c.in", ".local.a-b_c.in"},
                                                        {"1.2.3.4a", "1.2.3.4a"},
                                                        {longest + ".", longest}}) {
    EXPECT_EQ(normalize(typed), name) << typed;
  }
  for (const std::string none :
       {"", " . ", "bank", "bank.org:443", "::1", "1.2.3.4", "a..org", "b\xC3\xA4nk.org", "a b.org",
        "printer.local", "4.3.2.1.in-addr.ARPA", "bank.org/login"}) {
    EXPECT_EQ(normalize(none), std::nullopt) << none;
  }
  EXPECT_EQ(normalize("a" + longest), std::nullopt);
}

class BrowsersTest : public testing::Test {
 protected:
  void write(const std::string& file, const std::string& content) const {
    put_file(folder_.path() / file, content);
  }
  std::vector<std::string> found() const {
    std::vector<std::string> names;
    for (const auto& each : browsers::going_past(folder_.path() / "local", folder_.path() / "roaming"))
      names.push_back(each.browser);
    return names;
  }
  PrivateFolder folder_;
};

TEST_F(BrowsersTest, AreFoundByTheirOwnSettings) {
  EXPECT_THAT(found(), IsEmpty());
  const std::string secure = R"({"dns_over_https":{"mode":"secure"}})";
  // With "/" as the separator the backslashes belong to the name of one folder, so the files must
  // be written with the very same spelling.
  write(R"(roaming/Opera Software\Opera Stable/Local State)", secure);
  write(R"(local/Google\Chrome\User Data/Local State)", secure);
  write(R"(local/Microsoft\Edge\User Data/Local State)", R"({"dns_over_https":{"mode":"automatic"}})");
  // The JSON is never closed. A file that cannot be read counts as no finding and must not keep
  // the other browsers from being found.
  write(R"(local/BraveSoftware\Brave-Browser\User Data/Local State)", R"({"dns_over_https":["secure"])");
  const std::string profiles = R"(roaming/Mozilla\Firefox\Profiles/)";
  // A file among the profile folders has to be passed over.
  write(profiles + "a plain file", "");
  write(profiles + "one/prefs.js", "user_pref(\"network.trr.mode\", 5);\n");
  EXPECT_THAT(found(), ElementsAre("Google Chrome", "Opera"));
  // Two profiles match, yet the browser is listed once. The lines also show that a comment before,
  // blanks in front and Windows line ends do not matter.
  for (const char* more : {"two/prefs.js", "three/prefs.js"})
    write(profiles + more, "// mine\r\n \tuser_pref(\"network.trr.mode\", 3);\r\n");
  EXPECT_THAT(found(), ElementsAre("Google Chrome", "Opera", "Firefox"));
}

TEST_F(BrowsersTest, FirefoxHasTwoModesThatGoPast) {
  // Only the numbers 2 and 3 go past. 23 shows that the whole number is read and not its first
  // digit, and a quoted 2 is a text.
  for (const auto& [value, goes_past] :
       {std::pair{"2", true}, {"3", true}, {"0", false}, {"5", false}, {"23", false}, {"\"2\"", false}}) {
    const std::string line = std::string("user_pref(\"network.trr.mode\",") + value + ");";
    EXPECT_EQ(browsers::firefox_goes_past(line), goes_past) << line;
  }
  EXPECT_FALSE(browsers::firefox_goes_past("// user_pref(\"network.trr.mode\", 2);"));
}

TEST(FilterCheck, TheTestSiteLeadsNowhereWhereTheFilterIsAsked) {
  const LookUp nowhere = {{*IpAddress::parse("0.0.0.0"), *IpAddress::parse("::")}};
  const LookUp somewhere = {{*IpAddress::parse("203.0.113.10")}};
  // An answer without addresses, unlike nullopt, which is no answer in time. The second lookup
  // tells whether an empty answer means a site refused elsewhere or no connection at all.
  const LookUp missing = std::vector<IpAddress>();
  EXPECT_EQ(judge_lookups(nowhere, nowhere), "works");
  EXPECT_EQ(judge_lookups(somewhere, somewhere), "passed");
  EXPECT_EQ(judge_lookups(missing, somewhere), "passed") << "somebody else said that there is no such site";
  EXPECT_EQ(judge_lookups(missing, missing), "offline");
  EXPECT_EQ(judge_lookups(std::nullopt, somewhere), "offline") << "nobody told in time where it leads";
}

TEST(SafeSite, IsToldByWhoIsSignedIn) {
  std::string status = "204 No Content";
  // The server reads status anew for each request, so setting it changes the next answer.
  SmallServer server([&](const std::string&) { return SmallServer::ok("", status); });
  const auto client = api::ApiClient::make(server.url(), std::stop_token()).value();
  const auto told = [&](const char* host) {
    const Result<> result = report_safe_site(*client, host);
    return result.ok() ? "" : result.error().message;
  };
  const std::string sign_in = "Sign in to Quelvane, then tell us again.";
  EXPECT_EQ(told("bank.example.org"), sign_in);
  client->set_token("secret");
  EXPECT_EQ(told("localhost"), "That is not a website's name.");
  // Both refusals happen before anything is sent: first the missing sign-in, then the name.
  EXPECT_THAT(server.requests(), IsEmpty());

  EXPECT_EQ(told(" Bank.example.org"), "");
  EXPECT_THAT(server.requests().front(), HasSubstr("Authorization: Bearer secret"));
  EXPECT_THAT(server.requests().front(), HasSubstr(R"({"domain":"bank.example.org","verdict":"safe"})"));
  for (const auto& [answer, text] :
       {std::pair{"401 Unauthorized", sign_in.c_str()},
        {"429 Too Many", "You have told us of many sites in a short time. Try again in an hour."},
        {"500 Oh", "Our server could not take it now. Try again later."}}) {
    // A 401 leads to the same sentence as a missing token. The token stays all the same, or the
    // next round would not get as far as the 429.
    status = answer;
    EXPECT_EQ(told("bank.example.org"), text);
  }
}

}  // namespace

}  // namespace web_protection
