/*
 * Checks the lists of detections that come from two sources: the rows of our own store and the
 * answers of a service behind a `ServiceLink`. With `delegating`, a test queues the answers in the
 * order of the requests and can then compare `asked` with the requests it expects. With
 * `NoService`, the store alone has to answer. Dates and limits are chosen so that a wrong merge or
 * cut shows in the order or the number of rows.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "findings/threat_log.h"
#include "private_store.h"
#include "scripted_service.h"

namespace {

using namespace protection_service;

class Detections : public PrivateStore {
 protected:
  /// A link that delegates, and then gets these answers.
  ServiceLink& delegating(std::deque<Result<Reply>> replies) {
    // `refresh` below uses up this first answer, so those of the test are left for the calls it
    // makes.
    replies.push_front(Reply(Status{}));
    auto service = std::make_unique<ScriptedService>(std::move(replies));
    // Taken before the move, since the link owns the service afterwards. It points to nothing
    // valid once the link is replaced.
    service_ = service.get();
    link_.emplace(std::move(service), true);
    link_->refresh();
    // Forgets what `refresh` asked, so that `asked` starts with the test's own requests.
    service_->asked.clear();
    return *link_;
  }
  static Reply data(std::string_view json) { return Data{json::parse(json).value()}; }

  // Nothing is expected to exist under `/none`, so a reported row counts as a file that is gone.
  void insert(const std::string& id, const std::string& detected_at, const std::string& action) {
    store_->insert_threat({id, "x", "/none/" + id, "high", "ransomware", detected_at, ""}, "usb", action)
        .value();
  }

  std::shared_ptr<db::Database> store_ = open();
  std::optional<ServiceLink> link_;
  ScriptedService* service_ = nullptr;
};

// `both` is known to both sides and comes out once, with the service's name, date and action. The
// rows are sorted by date over both sources: `alert`, `own`, `both`.
TEST_F(Detections, JoinTheServicesWithOurOwnAndHandOverReviews) {
  insert("own", "2025-01-02T00:00:00+00:00", "reported");
  insert("both", "2025-01-09T00:00:00+00:00", "reported");
  store_->add_reviewed("both").value();
  store_->add_reviewed("own").value();
  // The first answer is an error on purpose: without the scan history the list must still come.
  ServiceLink& link = delegating({
      error::config("no history"),
      data(R"({"reviewed":["x"],"waiting_in_console":["alert"]})"),
      data(
          R"([{"id":"both","name":"n","path":"/p","severity":"s","threat_type":"t","detected_at":"2025-01-01",
                "action":"quarantined"},
               {"id":"alert","name":"n","path":"/p","severity":"s","threat_type":"ransomware",
                "detected_at":"2025-01-03","action":"alerted","source":null}])"),
      Reply(Done{}),
  });
  EXPECT_EQ(
      record::write(findings::get_detection_history(*store_, link, 600).value()),
      R"([{"id":"alert","name":"n","path":"/p","severity":"s","threat_type":"ransomware","detected_at":"2025-01-03","action":"alerted","source":null,"review":"alert","in_console":true},)"
      R"({"id":"own","name":"x","path":"/none/own","severity":"high","threat_type":"ransomware","detected_at":"2025-01-02T00:00:00+00:00","action":"reported","source":"usb","still_there":false,"reviewed":true},)"
      R"({"id":"both","name":"n","path":"/p","severity":"s","threat_type":"t","detected_at":"2025-01-01","action":"quarantined","source":null,"reviewed":true}])");
  // The 600 rows asked for become a limit of 500. Of our two reviewed ids, `both` alone is handed
  // over, because `own` is not among the service's detections.
  EXPECT_EQ(service_->asked,
            R"({"op":"scan_history","limit":200}{"op":"reviews"}{"op":"detections","limit":500})"
            R"({"op":"mark_reviewed","id":"both"}{"op":"status"})");
}

// Our own row must not fill in for the refusal. The second answer lacks fields, and the whole call
// fails instead of leaving that finding out.
TEST_F(Detections, AServiceThatFailsIsNotReplacedByAnOlderList) {
  insert("own", "2025-01-02T00:00:00+00:00", "reported");
  ServiceLink& link = delegating({Reply(Refused{"Not now."}), data(R"([{"id":"1"}])")});
  EXPECT_EQ(findings::get_findings(*store_, link, {}).error().message, "Not now.");
  EXPECT_EQ(service_->asked, R"({"op":"findings","limit":20})");
  EXPECT_FALSE(findings::get_findings(*store_, link, {}).ok()) << "a finding without its state";
}

// The limit of 1 picks the newer row, whose action `allowed` turns into the state `marked_safe`.
// An unknown id gives an error with a message for the person.
TEST_F(Detections, OfThisComputerAreListedWithoutAService) {
  insert("1", "2025-01-02T00:00:00+00:00", "allowed");
  insert("2", "2025-01-01T00:00:00+00:00", "reported");
  ServiceLink link(std::make_unique<NoService>(), true);
  const auto findings = findings::get_findings(*store_, link, 1).value();
  EXPECT_TRUE(
      record::write(findings).ends_with(R"("action":"allowed","source":"usb","state":"marked_safe"}])"));
  EXPECT_EQ(findings::get_threat_log(*store_, link, {}).value().at(1).verdict, "suspicious");
  EXPECT_EQ(findings::detection_row(*store_, link, "2")->path, "/none/2");
  EXPECT_EQ(findings::detection_row(*store_, link, "3").error().message,
            "That detection is not in the history.");
}

// An alert asks for a review for seven days, or longer while it waits in the console. Here `old`
// (9 days) asks for none, `in the console` (8 days) does through the setting, and `alert` (2
// hours) by its age.
TEST_F(Detections, WhatAsksForAReviewIsCountedAndListedHoweverMuchWasFoundSince) {
  const auto ago = [](std::chrono::seconds time) { return times::rfc3339(times::now() - time); };
  insert("old", ago(std::chrono::days(9)), "alerted");
  insert("in the console", ago(std::chrono::days(8)), "alerted");
  insert("alert", ago(std::chrono::hours(2)), "alerted");
  // 600 rows dated `9999`, which sorts after any real date as text, so they come first in the list
  // and fill every limit.
  file()
      .run(
          "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 599) "
          "INSERT INTO threat_log (id, name, path, severity, threat_type, detected_at) SELECT i, '', i, '', "
          "'', '9999' FROM n")
      .value();
  store_->set_setting("fleet_console_waiting", R"(["in the console"])").value();
  ServiceLink link(std::make_unique<NoService>(), true);
  // Gives the number of rows and then the ids that ask for a review, in the order of the list.
  const auto listed = [&](uint32_t limit) {
    const auto rows = findings::get_detection_history(*store_, link, limit).value();
    std::string last = std::to_string(rows.size());
    for (const auto& row : rows) {
      if (row.review) last += " " + row.entry.id;
    }
    return last;
  };
  EXPECT_EQ(store_->finding_summary()->alerts_to_review, 2u);
  // The two newest rows plus the two that wait and that the limit would have cut off.
  EXPECT_EQ(listed(2), "4 alert in the console");
  // The limit is capped at 500, and the two waiting rows come on top.
  EXPECT_EQ(listed(1000), "502 alert in the console");
  store_->add_reviewed("alert").value();
  EXPECT_EQ(store_->finding_summary()->alerts_to_review, 1u);
  EXPECT_EQ(listed(2), "3 in the console");
  insert("left by itself", ago(std::chrono::hours(1)), "reported");
  EXPECT_EQ(store_->finding_summary()->to_check, 1u);
  EXPECT_EQ(listed(2), "4 in the console left by itself");
  insert("looked at", ago(std::chrono::days(10)), "allowed");
  // An id that is asked for is added although it is old, allowed and beyond the limit.
  EXPECT_EQ(findings::get_detection_history(*store_, link, 1000, "looked at")->back().entry.id, "looked at");

  insert("with a service", ago(std::chrono::hours(2)), "alerted");
  // The service's empty list of waiting ids now counts instead of our setting. Otherwise the older
  // `in the console` would be last.
  ServiceLink& service =
      delegating({data("[]"), data(R"({"reviewed":[],"waiting_in_console":[]})"), data("[]")});
  EXPECT_EQ(findings::get_detection_history(*store_, service, 2)->back().entry.id, "with a service");
}

// The limit of 2 holds here, and the waiting file takes the second place: `3` is the newest, while
// `2` and `1` give way to `old`.
TEST_F(Detections, AFileThatWaitsIsNotLeftOutForNewerOnesThatDont) {
  const std::string waiting = folder_.path() / "waiting";
  std::ofstream{waiting} << "x";
  const auto found = times::now();
  store_->insert_threat({"old", "x", waiting, "high", "trojan", times::rfc3339(found), ""}, "usb", "reported")
      .value();
  for (int i = 1; i < 4; ++i)
    insert(std::to_string(i), times::rfc3339(found + std::chrono::seconds(i)), "allowed");
  ServiceLink link(std::make_unique<NoService>(), true);
  std::vector<std::string> ids;
  for (const auto& finding : findings::get_findings(*store_, link, 2).value())
    ids.push_back(finding.entry.id);
  EXPECT_THAT(ids, testing::ElementsAre("3", "old"));
}

// Files in a folder that everybody may write to count as those of others. Floods of such rows must
// neither push out the person's own finding nor grow without end.
TEST_F(Detections, NoOtherAccountHidesWhatWaitsForThePerson) {
  const std::filesystem::path shared = folder_.path() / "shared";
  std::filesystem::create_directory(shared);
  // Set separately, because the umask limits the rights of a new folder.
  std::filesystem::permissions(shared, std::filesystem::perms::all);
  const auto report = [&](const std::filesystem::path& file) {
    std::ofstream{file} << "x";
    const std::string found_at = times::rfc3339(times::now());
    store_->insert_threat({file.filename(), "x", file, "high", "trojan", found_at, ""}, "usb", "reported")
        .value();
  };
  // Adds 10,001 rows, for `i` from 0 to 10000. The action is part of the id, so the two floods
  // don't collide.
  const auto insert_many = [&](const char* action) {
    constexpr const char* kInsert =
        "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 10000) "
        "INSERT INTO threat_log (id, name, path, severity, threat_type, detected_at, action_taken, "
        "of_others) "
        "SELECT '{0}' || i, 'x', '/none/{0}' || i, '', '', '9999', '{0}', 1 FROM n";
    file().run(fmt::format(kInsert, action).c_str()).value();
  };
  report(folder_.path() / "own");
  insert_many("quarantined");
  insert_many("reported");
  report(shared / "other");

  const auto waiting = store_->unresolved_findings().value();
  ASSERT_THAT(waiting, testing::SizeIs(2));
  // Our own finding comes first although the one in the shared folder was found later.
  EXPECT_EQ(waiting.front().id, "own");
  EXPECT_EQ(store_->finding_summary()->needs_action, 2u);
  EXPECT_EQ(store_->finding_summary()->quarantined, 10'001u) << "neither pushes the other off";
  ServiceLink link(std::make_unique<NoService>(), true);
  EXPECT_EQ(findings::get_findings(*store_, link, 1)->front().entry.id, "own");
  EXPECT_LE(store_->finding_summary()->gone, 1000u) << "others' reports are forgotten in time";
}

}  // namespace
