#include <condition_variable>
#include <cstdlib>
#include <fmt/format.h>
#include <gtest/gtest.h>
#include <random>
#include <set>

#include "console/carrying_out.h"
#include "console/report_loop.h"
#include "fleet/joining.h"
#include "fleet/leaving.h"
#include "fleet/membership.h"
#include "fleet/settings.h"
#include "private_keychain.h"
#include "private_store.h"
#include "small_server.h"
#include "test_clock.h"

namespace {

using namespace fleet;
using namespace std::chrono_literals;

std::string between(const std::string& text, const std::string& before, char end) {
  const std::size_t at = text.find(before);
  if (at == std::string::npos) return "";
  const std::size_t from = at + before.size();
  return text.substr(from, text.find(end, from) - from);
}

/// A console for many companies. It decides on a request when it comes, but holds every answer back until the
/// test lets it go. All that it says names the membership by its token, also its one order.
class SlowConsole {
 public:
  std::string answer(const std::string& request) {
    std::unique_lock lock(mutex_);
    const std::string given = decide(request);
    const int number = ++last_;
    held_.insert(number);
    changed_.notify_all();
    changed_.wait(lock, [&] { return !held_.contains(number); });
    return given;
  }

  /// Waits until each of the running tasks stands before a held answer.
  void wait_until_held(const std::function<std::size_t()>& running) {
    std::unique_lock lock(mutex_);
    while (
        !changed_.wait_for(lock, std::chrono::microseconds(200), [&] { return held_.size() == running(); })) {
    }
  }
  std::size_t held() {
    const std::lock_guard lock(mutex_);
    return held_.size();
  }
  void let_go(std::size_t which) {
    const std::lock_guard lock(mutex_);
    held_.erase(std::next(held_.begin(), static_cast<std::ptrdiff_t>(which)));
    changed_.notify_all();
  }
  /// A company removes this computer by itself.
  void forget_members() {
    const std::lock_guard lock(mutex_);
    members_.clear();
  }
  std::set<std::string> members() {
    const std::lock_guard lock(mutex_);
    return members_;
  }
  bool mixed_up() {
    const std::lock_guard lock(mutex_);
    return mixed_up_;
  }

 private:
  std::string decide(const std::string& request) {
    if (request.starts_with("POST /api/v1/desktop/fleet/enroll ")) {
      const std::string token = "qvdt_" + std::to_string(++last_token_);
      members_.insert(token);
      return SmallServer::ok(
          fmt::format(R"({{"data":{{"device_id":"{0}","device_token":"{0}","organization":)"
                      R"({{"name":"{0}"}},"report_interval_seconds":60}}}})",
                      token));
    }
    const std::string token = between(request, "Bearer ", '\r');
    const bool known = members_.contains(token);
    if (request.starts_with("POST /api/v1/desktop/fleet/leave ")) members_.erase(token);
    const std::string result_of = between(request, R"("action_results":[{"id":")", '"');
    if (!result_of.empty() && result_of != token) mixed_up_ = true;
    if (!known) return SmallServer::ok("", "401 Unauthorized");
    return SmallServer::ok(fmt::format(R"({{"data":{{"organization":{{"name":"{0}"}},"member_since":"{0}",)"
                                       R"("report_interval_seconds":60,"alerts_waiting":{{"refs":["{0}"]}},)"
                                       R"("actions":[{{"id":"{0}","kind":"checks"}}]}}}})",
                                       token));
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::set<int> held_;
  int last_ = 0;
  int last_token_ = 0;
  std::set<std::string> members_;
  bool mixed_up_ = false;
};

/// Computers whose person joins, leaves and joins again while the answers to all of it are still on their
/// way.
class LateAnswers : public PrivateStore {
 protected:
  /// One turn of the report loop, and what it is ordered.
  void report() {
    TestClock clock;
    console::Effort effort(clock);
    std::stop_source stop;
    clock.in(30s, [&] { stop.request_stop(); });
    const console::Hands hands = {.state = state_,
                                  .store = *store_,
                                  .vault = vault_,
                                  .launch_scan = {},
                                  .forget_checks = [] {},
                                  .clock = clock,
                                  .effort = effort};
    const auto carry_out = [&](const auto& orders, const Membership& membership) {
      console::carry_out(orders, membership, hands, stop.get_token());
    };
    const auto build = [&] {
      return console::FleetReport{.action_results = console::action_results(*store_).value()};
    };
    console::keep_reporting({.store = *store_,
                             .link = link_,
                             .client = *client_,
                             .signal = signal_,
                             .build_report = build,
                             .carry_out = carry_out,
                             .clock = clock,
                             .effort = effort},
                            stop.get_token());
  }

  void begin(int what) {
    ++running_;
    tasks_.emplace_back([this, what] {
      // The pages offer to join only while this computer is in no company.
      if (what == 0 && !find_membership(*store_)->token) enroll(*store_, *client_, "key").ignore();
      if (what == 1) leave(*store_, *client_).value();
      if (what == 2) report();
      --running_;
    });
  }
  void settle() {
    console_.wait_until_held([this] { return running_.load(); });
  }

  /// All that stands in the store tells of the membership whose token is there.
  void expect_one_company() {
    const std::string token = find_membership(*store_)->token.value_or("");
    for (const char* key : {settings::kOrganization, settings::kDeviceId})
      EXPECT_EQ(store_->setting_or(key, ""), token) << key;
    std::set<std::string> named = {store_->setting_or(settings::kMemberSince, "")};
    for (const char* key : {settings::kConsoleWaiting, settings::kActionsAwaited})
      for (const auto& id : store_->get_list<std::string>(key).value()) named.insert(id);
    for (const auto& result : console::action_results(*store_).value()) named.insert(result.id);
    named.erase("");
    named.erase(token);
    EXPECT_TRUE(named.empty()) << *named.begin() << " in the membership of " << token;
  }

  SlowConsole console_;
  SmallServer server_{[this](const std::string& request) { return console_.answer(request); }};
  UsePrivateKeychain keychain_;
  std::shared_ptr<db::Database> store_ = open();
  std::shared_ptr<api::ApiClient> client_ = api::ApiClient::make(server_.url(), {}).value();
  protection_service::ServiceLink link_{std::make_shared<protection_service::NoService>(), false};
  ReportSignal signal_;
  state::AppState state_;
  quarantine::QuarantineVault vault_{folder_.path()};
  std::atomic<std::size_t> running_ = 0;
  std::list<std::jthread> tasks_;
};

TEST_F(LateAnswers, NothingOfOneCompanyReachesTheNext) {
  const char* wanted = std::getenv("SEED");
  const unsigned seed =
      wanted != nullptr ? static_cast<unsigned>(std::stoul(wanted)) : std::random_device()();
  std::cout << "SEED=" << seed << "\n";
  std::mt19937 random(seed);
  const auto below = [&](std::size_t end) {
    return std::uniform_int_distribution<std::size_t>(0, end - 1)(random);
  };

  for (int sequence = 0; sequence < 300 && !HasFailure(); ++sequence) {
    for (std::size_t left = 4 + below(8); left > 0 || console_.held() > 0;) {
      if (left > 0 && (console_.held() == 0 || below(3) > 0)) {
        --left;
        if (below(12) == 0) console_.forget_members();
        begin(static_cast<int>(below(3)));
      } else {
        console_.let_go(below(console_.held()));
      }
      settle();
      expect_one_company();
    }
    tasks_.clear();
    const std::string token = find_membership(*store_)->token.value_or("");
    for (const std::string& member : console_.members())
      EXPECT_EQ(member, token) << "the console still counts on a computer that is not there";
    EXPECT_FALSE(console_.mixed_up());
  }
}

}  // namespace
