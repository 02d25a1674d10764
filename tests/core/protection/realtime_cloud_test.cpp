/*
 * Follows clean scan results as they become questions to a cloud lookup, and the answers as they
 * become findings, without a network or a real clock. check() hands in a result, ask() moves the
 * time to the next permitted moment and takes the digests to send, and answer() gives back what is
 * known and lists the files queued for another scan. A question with digests has to be answered,
 * if only with nothing or an error, before the next one gets a time. The time is the field now_,
 * which moves only in ask() and where a test sets it.
 */
#include "protection/monitors/realtime_cloud.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using namespace std::chrono_literals;
using monitors::Moment;
using monitors::RealtimeCloud;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using types::Verdict;

// Both digests come from one label, so \"3\" gives \"sha-3\" and \"md5-3\" and a test can tell
// whose digest was asked about. The verdict keeps its default, which is Clean.
engine::FileScanResult clean(const std::string& digest) {
  return {.hashes = hasher::FileHashes{"sha-" + digest, "md5-" + digest}};
}

class RealtimeCloudTest : public testing::Test {
 protected:
  engine::FileScanResult check(const std::string& path, engine::FileScanResult result,
                               bool is_others = false) {
    return cloud_.check(path, std::move(result), now_, changed_, is_others);
  }
  Verdict check(const std::string& path, const std::string& digest) {
    return check(path, clean(digest)).verdict;
  }
  // Labels start at 0 on each call, so a second call repeats the files of the first and only adds
  // those beyond its count. Every file brings two digests.
  void add(int count) {
    for (int i = 0; i < count; ++i) check(std::to_string(i) + ".exe", std::to_string(i));
  }
  /// What is asked once it may be.
  std::vector<std::string> ask() {
    // The time never goes back, even if the question has been due for a while. Something must be
    // waiting, or value() throws.
    now_ = std::max(now_, cloud_.next_question(false, now_).value());
    return cloud_.ask(false, now_);
  }
  /// Gives the files that are scanned again.
  std::vector<std::string> answer(std::vector<engine::ThreatLookupResult> known) {
    cloud_.take_answer(engine::CloudDetections(std::move(known)), now_);
    std::vector<std::string> again;
    // Both queues are emptied, so the next call shows only what its own answer brought.
    for (monitors::PathQueue* queue : {&changed_->files(), &changed_->archives()}) {
      while (auto path = queue->next({}, Moment())) again.push_back(*std::move(path));
    }
    return again;
  }
  std::chrono::nanoseconds wait(bool urgent = false) {
    return cloud_.next_question(urgent, now_).value() - now_;
  }

  const std::shared_ptr<monitors::ChangedFiles> changed_ = std::make_shared<monitors::ChangedFiles>();
  RealtimeCloud cloud_;
  // A day after the clock's zero, so a default Moment() lies well in the past.
  Moment now_ = Moment() + 24h;
};

TEST_F(RealtimeCloudTest, AsksOnlyAboutCleanProgramsAndScripts) {
  // Four results that leave nothing to ask: a kind that is no program, a file that wasn't checked,
  // one without hashes, and one that already has a verdict.
  check("notes.txt", "1");
  check("a.exe", engine::FileScanResult{.not_checked = true});
  check("a.exe", engine::FileScanResult());
  auto found = clean("2");
  found.verdict = Verdict::Suspicious;
  check("a.exe", found);
  EXPECT_EQ(cloud_.next_question(false, now_), std::nullopt);
  check("a.exe", "3");
  // The same content again adds no digests: two are asked about below, not four.
  check("a.exe", "3");
  EXPECT_EQ(wait(), 150ms);
  EXPECT_THAT(ask(), ElementsAre("md5-3", "sha-3"));
  EXPECT_EQ(cloud_.next_question(false, now_), std::nullopt) << "one question at a time";
}

TEST_F(RealtimeCloudTest, AKnownFileIsAFindingAtItsNextScan) {
  struct Case {
    // The first three are what the service says; the others are what the finding must show.
    std::optional<std::string> name, severity, family;
    Verdict verdict;
    std::string shown_name, shown_severity, shown_type;
  };
  // High or critical alone is Malicious, but a name or family that begins with PUA, in either
  // case, lowers it to Suspicious. \"High\" with a capital also ends as Suspicious, though it is
  // shown in small letters. With no details at all the finding is Malicious, with a general name,
  // \"high\" and \"Cloud\".
  const std::vector<Case> cases = {
      {"Bad", "high", "Trojan", Verdict::Malicious, "Bad", "high", "Trojan"},
      {"puaBundle", "high", {}, Verdict::Suspicious, "puaBundle", "high", "Cloud"},
      {"Bad", "critical", "PUA.Tool", Verdict::Suspicious, "Bad", "critical", "PUA.Tool"},
      {"Bad", "medium", {}, Verdict::Suspicious, "Bad", "medium", "Cloud"},
      {"Bad", "High", {}, Verdict::Suspicious, "Bad", "high", "Cloud"},
      {{}, {}, {}, Verdict::Malicious, "Cloud.Known.Signature", "high", "Cloud"},
  };
  for (std::size_t i = 0; i < cases.size(); ++i) {
    const Case& one = cases[i];
    const std::string digest = std::to_string(i), path = digest + ".exe";
    EXPECT_EQ(check(path, digest), Verdict::Clean);
    ask();
    // The answer spells the digest in capitals, unlike the question, and must still find its file.
    EXPECT_THAT(answer({{"SHA-" + digest, true, one.name, one.severity, one.family}}), ElementsAre(path));
    // The second scan of the same content gets its finding from the remembered answer, without
    // another question.
    const auto result = check(path, clean(digest));
    ASSERT_TRUE(result.threat) << i;
    EXPECT_EQ(result.verdict, one.verdict) << i;
    EXPECT_EQ(result.threat->name, one.shown_name);
    EXPECT_EQ(result.threat->severity, one.shown_severity);
    EXPECT_EQ(result.threat->threat_type, one.shown_type);
  }
}

TEST_F(RealtimeCloudTest, AKnownEntryMakesTheArchiveAFinding) {
  auto archive = clean("archive");
  archive.archive_entries = {{"sha-entry", "md5-entry"}};
  check("a.zip", archive);
  // The digests of the entries go before those of the archive itself.
  EXPECT_THAT(ask(), ElementsAre("md5-entry", "sha-entry", "md5-archive", "sha-archive"));
  // The service knows only the entry, but it is the archive that is scanned again, since the entry
  // has no path of its own.
  EXPECT_THAT(answer({{"md5-entry", true, "Bad"}}), ElementsAre("a.zip"));
  EXPECT_EQ(check("a.zip", archive).threat->name, "Bad");
}

TEST_F(RealtimeCloudTest, AnAnswerHoldsForSixHours) {
  check("a.exe", "1");
  ask();
  answer({});
  // One second before the six hours the answer still holds; at exactly six hours it no longer
  // does. The check in between doesn't prolong it.
  now_ += 6h - 1s;
  check("a.exe", "1");
  EXPECT_EQ(cloud_.next_question(false, now_), std::nullopt);
  now_ += 1s;
  check("a.exe", "1");
  EXPECT_TRUE(cloud_.next_question(false, now_));
}

TEST_F(RealtimeCloudTest, PacesItsQuestions) {
  add(1);
  EXPECT_EQ(wait(true), 2s) << "while scans are urgent more is collected";
  // File 0 is already waiting, so there are now 300 files with 600 digests. The first question
  // takes 500 and leaves 100 for the second.
  add(300);
  EXPECT_EQ(wait(true), 0s) << "a full question goes out at once";
  EXPECT_THAT(ask(), SizeIs(500));
  answer({});
  EXPECT_EQ(wait(), 150ms);
  EXPECT_THAT(ask(), SizeIs(100));
  answer({});
  // Two questions are out already, and three more follow at the short pause. The sixth has to wait
  // four seconds.
  for (const auto pause : {150ms, 150ms, 150ms, 4000ms}) {
    // ask() moves the time on, so the time as a label gives new content in each turn.
    check("a.exe", std::to_string(now_.time_since_epoch().count()));
    EXPECT_EQ(wait(), pause);
    ask();
    answer({});
  }
}

TEST_F(RealtimeCloudTest, HoweverManyFilesComeADownloadSoonHasItsTurn) {
  // A separate ChangedFiles makes this a folder of its own, with its own turn beside the crowded
  // one.
  const auto downloads = std::make_shared<monitors::ChangedFiles>();
  std::deque<Moment> asked;
  for (int question = 0; question < 40; ++question) {
    add(30'000);
    const std::string download = "download " + std::to_string(question);
    cloud_.check(download + ".exe", clean(download), now_, downloads);
    const Moment came = now_;
    // An ask may bring nothing yet, so it is repeated while the time moves on. The first question
    // that has digests must include the download.
    std::vector<std::string> digests;
    while (digests.empty()) digests = ask();
    EXPECT_THAT(digests, testing::Contains("sha-" + download));
    EXPECT_LE(now_ - came, 10s);
    answer({});
    // Holds the questions of the last minute. The newest was just added, so the loop below can't
    // empty it.
    asked.push_back(now_);
    while (now_ - asked.front() >= 1min) asked.pop_front();
    EXPECT_LE(asked.size(), 20u);
  }
}

TEST_F(RealtimeCloudTest, TheNewestFileAndRareKindsAreAskedAboutBesideTheOldest) {
  add(1000);
  check("library.dll", "rare");
  // Half of these repeat the first thousand, so about 2000 programs wait with a single library
  // among them. A question has room for 250 files, so by age alone neither the library nor the
  // download would be in it.
  add(2000);
  check("download.exe", "download");
  const auto asked = ask();
  EXPECT_THAT(asked, SizeIs(500));
  EXPECT_THAT(asked, testing::IsSupersetOf({"md5-0", "md5-rare", "md5-download"}));
}

TEST_F(RealtimeCloudTest, AFolderThatFillsAllPlacesLeavesADownloadOne) {
  // Five kinds with 20,000 files each make 100,000 different digests of either sort, all from one
  // folder.
  for (const char* kind : {".js", ".py", ".sh", ".so", ".jar"})
    for (int i = 0; i < 20'000; ++i) check(std::to_string(i) + kind, std::to_string(i) + kind);
  check("download.exe", "download");
  const auto downloads = std::make_shared<monitors::ChangedFiles>();
  for (int i = 0; i < 1000; ++i) cloud_.check("a.exe", clean("new " + std::to_string(i)), now_, downloads);
  auto asked = ask();
  EXPECT_THAT(asked, testing::Contains("md5-download"));
  // Each turn answers the question before and asks the next, until nothing is left to ask.
  for (answer({}); cloud_.next_question(false, now_); answer({}))
    std::ranges::copy(ask(), std::back_inserter(asked));
  // An exact count: none of the other folder's files was lost, and none was asked about twice.
  EXPECT_EQ(std::ranges::count_if(asked, [](const auto& one) { return one.starts_with("md5-new"); }), 1000);
}

TEST_F(RealtimeCloudTest, AFolderWithoutAnAnswerEndsNoOthersWait) {
  check("a.exe", "1");
  ask();
  EXPECT_FALSE(cloud_.is_settled());
  // A failed question settles the folder as well, although nothing was learned about its file.
  cloud_.take_answer(error::config("no answer"), now_);
  EXPECT_TRUE(cloud_.is_settled());
  // The second folder is unsettled from its check until its own question ends, whatever became of
  // the first.
  cloud_.check("b.exe", clean("2"), now_, std::make_shared<monitors::ChangedFiles>());
  EXPECT_FALSE(cloud_.is_settled());
  ask();
  EXPECT_FALSE(cloud_.is_settled());
  cloud_.take_answer(error::config("no answer"), now_);
  EXPECT_TRUE(cloud_.is_settled());
}

TEST_F(RealtimeCloudTest, AKnownFileFollowsItsFolderDuringTheQuestion) {
  check("/d/a.exe", "1");
  ask();
  // The rename arrives while the question is out, so the file must be queued under its new path
  // and not the one it was checked with.
  changed_->hear({{.kind = platform::FileEventKind::FolderRenamed, .path = "/e", .was = "/d"}});
  EXPECT_THAT(answer({{"SHA-1", true, "Bad"}}), ElementsAre("/e/a.exe"));
}

TEST_F(RealtimeCloudTest, OtherAccountsFilesLeaveThePersonsTheirTurn) {
  for (int i = 0; i < 30'000; ++i) {
    const std::string number = std::to_string(i);
    check(number + ".exe", clean(number), true);
  }
  check("own.exe", "own");
  const auto asked = ask();
  EXPECT_THAT(asked, SizeIs(500));
  // The person's file came last, behind 30,000 others, and still leads the question.
  EXPECT_EQ(asked.front(), "md5-own");
}

TEST_F(RealtimeCloudTest, OtherAccountsFilesUseUpNoQuestions) {
  int made = 0;
  for (const Moment end = now_ + 5min; now_ < end;) {
    // 300 new files bring 600 digests, more than one question holds, so there is always enough to
    // ask for five minutes.
    for (int i = 0; i < 300; ++i) check("a.exe", clean(std::to_string(++made)), true);
    ask();
    answer({});
  }
  check("own.exe", "own");
  // Had those questions counted towards the limit per minute, the person's own file could wait
  // much longer than the usual four seconds.
  EXPECT_LE(wait(), 4s);
}

TEST_F(RealtimeCloudTest, ASilentServiceIsAskedLaterAndLater) {
  add(3);
  // The pause doubles from one minute to eight; the next would be sixteen but stops at ten.
  for (const auto pause : {60s, 120s, 240s, 480s, 600s, 600s}) {
    const auto asked = ask();
    EXPECT_THAT(asked, SizeIs(6));
    EXPECT_EQ(asked.front(), "md5-0") << "in the same order";
    cloud_.take_answer(error::config("no answer"), now_);
    EXPECT_EQ(wait(), pause);
  }
  cloud_.check("download.exe", clean("download"), now_, std::make_shared<monitors::ChangedFiles>());
  EXPECT_LE(wait(), 4s) << "another folder doesn't wait";
  // The download goes alone: the three files whose question failed are still waiting out their
  // pause.
  EXPECT_THAT(ask(), ElementsAre("md5-download", "sha-download"));
  // One good answer ends the long pause for the first folder too, and its six digests go out next.
  answer({});
  EXPECT_LE(wait(), 4s) << "it answers again";
  EXPECT_THAT(ask(), SizeIs(6));
}

}  // namespace
