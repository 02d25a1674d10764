/*
 * Runs the loop that sends problems against a small server, with a clock that only writes down how
 * long the loop wants to wait. Problems go into a queue that the whole process shares, so each
 * test empties it first, or leftovers would end up in its batch. The loop takes a batch out of the
 * queue and posts it; the tests then look at the waits, the requests and what is left in the
 * queue.
 */
#include <gmock/gmock.h>

#include "base/version.h"
#include "error_report/error_report.h"
#include "error_report/sender.h"
#include "small_server.h"

namespace {

using api::ApiClient;
using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

/// Lets no time pass; the loop that waits ends after the last of its waits.
class HandClock : public Clock {
 public:
  explicit HandClock(std::size_t waits) : allowed_(waits) {}
  times::Time now() const override { return times::now(); }
  bool wait(std::stop_token stop, std::chrono::nanoseconds duration) const override {
    waits.push_back(static_cast<int>(std::chrono::duration_cast<std::chrono::seconds>(duration).count()));
    // The wait is noted before it is counted, so the refused one is in the list too: HandClock(4)
    // lists five waits and returns false at the fifth.
    return waits.size() <= allowed_ && !stop.stop_requested();
  }
  mutable std::vector<int> waits;

 private:
  std::size_t allowed_;
};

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
  SmallServer server([count = 0](const std::string&) mutable {
    // Each request gets the next status; a fourth request would throw in at().
    constexpr std::array kStatuses = {"503 Busy", "204 Fine", "422 Never"};
    return SmallServer::ok("", kStatuses.at(count++));
  });
  report("first");
  const HandClock clock(4);
  const auto client = ApiClient::make(server.url(), std::stop_token()).value();
  error_report::send_waiting(*client, clock, std::stop_token());
  // 30 before the first send, 300 after the 503, 60 after the 204, and twice more with nothing to
  // send.
  EXPECT_THAT(clock.waits, ElementsAre(30, 300, 60, 60, 60));
  ASSERT_EQ(server.requests().size(), 2u);
  EXPECT_THAT(server.requests(), Each(StartsWith("POST /api/v1/desktop/errors HTTP/1.1\r\n")));
  EXPECT_THAT(server.requests()[1],
              AllOf(HasSubstr("\r\n\r\n{\"source\":\"desktop_app\",\"app_version\":\"" +
                              std::string(kVersion) + "\","),
                    HasSubstr(R"("errors":[{"level":"error","kind":"log","message":"first",)"),
                    EndsWith(R"(}],"suppressed":0})")));

  report("second");
  // The one wait that is granted leads to the 422, after which the batch is given up: the queue is
  // empty though nothing was accepted.
  error_report::send_waiting(*client, HandClock(1), std::stop_token());
  EXPECT_EQ(server.requests().size(), 3u);
  EXPECT_THAT(waiting_problems(), IsEmpty());
}

TEST(ProblemSender, ABatchReturnsWhenTheProgramEndsDuringASend) {
  waiting_problems();
  std::stop_source ending;
  SmallServer silent([&](const std::string&) {
    // The end comes while the request is under way and gets no proper answer, so the batch has to
    // go back into the queue.
    ending.request_stop();
    return "";
  });
  report("kept");
  const auto client = ApiClient::make(silent.url(), ending.get_token()).value();
  error_report::send_waiting(*client, HandClock(9), ending.get_token());
  EXPECT_THAT(waiting_problems(), ElementsAre("kept"));
}

}  // namespace
