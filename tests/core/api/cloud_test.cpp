/*
 * Tests what the program asks of its services and makes of their answers: hash look-ups, the
 * threat database, the sign-out and the account's picture. A small server answers through a
 * function that each test supplies and keeps the requests, so a test can judge both sides. Log
 * gathers what is written meanwhile, to show that failures are logged and tokens aren't.
 */
#include <gmock/gmock.h>

#include "api/plain.h"
#include "base/logging.h"
#include "engine/cloud_lookup.h"
#include "sign_in/avatar.h"
#include "sign_in/end_session.h"
#include "small_server.h"

namespace {

using api::ApiClient;
using testing::Contains;
using testing::ContainsRegex;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
using namespace std::string_literals;

std::shared_ptr<ApiClient> client_of(const SmallServer& server) {
  return ApiClient::make(server.url(), std::stop_token()).value();
}

// Skips the blank line that ends the headers, which has to be there.
std::string body_of(const std::string& request) { return request.substr(request.find("\r\n\r\n") + 4); }

/// Everything that is logged while it lives, at every level.
class Log {
 public:
  // configure() hands back the settings it replaces, and the destructor puts them back. The output
  // holds `this`, so it must be gone before the lines are.
  Log()
      : before_(logging::configure({.most_verbose = logging::Level::Trace,
                                    .outputs = {[this](const auto& record) {
                                      lines_.lock_anyway()->push_back(std::string(name(record.level)) + " " +
                                                                      record.message);
                                    }}})) {}
  ~Log() { logging::configure(std::move(before_)); }
  std::vector<std::string> lines() { return *lines_.lock_anyway(); }

 private:
  // Has to stand before before_: members are made in this order, and making before_ already starts
  // the logging into these lines.
  Locked<std::vector<std::string>> lines_;
  logging::Settings before_;
};

// The body of a look-up as the server reads it: an object with the list "hashes".
struct Hashes {
  std::vector<std::string> hashes;
  static constexpr auto fields = record::fields(record::field("hashes", &Hashes::hashes));
};

TEST(CloudLookup, AsksFor500DigestsAtATimeAndFindsThreatsInEitherCase) {
  SmallServer server([](const std::string& request) {
    const auto asked = record::read<Hashes>(body_of(request))->hashes;
    std::vector<engine::ThreatLookupResult> results;
    for (const std::string& hash : asked) {
      // Answers "a0" as "A0", and knows "A1000" as it was asked. The test then looks both up in
      // small letters.
      results.push_back({.hash = hash == "a0" ? "A0" : hash, .known = hash == "a0" || hash == "A1000"});
    }
    return SmallServer::ok(record::write(results));
  });
  std::vector<std::string> hashes;
  // 1001 digests are one more than two full requests hold, so the third carries a single one.
  for (int i = 0; i < 1001; ++i) hashes.push_back((i == 1000 ? "A" : "a") + std::to_string(i));
  const auto found = engine::lookup_blocking(*client_of(server), hashes).detections;

  std::vector<std::string> asked;
  std::vector<std::size_t> sizes;
  for (const std::string& request : server.requests()) {
    const auto batch = record::read<Hashes>(body_of(request))->hashes;
    asked.insert(asked.end(), batch.begin(), batch.end());
    sizes.push_back(batch.size());
  }
  EXPECT_THAT(sizes, ElementsAre(500, 500, 1));
  // No digest is lost, doubled or moved where one request ends and the next begins.
  EXPECT_EQ(asked, hashes);
  EXPECT_NE(found->get("a0"), nullptr);
  EXPECT_NE(found->get("a1000"), nullptr);
  EXPECT_EQ(found->get("a1"), nullptr);
}

TEST(CloudLookup, TheFirstFailureEndsItAndItsTokenStaysOutOfTheLog) {
  // As error pages of some services do, it repeats the request.
  SmallServer server([&, count = 0](const std::string& request) mutable {
    // The second answer is a 503 whose body is the request itself, token included. "Any Words"
    // shows that the message takes its words from the number and not from the server.
    return ++count == 1 ? SmallServer::ok("[]") : SmallServer::ok(request, "503 Any Words\r\nRetry-After: 7");
  });
  const auto client = client_of(server);
  client->set_token("tok3n");
  Log log;
  const auto failed = engine::lookup_blocking(*client, std::vector<std::string>(1500, "a"));
  // A server that refuses has still answered, so this isn't silence.
  EXPECT_FALSE(failed.is_silence);
  EXPECT_EQ(failed.pause, std::chrono::seconds(7));
  EXPECT_THAT(failed.detections.error().message,
              StartsWith("Hash lookup failed (503 Service Unavailable): POST /api/v1/"));
  // 1500 digests would take three requests; the third isn't made after the failure.
  EXPECT_EQ(server.requests().size(), 2u);
  EXPECT_THAT(server.requests(), Each(HasSubstr("Authorization: Bearer tok3n\r\n")));
  // This too is answered with 503 and the request, so the token could reach the log by a second
  // way.
  sign_in::end_session_quietly(*client, "tok3n");
  EXPECT_THAT(log.lines(),
              Contains("WARN Could not end the sign-in on the server: Sign-out refused (503 Service "
                       "Unavailable)"));
  EXPECT_THAT(log.lines(), Each(Not(HasSubstr("tok3n"))));
}

TEST(CloudFailures, AreToldInOnePlainSentence) {
  struct Case {
    std::string answer;
    std::string told;
    std::string logged;
  };
  // A pattern, not plain text: the reference is "QV-" and six hexadecimal digits, different each
  // time.
  const std::string kReferenced = std::string(api::plain::kNotAsExpected) + " Reference (QV-[0-9A-F]{6})\\.";
  // The 502 is told without a reference and logged as INFO. The other three, a missing page and
  // two answers that can't be read, get a reference and a WARN.
  for (const Case& each : std::vector<Case>{
           {SmallServer::ok("", "502 Any"), std::string(api::plain::kNotAsExpected),
            "INFO threat database answered 502 Bad Gateway"},
           {SmallServer::ok("", "404 Any"), kReferenced,
            "WARN QV-[0-9A-F]{6} threat database: 404 Not Found"},
           {SmallServer::ok("<html>"), kReferenced, "WARN QV-[0-9A-F]{6} threat database: .*"},
           {SmallServer::ok(R"({"signatures":{}})"), kReferenced, ".*missing field `signatures`"},
       }) {
    SmallServer server([&](const std::string&) { return each.answer; });
    Log log;
    const std::string told = engine::threat_database(*client_of(server)).error().message;
    EXPECT_THAT(told, ContainsRegex("^" + each.told + "$"));
    EXPECT_THAT(log.lines(), ElementsAre(ContainsRegex("^" + each.logged + "$")));
    // The code that a person reads leads to the line in the log.
    if (each.told != kReferenced) continue;
    // The message ends in a full stop after nine characters of reference, so starting ten from the
    // end and taking nine gives, for example, "QV-12AB34".
    EXPECT_THAT(log.lines()[0], HasSubstr(told.substr(told.size() - 10, 9)));
  }
}

TEST(Avatar, IsAPictureThatThePagesShow) {
  const auto data_url = [](int status, std::string type, Result<std::string> body) {
    return sign_in::as_data_url({status, {{"content-type", std::move(type)}}, std::move(body)});
  };
  // Capitals, spaces and what follows the semicolon don't count. The cases after it each spoil one
  // thing: the type, the body or the status.
  EXPECT_EQ(data_url(200, " Image/PNG ; charset=x", "abc"s), "data:image/png;base64,YWJj");
  EXPECT_EQ(data_url(200, "image/svg+xml", "abc"s), std::nullopt);
  EXPECT_EQ(data_url(200, "", "abc"s), std::nullopt);
  EXPECT_EQ(data_url(200, "image/png", ""s), std::nullopt);
  EXPECT_EQ(data_url(200, "image/png", error::io(EFBIG)), std::nullopt);
  EXPECT_EQ(data_url(404, "image/png", "abc"s), std::nullopt);

  // The server would answer with 200, so the result alone doesn't tell why there is no picture.
  // That it got no request shows that the address was turned down first.
  SmallServer server([](const std::string&) { return SmallServer::ok("abc"); });
  EXPECT_EQ(sign_in::avatar_data_url(client_of(server)->http(), server.url()), std::nullopt);
  EXPECT_TRUE(server.requests().empty()) << "a picture comes through https alone";
}

}  // namespace
