#include "updates/update_state.h"

#include <condition_variable>
#include <gmock/gmock.h>
#include <list>
#include <random>
#include <thread>

#include "number_from.h"
#include "private_store.h"
#include "test_clock.h"
#include "updates/check_loop.h"
#include "updates/ready_update.h"
#include "updates/remembered.h"

namespace {

using namespace std::chrono_literals;
using namespace testing;
using namespace updates;

Release release(const std::string& version) {
  return {.version = version, .notes = "# " + version, .pub_date = "2026-12-01", .url = version};
}
Program program_of(const std::string& version) {
  return std::make_shared<std::string>("the program " + version);
}

/// Answers as a test tells it: at once, or when the test says so.
class FakeUpdater : public Updater {
 public:
  using Offer = Result<std::optional<Release>>;

  Offer ask(const std::optional<std::string>& id, std::chrono::seconds) const override {
    install_id = id.value_or("none");
    ++asked;
    return on_ask();
  }
  Result<> can_install() const override { return on_can_install(); }
  Result<Program> download(const Release& release, const Percent& percent) const override {
    percent(50);
    return on_download(release);
  }
  Result<> install(const Release& release, const std::string& program) const override {
    return on_install(release, program);
  }

  std::function<Offer()> on_ask = [] { return std::optional<Release>(); };
  std::function<Result<>()> on_can_install = [] { return Result<>(); };
  std::function<Result<Program>(const Release&)> on_download = [](const Release& release) {
    return program_of(release.version);
  };
  std::function<Result<>(const Release&, const std::string&)> on_install = [](auto&, auto&) {
    return Result<>();
  };
  mutable std::string install_id;
  mutable std::atomic<int> asked = 0;
};

class UpdateStateTest : public PrivateStore {
 protected:
  /// As the program starts.
  void start(const std::string& version) {
    state_.emplace(UpdateState::Services{
        .store = store_,
        .updater = updater_,
        .running_version = version,
        .tell_pages = [this](const UpdateStatus& status) { told_.lock_anyway()->push_back(status); },
        .notify =
            [this](const auto&, const auto& body) {
              notices_.push_back({clock_.now(), body});
            },
        .restart = [this] { ++restarts_; },
        .clock = clock_});
  }
  void offer(const std::string& version) {
    updater_->on_ask = [=] { return std::optional(release(version)); };
  }
  void set(std::string_view key, std::string_view value) { store_->set_setting(key, value).value(); }
  std::string setting(std::string_view key) { return store_->setting_or(key, "missing"); }

  const std::shared_ptr<db::Database> store_ = open();
  const std::shared_ptr<FakeUpdater> updater_ = std::make_shared<FakeUpdater>();
  TestClock clock_;
  Locked<std::vector<UpdateStatus>> told_;
  struct Notice {
    times::Time at;
    std::string body;
  };
  std::vector<Notice> notices_;
  std::atomic<int> restarts_ = 0;
  std::optional<UpdateState> state_;
};

TEST_F(UpdateStateTest, WhatThisAccountCantInstallIsNotFetched) {
  start("1.4.0");
  offer("1.5.0");
  updater_->on_download = [](const Release&) -> Result<Program> {
    ADD_FAILURE() << "fetched";
    return program_of("1.5.0");
  };
  updater_->on_can_install = [] { return Result<>(error::config("Anna can update it.")); };
  EXPECT_EQ(state_->check().blocked, "Anna can update it.");
  EXPECT_EQ(state_->download()->phase, Phase::Available);
  EXPECT_EQ(state_->snapshot().blocked, "Anna can update it.");

  updater_->on_can_install = [] { return Result<>(); };
  updater_->on_download = [](const Release&) { return program_of("1.5.0"); };
  EXPECT_EQ(state_->download()->phase, Phase::Ready) << "she allowed it meanwhile";
  EXPECT_FALSE(state_->snapshot().blocked);
}

TEST_F(UpdateStateTest, FromTheQuestionToTheRestart) {
  start("1.4.0");
  EXPECT_THAT(
      record::write(state_->snapshot()),
      R"({"phase":"idle","current_version":"1.4.0","available":null,"progress":null,"error":null,"blocked":null,)"
      R"("not_installed":null,"last_checked_at":null,"auto_check":true,"service_updates":false,)"
      R"("whats_new_from":null,"whats_new_notes":null})");
  EXPECT_EQ(state_->download().error().message, "There is no update to download. Check for updates first.");
  EXPECT_EQ(state_->install().error().message, "There is no update to install.");
  EXPECT_EQ(state_->check().phase, Phase::UpToDate);

  offer("1.5.0");
  EXPECT_EQ(state_->check().available->date, "2026-12-01");
  EXPECT_EQ(setting("updates_install_id"), updater_->install_id);
  EXPECT_EQ(state_->install().error().message, "Download the update first.");
  EXPECT_EQ(state_->download()->phase, Phase::Ready);
  EXPECT_EQ(state_->check().phase, Phase::Ready) << "nothing is asked any more";
  EXPECT_EQ(state_->download()->phase, Phase::Ready) << "nor fetched again";

  updater_->on_install = [](auto&, auto&) { return Result<>(error::io(EACCES)); };
  EXPECT_EQ(state_->install().error().for_person(), "Permission denied (os error 13)");
  updater_->on_install = [&](const Release& what, const std::string& program) {
    EXPECT_EQ(program, *program_of(what.version));
    EXPECT_TRUE(state_->install().ok()) << "a second one does nothing";
    return Result<>();
  };
  updater_->on_ask = []() -> FakeUpdater::Offer { return error::io(EIO); };
  EXPECT_TRUE(state_->install().ok()) << "a feed that is silent is no reason to wait";
  EXPECT_EQ(restarts_, 1);

  std::vector<std::string> phases;
  for (const UpdateStatus& each : *told_.lock_anyway()) phases.push_back(record::write(each.phase));
  EXPECT_THAT(phases, ElementsAre("\"checking\"", "\"up_to_date\"", "\"checking\"", "\"available\"",
                                  "\"downloading\"", "\"downloading\"", "\"ready\""));

  start("1.5.0");
  EXPECT_EQ(state_->snapshot().whats_new_from, "1.4.0");
  EXPECT_EQ(state_->snapshot().whats_new_notes, "# 1.5.0");
  start("1.5.0");
  EXPECT_EQ(state_->snapshot().whats_new_from, "1.4.0") << "until the person has closed it";
  state_->dismiss_whats_new();
  start("1.5.0");
  EXPECT_EQ(state_->snapshot().whats_new_from, std::nullopt);
  start("1.4.0");
  EXPECT_EQ(state_->snapshot().whats_new_from, std::nullopt) << "nothing is new in an older version";
}

TEST_F(UpdateStateTest, TellsThatAnInstallDidNotTakeUntilItNoLongerMatters) {
  start("1.4.0");
  remember_install(*store_, "1.5.0", "notes");
  start("1.4.0");
  const auto told = state_->snapshot().not_installed;
  EXPECT_THAT(told.value(),
              MatchesRegex("Version 1\\.5\\.0 did not install the last time it was tried\\. Try again "
                           "from here\\. If it still does not install, write to .*\\. Reference "
                           "QV-[0-9A-F]{6}\\."));
  start("1.4.0");
  EXPECT_EQ(state_->snapshot().not_installed, told) << "with the same reference";
  offer("1.5.0");
  EXPECT_EQ(state_->check().not_installed, told);
  offer("1.5.1");
  EXPECT_EQ(state_->check().not_installed, std::nullopt);
  EXPECT_EQ(setting("updates_not_installed"), "");
  start("1.4.0");
  EXPECT_EQ(state_->snapshot().not_installed, std::nullopt) << "nor is it told anew";

  remember_install(*store_, "1.5.1", "notes");
  for (const char* version : {"1.5.1", "1.4.0", "1.4.0"}) {
    start(version);
    EXPECT_EQ(state_->snapshot().not_installed, std::nullopt) << "it did install, and somebody went back";
  }
}

TEST_F(UpdateStateTest, AFailureIsToldAndNothingIsAnnounced) {
  start("1.4.0");
  offer("1.5.0");
  state_->check();
  updater_->on_ask = []() -> FakeUpdater::Offer { return error::io(EIO); };
  const std::string sentence = "Could not check for updates. Check your internet connection and try again.";
  EXPECT_EQ(state_->check().error, sentence);
  EXPECT_EQ(state_->snapshot().phase, Phase::Error);
  EXPECT_EQ(state_->snapshot().available->version, "1.5.0") << "what was offered before stays named";
  updater_->on_ask = []() -> FakeUpdater::Offer { return error::config("no certificate"); };
  EXPECT_THAT(state_->check().error.value(), StartsWith(sentence + " Reference QV-"));

  updater_->on_download = [](auto&) -> Result<Program> { return error::config("not signed"); };
  const UpdateStatus failed = state_->download().value();
  EXPECT_EQ(failed.phase, Phase::Available);
  EXPECT_THAT(failed.error.value(),
              StartsWith("The update did not download or did not verify, so nothing was "
                         "installed. Try again in a few minutes. Reference QV-"));
  EXPECT_THAT(notices_, IsEmpty()) << "\"ready to install\" would not be true";
}

TEST_F(UpdateStateTest, TheLastLookKeepsOutWhatIsNoLongerOffered) {
  start("1.4.0");
  offer("1.5.0");
  state_->check();
  state_->download().value();
  offer("1.6.0");
  EXPECT_EQ(
      state_->install().error().message,
      "Version 1.5.0 is no longer offered, so it was not installed. Version 1.6.0 is: choose Update now.");
  EXPECT_EQ(state_->snapshot().phase, Phase::Available);
  state_->download().value();
  updater_->on_ask = [] { return std::optional<Release>(); };
  EXPECT_EQ(state_->install().error().message,
            "Version 1.6.0 is no longer offered, so it was not installed. You have the version that is.");
  EXPECT_EQ(state_->snapshot().phase, Phase::UpToDate);
  EXPECT_EQ(restarts_, 0);
}

TEST_F(UpdateStateTest, IsAnnouncedAtItsMinuteAndOnce) {
  const auto minutes_until_notice = [&](shell::WindowView window, std::function<bool()> is_busy) {
    start("1.4.0");
    set("updates_auto_tries", "");
    offer("1.5.0");
    state_->check();
    state_->download().value();
    notices_.clear();
    WakeUp feed_changed;
    std::stop_source stop;
    const times::Time begun = clock_.now();
    clock_.in(30h, [&] { stop.request_stop(); });
    announce_when_nobody_minds({.state = *state_,
                                .store = *store_,
                                .window = [=] { return window; },
                                .is_busy = std::move(is_busy),
                                .feed_changed = feed_changed,
                                .clock = clock_},
                               stop.get_token());
    EXPECT_LE(notices_.size(), 1u);
    return notices_.empty() ? -1 : (notices_.front().at - begun) / 1min;
  };
  const auto never = [] { return false; };
  EXPECT_EQ(minutes_until_notice(shell::WindowView::Hidden, never), 2);
  EXPECT_EQ(notices_.front().body, "Version 1.5.0 is ready to install. Open Quelvane to update.");
  EXPECT_EQ(minutes_until_notice(shell::WindowView::Behind, never), 120);
  EXPECT_EQ(minutes_until_notice(shell::WindowView::InFront, never), -1);
  const times::Time until = clock_.now() + 10min;
  EXPECT_EQ(minutes_until_notice(shell::WindowView::Hidden, [&] { return clock_.now() <= until; }), 12);
  set("notify_updates", "false");
  EXPECT_EQ(minutes_until_notice(shell::WindowView::Hidden, never), -1);
}

TEST(AutoTries, ThreeForEachVersionSixHoursApart) {
  const times::Time now = times::now();
  std::string stored;
  for (int tries = 0; tries < 3; ++tries) {
    const times::Time at = now + tries * 6h;
    EXPECT_EQ(next_try(stored, "1.5.0", at), NextTry::Now);
    stored = one_more_try(stored, "1.5.0", at);
    EXPECT_EQ(next_try(stored, "1.5.0", at + 6h - 1s), tries < 2 ? NextTry::TriedLately : NextTry::GiveUp);
  }
  EXPECT_EQ(next_try(stored, "1.6.0", now), NextTry::Now);
  EXPECT_THAT(one_more_try(stored, "1.6.0", now), StartsWith(R"({"version":"1.6.0","tries":1,"at":")"));
}

TEST_F(UpdateStateTest, TheLoopAsksSoonerWhileSomethingIsUnsettled) {
  start("1.4.0");
  std::vector<int64_t> asked_at;  // in minutes
  const times::Time begun = clock_.now();
  const auto asks_until = [&](std::chrono::hours end) {
    asked_at.clear();
    std::stop_source stop;
    WakeUp feed_changed;
    const times::Time begun = clock_.now();
    const auto answer = updater_->on_ask;
    updater_->on_ask = [&, answer] {
      asked_at.push_back((clock_.now() - begun) / 1min);
      return answer();
    };
    clock_.in(end, [&] { stop.request_stop(); });
    follow_feed(*state_, feed_changed, 5min, stop.get_token(), clock_);
    updater_->on_ask = answer;
  };
  asks_until(13h);
  EXPECT_THAT(asked_at, ElementsAre(5, 365, 725));
  offer("1.5.0");
  updater_->on_download = [](auto&) -> Result<Program> { return error::config("not signed"); };
  asks_until(8h);
  EXPECT_THAT(asked_at, ElementsAre(5, 35, 65, 425)) << "three failures, then there is no hurry";
  state_->set_auto_check(false).value();
  asks_until(13h);
  EXPECT_THAT(asked_at, IsEmpty());
  EXPECT_EQ(setting("updates_auto_check"), "false");
  EXPECT_GT(clock_.now(), begun);
}

TEST_F(UpdateStateTest, TheSwitchStaysWhereTheStoreCantKeepIt) {
  start("1.4.0");
  file()
      .run("CREATE TRIGGER full BEFORE INSERT ON settings BEGIN SELECT RAISE(ABORT, 'no room'); END")
      .value();
  EXPECT_EQ(state_->set_auto_check(false).error().message, "This choice could not be saved: no room");
  EXPECT_TRUE(state_->snapshot().auto_check);
  EXPECT_THAT(*told_.lock_anyway(), IsEmpty());
}

/// Everything that can overlap, in an order that the seed decides: each question waits until it is answered.
class OverlappingUpdates : public UpdateStateTest {
 protected:
  /// On the thread that asks: waits for the answer that the test picks.
  template <class Answer>
  Answer wait_for(std::function<Answer()> pick) const {
    std::unique_lock lock(mutex_);
    std::optional<Answer> answer;
    waiting_.push_back([&, pick] { answer.emplace(pick()); });
    changed_.notify_all();
    changed_.wait(lock, [&] { return answer.has_value(); });
    return std::move(*answer);
  }

  void begin(std::function<void()> work) {
    {
      const std::lock_guard lock(mutex_);
      ++running_;
    }
    threads_.emplace_back([this, work = std::move(work)] {
      work();
      const std::lock_guard lock(mutex_);
      --running_;
      changed_.notify_all();
    });
    settle();
  }

  /// Until everybody has ended or waits for an answer.
  void settle() {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return static_cast<int>(waiting_.size()) == running_; });
  }

  void answer_one() {
    {
      const std::lock_guard lock(mutex_);
      if (waiting_.empty()) return;
      const auto which = std::next(waiting_.begin(), random(static_cast<int>(waiting_.size())));
      (*which)();
      waiting_.erase(which);
      changed_.notify_all();
    }
    settle();
  }

  int random(int below) const { return std::uniform_int_distribution(0, below - 1)(random_); }

  mutable std::mutex mutex_;
  mutable std::condition_variable changed_;
  mutable std::list<std::function<void()>> waiting_;
  int running_ = 0;
  mutable std::mt19937 random_;
  std::list<std::jthread> threads_;
};

/// By hand it plays more: ROUNDS=5000
TEST_F(OverlappingUpdates, ReadyAlwaysHoldsTheVersionThatItNames) {
  const int rounds = number_from("ROUNDS", 300);
  const auto some_version = [this] { return "1." + std::to_string(5 + random(3)) + ".0"; };
  updater_->on_ask = [&] {
    return wait_for<FakeUpdater::Offer>([&]() -> FakeUpdater::Offer {
      if (random(5) == 0) return error::io(EIO);
      if (random(5) == 0) return std::optional<Release>();
      return std::optional(release(some_version()));
    });
  };
  updater_->on_download = [&](const Release& what) {
    return wait_for<Result<Program>>([&, what]() -> Result<Program> {
      if (random(4) == 0) return error::config("cut");
      return program_of(what.version);
    });
  };
  int installs = 0;
  updater_->on_install = [&](const Release& what, const std::string& program) {
    EXPECT_EQ(program, *program_of(what.version));
    ++installs;
    return wait_for<Result<>>([]() -> Result<> { return error::io(EACCES); });
  };

  for (int round = 0; round < rounds; ++round) {
    random_.seed(static_cast<unsigned>(round));
    start("1.4.0");
    for (int step = 0; step < 30; ++step) {
      switch (random(8)) {
        case 0: begin([&] { state_->check(); }); break;
        case 1: begin([&] { state_->still_offered(90s); }); break;
        case 2: begin([&] { state_->download().ignore(); }); break;
        case 3: begin([&] { state_->install().ignore(); }); break;
        default: answer_one();
      }
    }
    while (!waiting_.empty()) answer_one();
    threads_.clear();

    const UpdateStatus status = state_->snapshot();
    ASSERT_THAT(status.phase, AllOf(Ne(Phase::Checking), Ne(Phase::Downloading)))
        << "stuck in round " << round;
    if (status.phase != Phase::Ready) continue;
    std::string installed;
    const auto [ask, install] = std::pair(updater_->on_ask, updater_->on_install);
    updater_->on_ask = []() -> FakeUpdater::Offer { return error::io(EIO); };
    updater_->on_install = [&](const Release& what, const std::string& program) {
      EXPECT_EQ(program, *program_of(what.version));
      installed = what.version;
      return Result<>();
    };
    ASSERT_TRUE(state_->install().ok());
    ASSERT_EQ(installed, status.available->version) << "in round " << round;
    updater_->on_ask = ask;
    updater_->on_install = install;
  }
  EXPECT_GT(installs, rounds / 20);
}

TEST_F(OverlappingUpdates, ALateAnswerChangesNothing) {
  const auto versions = std::make_shared<std::vector<std::string>>();
  updater_->on_ask = [&, versions] {
    return wait_for<FakeUpdater::Offer>([versions] {
      const std::string version = versions->front();
      versions->erase(versions->begin());
      return FakeUpdater::Offer(std::optional(release(version)));
    });
  };
  const auto answer = [&](int which, const std::string& version) {
    versions->push_back(version);
    {
      const std::lock_guard lock(mutex_);
      const auto chosen = std::next(waiting_.begin(), which);
      (*chosen)();
      waiting_.erase(chosen);
      changed_.notify_all();
    }
    settle();
  };
  start("1.4.0");
  begin([&] { state_->check(); });
  begin([&] { state_->check(); });
  answer(1, "1.6.0");
  answer(0, "1.5.0");
  EXPECT_EQ(state_->snapshot().available->version, "1.6.0");

  state_->download().value();
  Asked asked = Asked::Offered;
  begin([&] { asked = state_->still_offered(90s); });
  begin([&] { state_->still_offered(90s); });
  answer(1, "1.7.0");
  state_->download().value();
  answer(0, "1.5.0");
  EXPECT_EQ(asked, Asked::NoAnswer);
  EXPECT_EQ(state_->snapshot().phase, Phase::Ready);
  EXPECT_EQ(state_->snapshot().available->version, "1.7.0");
}

}  // namespace
