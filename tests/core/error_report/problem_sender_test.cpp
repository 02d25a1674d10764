/*
 * Runs send_waiting() against a small local server and a clock that the test controls, to see when
 * waiting problems are sent and what becomes of them. The problems go through the one queue of the
 * process, so both tests empty it before they start and look at what is left in it at the end.
 */
#include <gmock/gmock.h>

#include "base/version.h"
#include "error_report/error_report.h"
#include "error_report/sender.h"
#include "small_server.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using api::ApiClient;
using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

void report(std::string_view message) {
  error_report::record_problem(error_report::Problem::make(error_report::Level::Error, "log", message));
}

/// What waits in the queue of this process, taken out.
std::vector<std::string> waiting_problems() {
  std::vector<std::string> messages;
  while (const auto batch = error_report::take()) {
    for (const auto& problem : batch->problems) messages.push_back(problem.message);
  }
  return messages;
}

TEST(ProblemSender, TriesAgainLaterUnlessTheServiceRefuses) {
  waiting_problems();
  TestClock clock;
  const times::Time start = clock.now();
  std::vector<std::chrono::nanoseconds> asked;
  SmallServer server([&](const std::string&) {
    constexpr std::array kStatuses = {"503 Busy", "204 Fine", "422 Never"};
    asked.push_back(clock.now() - start);
    // at() throws if a fourth request comes, instead of reading past the three answers.
    return SmallServer::ok("", kStatuses.at(asked.size() - 1));
  });
  report("first");
  std::stop_source ending;
  clock.in(331s, [] { report("second"); });
  clock.in(1h, [&] { ending.request_stop(); });
  // A default stop_token never asks to stop, so only the token given to send_waiting() ends this
  // run.
  const auto client = ApiClient::make(server.url(), std::stop_token()).value();
  error_report::send_waiting(*client, clock, ending.get_token());
  // The first send comes at 30 s and gets a 503, so the batch waits 300 s more. It is taken at 330
  // s. "second" arrives at 331 s, goes out at 390 s and is refused with 422, after which it isn't
  // tried again.
  EXPECT_THAT(asked, ElementsAre(30s, 330s, 390s));
  EXPECT_THAT(server.requests(), Each(StartsWith("POST /api/v1/desktop/errors HTTP/1.1\r\n")));
  EXPECT_THAT(server.requests()[1],
              AllOf(HasSubstr("\r\n\r\n{\"source\":\"desktop_app\",\"app_version\":\"" +
                              std::string(kVersion) + "\","),
                    HasSubstr(R"("errors":[{"level":"error","kind":"log","message":"first",)"),
                    EndsWith(R"(}],"suppressed":0})")));
  EXPECT_THAT(waiting_problems(), IsEmpty());
}

TEST(ProblemSender, ABatchReturnsWhenTheProgramEndsDuringASend) {
  waiting_problems();
  std::stop_source ending;
  SmallServer silent([&](const std::string&) {
    // The stop comes while the server holds the request, and the empty answer confirms nothing.
    // The batch must therefore be back in the queue.
    ending.request_stop();
    return "";
  });
  report("kept");
  const auto client = ApiClient::make(silent.url(), ending.get_token()).value();
  TestClock clock;
  clock.in(1h, [] {});
  error_report::send_waiting(*client, clock, ending.get_token());
  EXPECT_THAT(waiting_problems(), ElementsAre("kept"));
}

}  // namespace
