/*
 * Sends requests through an HTTP client to small servers on this computer and checks what went
 * out, what came back and who was called. A test gives SmallServer a function from the request's
 * text to the raw answer, then looks at the Outcome, which holds an Answer or a Failure, and at
 * the requests and connections that the server recorded. An Answer can carry a body that failed,
 * so a status may arrive together with an error. The later tests cover pins, proxies and the rules
 * for plain http. Pins and the proxy variable outlive a client, so the tests that set them take
 * them back.
 */
#include "api/http.h"

#include <gmock/gmock.h>

#include "api/pins.h"
#include "small_server.h"

namespace api::http {

namespace {

using namespace std::chrono_literals;
using testing::Each;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// Throws std::bad_variant_access if an Answer came instead, so a request that unexpectedly
// succeeds fails the test here.
Failure::Kind failure_of(const Outcome& outcome) { return std::get<Failure>(outcome).kind; }

/// A client that the tests can stop.
struct Http : testing::Test {
  // Must stand before the client: members are initialised in the order of their declaration, and
  // the client takes its token from this one.
  std::stop_source stop;
  Client client{"Test/1", stop.get_token()};
};

TEST_F(Http, SendsWhatIsAskedAndKeepsTheConnection) {
  SmallServer server([](const std::string&) { return SmallServer::ok("[1]", "201 Created"); });
  for (int i = 0; i < 3; ++i) {
    const Outcome outcome = client.send(
        Request{.method = "POST", .url = server.url("/path?a=b"), .body = "{}"}.with_bearer("secret"));
    const Answer& answer = std::get<Answer>(outcome);
    EXPECT_EQ(answer.status, 201);
    EXPECT_EQ(*answer.read<std::vector<int>>(), std::vector{1});
    EXPECT_EQ(answer.header("content-length"), "3");
  }
  // Three requests went over one connection, so the client has to use it again after an answer was
  // read.
  EXPECT_EQ(server.connections(), 1);
  const std::string request = server.requests().front();
  EXPECT_TRUE(request.starts_with("POST /path?a=b HTTP/1.1\r\n"));
  // The body follows directly on the empty line that ends the headers, with nothing after it.
  EXPECT_TRUE(request.ends_with("\r\n\r\n{}"));
  EXPECT_THAT(request, HasSubstr("User-Agent: Test/1\r\n"));
  EXPECT_THAT(request, HasSubstr("Accept: */*\r\n"));
  EXPECT_THAT(request, HasSubstr("Authorization: Bearer secret\r\n"));
}

TEST_F(Http, APostWithoutABodySaysSo) {
  SmallServer server([](const std::string&) { return SmallServer::ok("1"); });
  for (const char* method : {"POST", "GET", "DELETE"})
    EXPECT_EQ(std::get<Answer>(client.send({.method = method, .url = server.url()})).status, 200);
  const auto says = HasSubstr("Content-Length");
  // ElementsAre goes by order, so the matchers belong to POST, GET and DELETE as the loop sent
  // them. Without a body, a POST has to announce a length of 0, and the other two announce none.
  EXPECT_THAT(server.requests(),
              testing::ElementsAre(HasSubstr("Content-Length: 0\r\n"), Not(says), Not(says)));
}

TEST_F(Http, ASilentServiceEndsWithTheTimeOrTheStop) {
  SmallServer server([](const std::string&) { return ""; });
  EXPECT_EQ(failure_of(client.send({.url = server.url(), .longest = 50ms})), Failure::Kind::TimedOut);

  std::stop_source mine;
  // There are two ways to stop: the request's own token in the first round, the token that the
  // client was made with in the second.
  for (std::stop_source* source : {&mine, &stop}) {
    const auto start = std::chrono::steady_clock::now();
    // The request that ran out of time may never have reached the server, or reach it only now.
    const std::string path = source == &mine ? "/mine" : "/all";
    // Stops once the server has seen this round's path, so that the stop hits a request that is
    // under way. The thread is joined at the end of the round, before the path that it refers to
    // is gone.
    const std::jthread stopper([&] {
      const auto is_asked = [&] {
        return std::ranges::any_of(server.requests(), [&](const std::string& request) {
          return request.starts_with("GET " + path);
        });
      };
      while (!is_asked()) std::this_thread::sleep_for(1ms);
      source->request_stop();
    });
    EXPECT_EQ(failure_of(client.send({.url = server.url(path), .stop = mine.get_token()})),
              Failure::Kind::Stopped);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
    // The request carries this token in the second round too. Were it still the stopped one, that
    // round would end by it and tell nothing about the client's own token.
    mine = {};
  }
}

TEST_F(Http, AnEndlessAnswerEndsAtItsLimit) {
  // No length, and the connection stays open: it would never end by itself.
  const std::string body(1'000'000, 'x');
  SmallServer server([&](const std::string&) { return "HTTP/1.1 200 OK\r\n\r\n" + body; });
  const Outcome outcome = client.send({.url = server.url(), .largest_answer = 1000});
  // The status had arrived, so the outcome is an Answer, and the limit shows as the error of its
  // body.
  EXPECT_EQ(std::get<Answer>(outcome).body.error().system_error, EFBIG);

  SmallServer announcing([&](const std::string&) { return SmallServer::ok(body); });
  // The limit itself is still allowed: of a body of 1,000,000 bytes, 999,999 refuses it and
  // 1,000,000 lets it through.
  for (const uint64_t limit : {body.size() - 1, body.size()}) {
    const Outcome announced = client.send({.url = announcing.url(), .largest_answer = limit});
    EXPECT_EQ(std::get<Answer>(announced).body.ok(), limit == body.size());
  }

  SmallServer chatty([&](const std::string&) { return "HTTP/1.1 200 OK\r\nA: " + body; });
  // The header line has a million bytes and no end. The headers are never complete, so there is no
  // Answer that could carry the error.
  EXPECT_EQ(failure_of(client.send({.url = chatty.url()})), Failure::Kind::Unreached);
}

TEST_F(Http, AnAnswerThatIsCutKeepsItsStatus) {
  SmallServer server([](const std::string&) { return "HTTP/1.1 500 Oh\r\nContent-Length: 9\r\n\r\nhal"; });
  const Outcome outcome = client.send({.url = server.url(), .longest = 3s});
  // Nine bytes are announced and three come. The body fails, yet the status was read before and
  // stays available.
  EXPECT_EQ(std::get<Answer>(outcome).status, 500);
  EXPECT_EQ(std::get<Answer>(outcome).body.error().system_error, EIO);
}

TEST_F(Http, TellsWhatArrivesAndEndsInALongSilence) {
  SmallServer server([](const std::string&) { return "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhal"; });
  std::vector<uint64_t> arrived;
  const Outcome outcome = client.send({.url = server.url(),
                                       .longest_silence = 3s,
                                       .arrived = [&](uint64_t so_far, std::optional<uint64_t> of) {
                                         // Each call overwrites the one before, so the check below
                                         // sees the last: 3 bytes so far of the 9 announced. A 0
                                         // would mean that no length was known.
                                         arrived = {so_far, of.value_or(0)};
                                       }});
  EXPECT_EQ(std::get<Answer>(outcome).body.error().system_error, EIO);
  EXPECT_THAT(arrived, testing::ElementsAre(3, 9));
}

TEST_F(Http, FollowsNoRedirectUnlessAskedAndThenOnlyToHttps) {
  SmallServer server([](const std::string&) {
    return "HTTP/1.1 302 Found\r\nLocation: /again\r\nContent-Length: 0\r\n\r\n";
  });
  EXPECT_EQ(std::get<Answer>(client.send({.url = server.url()})).status, 302);
  // "/again" leads back to the same plain http server. The first request may go there because it
  // is on this computer, but a redirect may not.
  EXPECT_EQ(failure_of(client.send({.url = server.url(), .follow_redirects = true})),
            Failure::Kind::Unreached);
  EXPECT_THAT(server.requests(), Each(Not(HasSubstr("/again"))));
}

TEST_F(Http, ATokenCannotAddHeaders) {
  SmallServer server([](const std::string&) { return SmallServer::ok(""); });
  // The line break in the token would begin a header of its own. The whole request fails before
  // the server hears of it.
  EXPECT_EQ(failure_of(client.send(Request{.url = server.url()}.with_bearer("a\r\nX: y"))),
            Failure::Kind::Unreached);
  EXPECT_THAT(server.requests(), IsEmpty());
}

TEST_F(Http, AProxysPasswordIsNeverTold) {
  // The first proxy has a name that can't be resolved, the second an unknown scheme. An unescaped
  // slash ends the host part of a URL, so ordinary parsing wouldn't find these passwords to cut
  // them out; the fixed sentence below repeats nothing of the setting.
  for (const auto* proxy : {"http://anna:hun/ter2@proxy.invalid:1", "foo://anna:hun/ter2@127.0.0.1:1"}) {
    ::setenv("https_proxy", proxy, 1);
    const Outcome outcome = client.send({.url = "https://service.invalid"});
    ::unsetenv("https_proxy");
    EXPECT_EQ(std::get<Failure>(outcome).reason, "the proxy that is set on this computer can't be used");
  }
}

/// Nobody there speaks TLS: what counts is who was called.
void try_in_vain(const Client& client, const std::string& url, std::chrono::milliseconds longest = 300ms) {
  EXPECT_TRUE(std::holds_alternative<Failure>(client.send({.url = url, .longest = longest})));
}
/// Ends once the server has refused.
void try_to_reach(const Client& client, const std::string& url) { try_in_vain(client, url, 30s); }

// An answer in plain text breaks off a TLS handshake, and a 403 refuses a CONNECT, so an attempt
// ends early instead of using up its 30 seconds.
std::string refuse(const std::string&) {
  return "HTTP/1.1 403 No\r\nConnection: close\r\nContent-Length: 0\r\n\r\n";
}

TEST(HttpRoute, PinsTellWhereAHostIs) {
  SmallServer server(refuse);
  const std::string port = server.url().substr(server.url().rfind(':'));
  // Names under .invalid don't resolve, so a connection proves that the pin was used. The pin
  // below is written "PINNED.invalid", which shows that case doesn't matter.
  const std::string url = "https://Pinned.invalid" + port;
  const Client follows("Test/1", {}, {.pinned = true});
  const Client ignores("Test/1", {});
  try_in_vain(follows, url);
  EXPECT_EQ(server.connections(), 0);
  set_pins(Pins{{"PINNED.invalid", {IpAddress::parse("127.0.0.1").value()}}});
  // Pins are there now, but this client wasn't told to follow them.
  try_in_vain(ignores, url);
  EXPECT_EQ(server.connections(), 0);
  try_to_reach(follows, url);
  EXPECT_EQ(server.connections(), 1);

  // Also where the proxy is, which then looks the name up itself.
  const Client through_proxy("Test/1", {}, {.proxy = MachineProxy{"pinned.invalid" + port}, .pinned = true});
  try_to_reach(through_proxy, "https://service.example");
  EXPECT_THAT(server.requests(), testing::Contains(HasSubstr("CONNECT service.example:443")));
  // Pins are kept outside the clients and would otherwise reach into later tests.
  set_pins(std::nullopt);
}

TEST(HttpRoute, TheProxyIsPassedByWhereItsSettingSaysSo) {
  // "<local>" is dropped in either case, "*." becomes ".", spaces and empty parts go, and commas
  // join the rest. A part of stars alone becomes one star.
  for (const auto& [bypass, expected] :
       {std::pair{"<LOCAL>;*.example.com;; 10.0.0.0/8", ".example.com,10.0.0.0/8"},
        std::pair{" ;<local>", ""}, std::pair{"**", "*"}}) {
    EXPECT_EQ((MachineProxy{"proxy", bypass}.no_proxy()), expected);
  }
  SmallServer server(refuse);
  const Client client("Test/1", {}, {.proxy = MachineProxy{server.url(), "*.invalid"}});
  // The setting names this host through "*.invalid". The address on the next line isn't in the
  // setting, and still the proxy isn't asked for it.
  try_in_vain(client, "https://service.invalid");
  try_in_vain(client, "https://127.0.0.1:1");
  EXPECT_EQ(server.connections(), 0);
  try_to_reach(client, "https://service.example");
  EXPECT_EQ(server.connections(), 1);
}

TEST_F(Http, PlainHttpElsewhereIsForHarmlessQuestionsAlone) {
  const Request harmless{.url = "http://192.0.2.1/", .longest = 1ms, .may_be_plain = true};
  Request with_token = harmless, with_body = harmless, unasked = harmless;
  with_token.with_bearer("secret");
  with_body.body = "text";
  unasked.may_be_plain = false;
  const auto reason = [&](const Request& request) { return std::get<Failure>(client.send(request)).reason; };
  for (const Request& refused : {with_token, with_body, unasked})
    EXPECT_EQ(reason(refused), "the address is not https");
  // This request fails as well; the reason alone tells that it wasn't refused for its address.
  EXPECT_NE(reason(harmless), "the address is not https");
}

TEST(HttpAddress, PlainHttpStaysOnThisComputer) {
  for (const auto* safe :
       {"https://service.example", "http://127.0.0.1:80/a", "http://[::1]:80", "http://LOCALHOST"}) {
    EXPECT_TRUE(is_safe_address(safe)) << safe;
  }
  // The lure is this computer's name or address in a place that doesn't decide the host: before an
  // "@", at the start of a longer name, or after a "#".
  for (const auto* unsafe :
       {"http://service.example", "http://127.0.0.1@service.example", "http://localhost.example",
        "http://127.0.0.1.example", "http://service.example#@127.0.0.1", "service.example",
        "file:///etc/passwd", "ftp://127.0.0.1", ""}) {
    EXPECT_FALSE(is_safe_address(unsafe)) << unsafe;
  }
}

TEST(HttpAddress, ComesFromTheEnvironmentWithoutSlashesAtItsEnd) {
  // Blanks go first, then the slashes at the end. " // " becomes "//" and then nothing, and where
  // nothing is left the program's own address counts.
  for (const auto& [set, expected] : {std::pair{"  https://a.example/b/c// ", "https://a.example/b/c"},
                                      std::pair{"", "https://own"}, std::pair{" // ", "https://own"}}) {
    ::setenv("QUELVANE_TEST_URL", set, 1);
    EXPECT_EQ(configured_address("QUELVANE_TEST_URL", "https://own"), expected);
  }
}

}  // namespace

}  // namespace api::http
