/*
 * Plays the browser that comes back from a sign-in and checks what the waiting listener makes of
 * it. A listener opens a port on this computer, `wait` runs on a second thread with the expected
 * state "S", and `Browser` connects, sends raw HTTP and reads the page; the future then gives the
 * data or the error. Requests that don't belong to the sign-in must leave `wait` running, while a
 * wrong callback ends it. Tests with other accounts fork a child that changes its user, which
 * needs root, and are skipped otherwise.
 */
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include "sign_in/callback_listener.h"
#include "sign_in/callback_query.h"
#include "sign_in/result_pages.h"
#include "small_server.h"

namespace {

using namespace std::chrono_literals;
using namespace sign_in;
using testing::HasSubstr;
using testing::StartsWith;

TEST(CallbackQuery, IsDecoded) {
  using Values = std::map<std::string, std::string>;
  // Pairs split at their first "=", and those without one are dropped: "e=2=3" gives "2=3", "d"
  // gives nothing. Of two values with one name the last counts. A "%" without two hex digits stays
  // as it is, while what follows is still decoded: "%+1" becomes "% 1" and "%%41" becomes "%A".
  // Bytes that are no UTF-8 become the replacement character.
  const std::pair<std::string, Values> cases[] = {
      {"/callback", {}},
      {"/callback?", {}},
      {"/callback?a=1&b=&=c&d&&e=2=3", {{"a", "1"}, {"b", ""}, {"", "c"}, {"e", "2=3"}}},
      {"?a=1&a=2", {{"a", "2"}}},
      {"?st%61te=%41%c3%A9+%2B?", {{"state", "Aé +?"}}},
      {"?a=100%&b=%4&c=%zz&d=%+1&e=%%41",
       {{"a", "100%"}, {"b", "%4"}, {"c", "%zz"}, {"d", "% 1"}, {"e", "%A"}}},
      {"?a=%ff", {{"a", "\uFFFD"}}},
  };
  for (const auto& [address, values] : cases) EXPECT_EQ(parse_query_params(address), values) << address;
}

TEST(SignInPages, AreFilledAndNeedNothingFromElsewhere) {
  for (const std::string& page : {signed_in_page(), not_signed_in_page()}) {
    // A name left in braces would be a placeholder that nobody filled.
    EXPECT_THAT(page, Not(testing::ContainsRegex("\\{[a-z]+\\}")));
    EXPECT_THAT(page, Not(testing::ContainsRegex("(src|link[^>]*href)=\"http")));
    EXPECT_THAT(page, HasSubstr("© 20"));
  }
}

/// One connection of a browser.
class Browser {
 public:
  explicit Browser(uint16_t port) : socket_(::socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    // Bounds each read, so that a listener that never answers fails a test instead of hanging it.
    const timeval longest{.tv_sec = 10, .tv_usec = 0};
    ::setsockopt(socket_.number(), SOL_SOCKET, SO_RCVTIMEO, &longest, sizeof longest);
    // A refused connection is kept as a result, not thrown, since some tests expect exactly that.
    connected_ = ::connect(socket_.number(), reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
  }
  bool connected() const { return connected_; }

  Browser& send(std::string_view text) {
    while (!text.empty()) {
      // May take only part of the text, hence the loop. MSG_NOSIGNAL keeps a connection closed by
      // the listener from killing the test with SIGPIPE; the rest is then dropped quietly.
      const ssize_t sent = ::send(socket_.number(), text.data(), text.size(), MSG_NOSIGNAL);
      if (sent <= 0) break;
      text.remove_prefix(static_cast<std::size_t>(sent));
    }
    return *this;
  }
  // Ends only the sending half; an answer can still be read.
  void say_no_more() { ::shutdown(socket_.number(), SHUT_WR); }
  /// Everything until the connection ends.
  std::string answer() {
    std::string all;
    char piece[65536];
    for (ssize_t count; (count = ::recv(socket_.number(), piece, sizeof piece, 0)) > 0;) {
      all.append(piece, static_cast<std::size_t>(count));
    }
    return all;
  }

 private:
  OpenFile socket_;
  bool connected_ = false;
};

class SignInCallback : public testing::Test {
 protected:
  // The future of std::async waits for its thread when it is destroyed. Without this request, a
  // test that never completed its sign-in would sit out the 60 seconds.
  ~SignInCallback() override { stop_.request_stop(); }

  Browser browser() const { return Browser(listener_->port()); }
  std::string get(const std::string& target) const {
    return browser().send("GET " + target + " HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n").answer();
  }

  std::optional<CallbackListener> listener_ = CallbackListener::open().value();
  std::stop_source stop_;
  // Starts at once and uses the listener and the stop source, so it must be declared behind both;
  // it is then also destroyed before them.
  std::future<Result<OAuthCallbackData>> outcome_ =
      std::async(std::launch::async, [this] { return listener_->wait("S", stop_.get_token(), 60s); });
};

TEST_F(SignInCallback, GivesWhatTheBrowserBrings) {
  EXPECT_EQ(get("/favicon.ico"), "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\nConnection: close\r\n\r\n");
  // "/callbacks" merely begins like the real path. Even with the right state it is not found, and
  // the wait goes on.
  EXPECT_THAT(get("/callbacks?state=S&token=t"), StartsWith("HTTP/1.1 404 "));
  const std::string page =
      get("/callback?state=S&token=1%7Cx&name=Anna+E&email=a%40b&avatar=p&user_id=7&provider=g");
  EXPECT_THAT(page, StartsWith("HTTP/1.1 200 OK\r\n"));
  EXPECT_TRUE(page.ends_with(signed_in_page()));
  // Can be taken once only: `get` empties the future. The values arrive decoded, "1%7Cx" as "1|x"
  // and "Anna+E" as "Anna E".
  const OAuthCallbackData data = outcome_.get().value();
  EXPECT_EQ(std::tie(data.token, data.name, data.email, data.avatar, data.user_id, data.provider),
            std::make_tuple("1|x", "Anna E", "a@b", "p", "7", "g"));
}

TEST(SignInCallbackRefuses, WhateverIsNotItsOwn) {
  const std::string insecure = "Security validation failed. Please try again.";
  // The state must match to the letter, so "s" is refused, and the last one counts, so "other"
  // beats "S". A token with a line break in it is treated like none at all.
  const std::pair<const char*, std::string> cases[] = {
      {"/callback", insecure},
      {"/callback?state=s&token=t", insecure},
      {"/callback?state=S&token=t&state=other", insecure},
      {"/callback?state=S", "No authentication token received."},
      {"/callback?state=S&token=", "No authentication token received."},
      {"/callback?state=S&token=t%0D%0AX-More:+1", "No authentication token received."},
  };
  for (const auto& [target, message] : cases) {
    // A refused callback ends the wait, so each case needs a listener of its own.
    const CallbackListener listener = CallbackListener::open().value();
    auto outcome = std::async(std::launch::async, [&] { return listener.wait("S", {}, 60s); });
    const std::string request = "POST " + std::string(target) + " HTTP/1.1\r\n\r\n";
    const std::string page = Browser(listener.port()).send(request).answer();
    EXPECT_THAT(page, StartsWith("HTTP/1.1 400 Bad Request\r\n"));
    EXPECT_TRUE(page.ends_with(not_signed_in_page()));
    EXPECT_EQ(outcome.get().error().message, message) << target;
  }
}

TEST_F(SignInCallback, WaitsForTheWholeLine) {
  // This browser is gone at the end of the statement, its line unfinished. The token "cut" must
  // not count.
  browser().send("GET /callback?state=S&token=cut");
  Browser endless = browser();
  // A line that goes on for a megabyte is hung up on without an answer, and the sign-in survives
  // it.
  EXPECT_EQ(endless.send("GET /callback?state=S&token=" + std::string(1 << 20, 'x')).answer(), "");

  {
    Browser slow = browser();
    slow.send("GET /callback?state=S&token=wh");
    // Half a line has arrived by now; an outcome here would mean that "wh" was taken for the
    // token.
    EXPECT_EQ(outcome_.wait_for(50ms), std::future_status::timeout);
    slow.send("ole HTTP/1.1\r\n\r\n");
    EXPECT_THAT(slow.answer(), HasSubstr("Signed in"));
  }
  EXPECT_EQ(outcome_.get()->token, "whole");
}

TEST_F(SignInCallback, AMegabyteOfHeaderCostsNothing) {
  // Here the request line is complete and only a header is huge, so unlike an endless line it must
  // still lead to the page.
  const std::string header = "GET /callback?state=S&token=t HTTP/1.1\r\nX: " + std::string(1 << 20, 'x');
  EXPECT_TRUE(browser().send(header + "\r\n\r\n").answer().ends_with(signed_in_page()));
  EXPECT_EQ(outcome_.get()->token, "t");
}

TEST_F(SignInCallback, SilentConnectionsDelayNobody) {
  std::vector<Browser> silent;
  // All connect before the real browser and stay open, so a listener that served them one after
  // another would first wait for each.
  for (int i = 0; i < 200; ++i) silent.push_back(browser());
  const auto before = std::chrono::steady_clock::now();
  get("/callback?state=S&token=t");
  EXPECT_EQ(outcome_.get()->token, "t");
  EXPECT_LT(std::chrono::steady_clock::now() - before, 10s) << "a single silent one may take 10 s";
}

constexpr uid_t kOther = 4711;

/// Does something under another account; whether it was as it should be.
bool as_another_account(const std::function<bool()>& work) {
  // The child changes its user for good, which is why it is a process of its own. It shares no
  // memory with the test: only the returned bool comes back, as exit code 0 or 1, and a failed
  // expectation or a changed variable in `work` would be lost. `_exit` leaves without destructors,
  // which in the child would wait for threads that fork didn't copy.
  const pid_t child = ::fork();
  if (child == 0) ::_exit(::setuid(kOther) == 0 && work() ? 0 : 1);
  int status = -1;
  ::waitpid(child, &status, 0);
  return status == 0;
}

bool can_act_as_others() {
  // Simply tries it: setuid to a foreign account fails without the right to do so.
  return as_another_account([] { return true; });
}

TEST_F(SignInCallback, AnotherAccountFindsNothingThere) {
  if (!can_act_as_others()) GTEST_SKIP() << "only root can act as another account";
  const std::string theirs = "/callback?state=S&token=theirs";
  // The answer to an unknown path is the yardstick: the other account gets the very same bytes
  // although its state is right, so it can't tell that a sign-in is waiting.
  const std::string nothing = get("/nothing");
  EXPECT_TRUE(as_another_account([&] { return get(theirs) == nothing; }));
  get("/callback?state=S&token=own");
  EXPECT_EQ(outcome_.get()->token, "own");
}

TEST(SignInCallbackRefuses, AnotherAccountThatHasHungUp) {
  if (!can_act_as_others()) GTEST_SKIP() << "only root can act as another account";
  const CallbackListener listener = CallbackListener::open().value();
  // Nobody waits on the listener yet, so the connection is queued and already closed by its sender
  // when `wait` first sees it.
  EXPECT_TRUE(as_another_account([&] {
    Browser(listener.port()).send("GET /callback?state=S&token=theirs HTTP/1.1\r\n\r\n");
    return true;
  }));
  std::this_thread::sleep_for(200ms);  // then the system says that it was root's
  Browser own(listener.port());
  own.send("GET /callback?state=S&token=own HTTP/1.1\r\n\r\n").say_no_more();
  // Takes up both connections in turn; the first carries the right state too, so only its account
  // can tell them apart.
  EXPECT_EQ(listener.wait("S", {}, 60s)->token, "own");
}

/// As a printing service, which calls whatever address anybody gives it.
TEST(SignInCallbackRefuses, AProgramOfRoot) {
  if (!can_act_as_others()) GTEST_SKIP() << "only root can act as another account";
  const CallbackListener listener = CallbackListener::open().value();
  // Turns the roles round: the waiting thread acts as the other account, and root is the stranger.
  // The raw system call is needed because the library's setresuid changes all threads of the
  // process; -1 leaves the real and the saved user as they are.
  auto outcome = std::async(std::launch::async, [&] {
    ::syscall(SYS_setresuid, -1, kOther, -1);  // of this thread alone
    return listener.wait("S", {}, 60s);
  });
  const auto sign_in = [&](const std::string& whose) {
    Browser browser(listener.port());
    return browser.send("GET /callback?state=S&token=" + whose + " HTTP/1.1\r\n\r\n").answer();
  };
  EXPECT_THAT(sign_in("roots"), StartsWith("HTTP/1.1 404"));
  // Comes from the account that the waiting thread acts as, so it is served although root was just
  // turned away.
  EXPECT_TRUE(as_another_account([&] { return sign_in("own").starts_with("HTTP/1.1 200"); }));
  EXPECT_EQ(outcome.get()->token, "own");
}

TEST(SignInCallbackPort, IsNoOtherAccountsOnceTheSignInIsOver) {
  if (!can_act_as_others()) GTEST_SKIP() << "only root can act as another account";
  // The listener is a temporary and gone at the end of this line; only the number of its port
  // remains.
  const uint16_t port = CallbackListener::open()->port();
  EXPECT_FALSE(Browser(port).connected());
  EXPECT_TRUE(as_another_account([&] {
    const OpenFile socket(::socket(AF_INET, SOCK_STREAM, 0));
    const int yes = 1;
    // Both options make sharing a port as easy as the system allows, and still the bind has to
    // fail.
    for (const int option : {SO_REUSEADDR, SO_REUSEPORT})
      ::setsockopt(socket.number(), SOL_SOCKET, option, &yes, sizeof yes);
    const sockaddr_in anywhere{.sin_family = AF_INET, .sin_port = htons(port)};
    const int bound = ::bind(socket.number(), reinterpret_cast<const sockaddr*>(&anywhere), sizeof anywhere);
    // The error is compared as well, so that a bind refused for some other reason doesn't pass.
    return bound != 0 && errno == EADDRINUSE;
  }));
}

TEST_F(SignInCallback, AnotherAccountCannotCrowdTheBrowserOut) {
  if (!can_act_as_others()) GTEST_SKIP() << "only root can act as another account";
  Browser slow = browser();
  // Connected before the crowd and stopped in the middle of its line, so its connection has to
  // outlive all that follow.
  slow.send("GET /callback?state=S&tok");
  EXPECT_TRUE(as_another_account([&] {
    std::vector<Browser> crowd;
    for (int i = 0; i < 900; ++i) crowd.push_back(browser());
    // The 900 connections are still open here, and even so the listener has to answer one more.
    return get("/") != "";
  }));
  slow.send("en=own HTTP/1.1\r\n\r\n");
  EXPECT_THAT(slow.answer(), HasSubstr("Signed in"));
}

// An IPv6 socket reaches the IPv4 listener through the mapped address ::ffff:127.0.0.1. The system
// then lists the browser's end as an IPv6 connection, and its account has to be found there as
// well.
TEST_F(SignInCallback, KnowsABrowserThatSpeaksIPv6) {
  const OpenFile socket(::socket(AF_INET6, SOCK_STREAM, 0));
  sockaddr_in6 address{.sin6_family = AF_INET6, .sin6_port = htons(listener_->port())};
  ::inet_pton(AF_INET6, "::ffff:127.0.0.1", &address.sin6_addr);
  ASSERT_EQ(::connect(socket.number(), reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
  files::write_all(socket, "GET /callback?state=S&token=t HTTP/1.1\r\n\r\n").ignore();
  ::shutdown(socket.number(), SHUT_WR);
  EXPECT_EQ(outcome_.get()->token, "t");
}

TEST_F(SignInCallback, EndsAtOnceWhenItIsCancelled) {
  // Open and mute, so cancelling has to work while a connection is still being waited for.
  Browser silent = browser();
  stop_.request_stop();
  // Also makes sure that the thread has left the listener before `reset` destroys it below.
  EXPECT_EQ(outcome_.get().error().message, "Sign-in cancelled.");
  // Read before the reset, after which there is no listener to ask.
  const uint16_t port = listener_->port();
  listener_.reset();
  EXPECT_FALSE(Browser(port).connected());
}

TEST(SignInCallbackTime, RunsOut) {
  const CallbackListener listener = CallbackListener::open().value();
  // No time at all, so `wait` gives up without any browser; the text speaks of five minutes
  // whatever limit was passed.
  EXPECT_EQ(listener.wait("S", {}, 0s).error().message, "Sign-in timed out (5 min). Please try again.");
}

}  // namespace
