/*
 * Sends requests from the HTTP client to a small server in the same process. One test checks the
 * text that arrives and that repeated requests share a connection; the other checks how a request
 * without an answer ends.
 */
#include "api/http.h"

#include <gmock/gmock.h>

#include "small_server.h"

namespace api::http {

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

Failure::Kind failure_of(const Outcome& outcome) { return std::get<Failure>(outcome).kind; }

/// A client that the tests can stop.
struct Http : testing::Test {
  // Declared before the client, whose initialiser takes a token from it.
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
  EXPECT_EQ(server.connections(), 1);
  const std::string request = server.requests().front();
  EXPECT_TRUE(request.starts_with("POST /path?a=b HTTP/1.1\r\n"));
  EXPECT_TRUE(request.ends_with("\r\n\r\n{}"));
  EXPECT_THAT(request, HasSubstr("User-Agent: Test/1\r\n"));
  EXPECT_THAT(request, HasSubstr("Accept: */*\r\n"));
  EXPECT_THAT(request, HasSubstr("Authorization: Bearer secret\r\n"));
}

TEST_F(Http, ASilentServiceEndsWithTheTimeOrTheStop) {
  SmallServer server([](const std::string&) { return ""; });
  EXPECT_EQ(failure_of(client.send({.url = server.url(), .longest = 50ms})), Failure::Kind::TimedOut);

  std::stop_source mine;
  for (std::stop_source* source : {&mine, &stop}) {
    const auto start = std::chrono::steady_clock::now();
    // Stops once the request has arrived: the one that timed out was the first, so the round with
    // "mine" waits for two and the round with "stop" for three.
    const std::jthread stopper([&] {
      while (server.requests().size() < (source == &mine ? 2 : 3)) std::this_thread::yield();
      source->request_stop();
    });
    EXPECT_EQ(failure_of(client.send({.url = server.url(), .stop = mine.get_token()})),
              Failure::Kind::Stopped);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
    // A stop source cannot be reset. Without a new one the second round would end by the request's
    // token, not by the client's.
    mine = {};
  }
}

}  // namespace

}  // namespace api::http
