/*
 * Drives engine::CloudQuestions with invented services that answer, refuse or stay silent, and
 * checks which files become detections, which count as unchecked and which rechecks are cleared.
 * Files go in through add(), drain() waits for the answers, and the results are compared
 * afterwards. The fixture's service reads known_ and answers_ at the moment it is asked, so a test
 * sets them before it adds a file. Tests about threads or patience build their own CloudQuestions
 * and count requests in atomics.
 */
#include "engine/cloud_questions.h"

#include <atomic>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "base/logging.h"
#include "db/threat_log.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using hasher::FileHashes;
using testing::ElementsAre;
using testing::IsEmpty;

class Cloud : public testing::Test {
 protected:
  /// The digests of a made-up file.
  static hasher::FileHashes hashes(const std::string& name) {
    // The same name gives the same pair, so a file "b" and an archive entry "b" raise the same
    // question.
    return {"sha256 of " + name, "md5 of " + name};
  }
  void add(const std::string& path, const std::vector<std::string>& entries = {}, bool fully = true) {
    engine::ScannedFile file{path, {.hashes = hashes(path), .fully_examined = fully, .looked_at = kLookedAt}};
    for (const std::string& entry : entries) file.result.archive_entries.push_back(hashes(entry));
    questions_.add(file, {});
  }
  // Repeats wait_for_answers() until it returns false, so that detections() is read when no
  // further answer is awaited.
  static auto drain(engine::CloudQuestions& questions) {
    questions.files_left();
    while (questions.wait_for_answers({})) {
    }
    return questions.detections();
  }
  auto drain() { return drain(questions_); }
  // An error like a refusal, but marked by is_silence, which brings on the long pauses measured
  // below; a refusal names its own pause instead.
  static engine::CloudAnswer silence() {
    engine::CloudAnswer none(error::config("Network error: none"));
    none.is_silence = true;
    return none;
  }
  static engine::CloudAnswer refusal(std::chrono::milliseconds pause = 1ms) {
    engine::CloudAnswer refused(error::config("503"));
    refused.pause = pause;
    return refused;
  }

  static constexpr times::Time kLookedAt{1'800'000'000s};
  std::vector<engine::ThreatLookupResult> known_;
  bool answers_ = true;
  int asked_ = 0;
  TestClock clock_;
  engine::Rechecks rechecks_{{{.path = "/zip"}, {.path = "/file"}}};
  // Declared last because the service reads the members above and the constructor takes rechecks_
  // and clock_: they must exist before it and are destroyed after it.
  engine::CloudQuestions questions_{[this](const auto&, const std::stop_token&) -> engine::CloudAnswer {
                                      ++asked_;
                                      if (!answers_) return silence();
                                      return Result(engine::CloudDetections(known_));
                                    },
                                    rechecks_,
                                    clock_,
                                    {.for_its_return = 0s}};
};

// Three files give two detections: "/zip" has two bad entries but is reported once, under its own
// path and digest, with the threat of entry "a". "b" is reported for itself, and "/file", with
// nothing against it, is the one recheck cleared.
TEST_F(Cloud, AThreatInAnArchiveIsTheArchivesOwn) {
  // The service writes "MD5" where the file has "md5", so digests must be compared without regard
  // to case.
  known_ = {{.hash = "MD5 of a", .known = true, .threat_name = "Bad", .severity = "Critical"},
            {.hash = "sha256 of b", .known = true, .severity = "low", .family = "Worm"}};
  add("/zip", {"a", "b"});
  add("/file");
  add("b");
  const auto found = drain();
  ASSERT_EQ(found.size(), 2u);
  EXPECT_EQ(found[0].threat.name, "Bad");
  EXPECT_EQ(found[0].threat.path, "/zip");
  // "Critical" is brought down to "high", while "low" below stays as it is.
  EXPECT_EQ(found[0].threat.severity, "high");
  EXPECT_EQ(found[0].threat.threat_type, "Cloud");
  EXPECT_EQ(found[0].threat.verdict, "suspicious");
  EXPECT_EQ(found[0].sha256, "sha256 of /zip");
  EXPECT_EQ(found[0].threat.detected_at, times::rfc3339(kLookedAt))
      << "or it seems found after its quarantine";
  // Without a threat name this fixed one is used, and the family, where there is one, replaces
  // "Cloud" as the type.
  EXPECT_EQ(found[1].threat.name, "Cloud.Known.Signature");
  EXPECT_EQ(found[1].threat.severity, "low");
  EXPECT_EQ(found[1].threat.threat_type, "Worm");
  EXPECT_THAT(rechecks_.cleared(), ElementsAre("/file"));
}

TEST_F(Cloud, ClosesNothingWithoutAFullLookAndAnAnswer) {
  add("/file", {}, false);
  drain();
  EXPECT_THAT(rechecks_.cleared(), IsEmpty());

  // Its entries were answered, the archive itself was not.
  add("/zip", {"a"});
  drain();
  answers_ = false;
  add("/zip");
  drain();
  answers_ = true;
  // An hour outlasts the longest pause after a silence, so this time "/zip" gets its answer, and
  // even so the earlier rounds keep it from being cleared.
  clock_.turn(1h);
  add("/zip");
  drain();
  EXPECT_THAT(rechecks_.cleared(), IsEmpty());
}

TEST_F(Cloud, ASilentServiceIsLeftInPeaceForLongerAndLonger) {
  answers_ = false;
  // Tells whether the service was asked at all once the clock had moved on by the pause; a file
  // added during a pause raises no request.
  const auto ask_after = [&](std::chrono::seconds pause) {
    clock_.turn(pause);
    const int before = asked_;
    add("/x", {"a", "b"});
    drain();
    return asked_ > before;
  };
  EXPECT_TRUE(ask_after(0s));
  // Each pause is tried one second early and then on time: 59 s after the first silence nothing is
  // asked, at 60 s it is. The pause doubles from 60 s to 480 s and then stays at 600 s.
  for (const auto pause : {60s, 120s, 240s, 480s, 600s, 600s}) {
    EXPECT_FALSE(ask_after(pause - 1s)) << pause.count();
    EXPECT_TRUE(ask_after(1s)) << pause.count();
  }
  // One file at the start and two in each of the six rounds make 13. Files are counted, not
  // digests, although each has two entries.
  EXPECT_EQ(questions_.unchecked(), 13u);

  answers_ = true;
  EXPECT_TRUE(ask_after(600s));
  EXPECT_EQ(questions_.unchecked(), 13u);
  answers_ = false;
  // The answer just before ended the pauses, so the service is asked at once, and the next silence
  // costs 60 s again, not 600 s.
  EXPECT_TRUE(ask_after(0s));
  EXPECT_TRUE(ask_after(60s));
}

TEST_F(Cloud, IsAskedBesideTheScanAndNotWaitedForInSilence) {
  int logged = 0;
  const auto before = logging::configure({.outputs = {[&](const auto&) { ++logged; }}});
  std::atomic<int> asked = 0;
  engine::CloudQuestions questions(
      [&](const auto&, const std::stop_token& stop) {
        // No request returns before its stop token is raised, so the count can reach four only if
        // four requests are under way at once.
        ++asked;
        while (!stop.stop_requested()) std::this_thread::sleep_for(1ms);
        return silence();
      },
      rechecks_, clock_, {.in_silence = 10ms});
  constexpr int kFiles = 2000;
  for (int i = 0; i < kFiles; ++i) {
    questions.add({"/file", {.hashes = hashes("x"), .fully_examined = true}}, {});
  }
  while (asked < 4) std::this_thread::sleep_for(1ms);
  // detections() must return at once with what is there, even while requests hang.
  EXPECT_THAT(questions.detections(), IsEmpty());
  EXPECT_EQ(questions.files_left(), kFiles);
  EXPECT_FALSE(questions.wait_for_answers({}));
  EXPECT_THAT(questions.last_detections(), IsEmpty());
  // The former logging is put back before the last checks, as the output above refers to a local
  // variable.
  logging::configure(before);
  EXPECT_EQ(questions.unchecked(), kFiles);
  // However many files go unchecked, the silence is logged once.
  EXPECT_EQ(logged, 1);
  EXPECT_THAT(rechecks_.cleared(), IsEmpty());
}

TEST_F(Cloud, WhatIsRefusedIsAskedAgainUntilAllIs) {
  struct Case {
    const char* about;
    std::function<bool(int)> refuses;
    uint64_t unchecked;
    int most_asked;
  };
  constexpr int kRequests = 40;
  // Requests are numbered from 1, so "some" refuses numbers 3, 6, 9 and 12: four repeats on top of
  // 40 requests, and no file is lost. With "all", asking must end after 13 requests at most, well
  // short of the 40, and every file counts as unchecked.
  for (const auto& [about, refuses, unchecked, most_asked] : std::initializer_list<Case>{
           {"some", [](int request) { return request < 15 && request % 3 == 0; }, 0, kRequests + 4},
           {"all", [](int) { return true; }, kRequests * 250, 13},
       }) {
    std::atomic<int> asked = 0;
    engine::CloudQuestions questions(
        [&](const auto&, const auto&) -> engine::CloudAnswer {
          if (refuses(++asked)) return refusal();
          return Result(engine::CloudDetections());
        },
        rechecks_, clock_, {.for_its_return = 0s});
    for (int i = 0; i < kRequests * 250; ++i) questions.add({"/file", {.hashes = hashes("x")}}, {});
    drain(questions);
    EXPECT_EQ(questions.unchecked(), unchecked) << about;
    EXPECT_LE(asked, most_asked) << about;
  }
}

TEST_F(Cloud, AServiceThatIsSoonBackMissesNothing) {
  // The same question is refused five times at most, however slowly the next ones come.
  for (const auto& failure : {silence(), refusal(50ms)}) {
    std::atomic<int> asked = 0;
    const auto back = std::chrono::steady_clock::now() + 200ms;
    engine::CloudQuestions questions(
        [&](const auto&, const auto&) -> engine::CloudAnswer {
          // Five requests are answered first, so the failure strikes a service already known to
          // work. With 50 ms after each refusal, about four fit into the 200 ms, which stays below
          // the limit of five.
          if (++asked > 5 && std::chrono::steady_clock::now() < back) return failure;
          return Result(engine::CloudDetections());
        },
        rechecks_, clock_, {.for_its_return = 3s});
    for (int i = 0; i < 40 * 250; ++i) questions.add({"/file", {.hashes = hashes("x")}}, {});
    drain(questions);
    EXPECT_EQ(questions.unchecked(), 0u);
  }
}

TEST_F(Cloud, HoldsTheScanUpRatherThanForgettingAFileButNotForEver) {
  constexpr int kFiles = 110'000;
  std::atomic<int> added = 0;
  // Answers are held back until 99,000 files are in, so that many must be taken without an answer.
  // The loop below counts with the same variable, which is how the service sees the progress.
  const auto answers_late = [&](const auto&, const std::stop_token& stop) -> engine::CloudAnswer {
    while (added < 99'000 && !stop.stop_requested()) std::this_thread::sleep_for(1ms);
    std::this_thread::sleep_for(1ms);
    return Result(engine::CloudDetections());
  };
  // The usual patience checks all 110,000 files, though adding has to wait at times; with 20 ms
  // altogether the scan goes on and some files stay unchecked.
  for (const auto& [patience, checks_all] :
       {std::pair(engine::CloudPatience(), true), {engine::CloudPatience{.altogether = 20ms}, false}}) {
    engine::CloudQuestions questions(answers_late, rechecks_, clock_, patience);
    for (added = 0; added < kFiles; ++added) questions.add({"/file", {.hashes = hashes("x")}}, {});
    drain(questions);
    questions.last_detections();
    EXPECT_EQ(questions.unchecked() == 0, checks_all);
  }
}

}  // namespace
