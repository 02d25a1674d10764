/*
 * Tests how a program hands its data and work to a protection service and takes the work back when
 * the service fails. KeepingService plays the service: it stores what requests carry and can
 * refuse, fall silent or throw in the middle of a request, as if the program had died there. The
 * Moving tests fill a folder with a store and a vault, run the move, tidy the old vault and
 * compare what each side holds. FollowingTheService changes the service's mood at random, on a
 * clock the test controls, and checks after each round that one side protects and the other does
 * not.
 */
#include <fmt/format.h>
#include <fstream>
#include <gmock/gmock.h>
#include <random>

#include "db/quarantine_items.h"
#include "db/threat_log.h"
#include "harmful_files.h"
#include "private_engines.h"
#include "service_handover/following.h"
#include "service_handover/handover.h"
#include "service_handover/new_findings.h"
#include "service_handover/old_vault.h"
#include "soon.h"
#include "test_clock.h"

namespace {

using namespace service_handover;
using namespace protection_service;
using namespace std::chrono_literals;
using quarantine::QuarantineVault;
using schedule::ScanSchedule;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

/// A protection service that keeps what it is given, and lives on while the program dies.
class KeepingService : public Ipc {
 public:
  enum class Mood { Well, Silent, Refuses, WantsAdmin };
  // Thrown out of ask() and through the code under test, up to the test's own catch; what the
  // service has stored survives it.
  struct ProgramDies {};

  Result<Reply> ask(const Request& request) override {
    const std::lock_guard lock(mutex_);
    // A silent service does not note the request, so a try that got no answer is missing when a
    // test compares asked.
    if (mood == Mood::Silent) return error::config("no answer");
    // Index of this request, counted from 0. Dying before it leaves the stored data as it was;
    // dying after it means the service has acted but the program never saw the answer. With
    // dies_after at 2, the third request still takes effect.
    const std::size_t number = asked.size();
    asked.push_back(request.op);
    if (dies_before == number) throw ProgramDies();
    Reply reply = reply_to(request);
    if (dies_after == number) throw ProgramDies();
    return reply;
  }
  Result<> approve_as_admin(const Request&) override { return error::config("nobody is there"); }

  std::atomic<Mood> mood = Mood::Well;
  // Operations turned down by name, even while the mood is Well.
  std::set<std::string> refused;
  std::optional<std::size_t> dies_before, dies_after;

  std::vector<std::string> asked;
  // Sets, so an item or row sent again after a death adds nothing and the tests can expect exact
  // counts.
  std::set<std::string> quarantined, rows;
  bool has_schedule = false, has_everything = false;

 private:
  Reply reply_to(const Request& request) {
    if (mood == Mood::Refuses || refused.contains(request.op)) return Refused{"Not now."};
    // Comes after the refusals but before WantsAdmin: a service that asks for an administrator
    // still reports its status, one that refuses does not. The check in
    // ExactlyOneSideProtectsAndNoFileIsMissed relies on this.
    if (request.op == "status") return Status{};
    if (mood == Mood::WantsAdmin) return NeedsAdmin{"Who are you?"};
    const Json json = request.to_json();
    if (request.op == "import_status") return Data{has_everything};
    if (request.op == "quarantine_holds")
      return Data{quarantined.contains(*json.find("id")->as<std::string>())};
    if (request.op == "import_quarantine") {
      const std::string id = *json.find("item")->find("id")->as<std::string>();
      const std::filesystem::path vault = *json.find("vault_dir")->as<std::string>();
      // The vault file must still be there when the request arrives, so a program that deleted it
      // too early gets a refusal.
      if (!std::filesystem::exists(vault / (id + ".vault"))) return Refused{"There is no such file."};
      quarantined.insert(id);
    }
    if (request.op == "detections") {
      Json::Array known;
      for (const std::string& row : rows) known.push_back(json::parse(row).value());
      return Data{known};
    }
    // Rows of every kind land in one set as JSON text, so its size counts threats and scans
    // together.
    if (const Json* list = json.find("rows")) {
      for (const Json& row : *list->as<Json::Array>()) rows.insert(json::write(row));
    }
    has_schedule |= request.op == "import_schedule";
    has_everything |= request.op == "import_done";
    return Done{};
  }

  std::mutex mutex_;
};

/// A store from before the service, on its way there.
class Moving : public testing::Test {
 protected:
  /// The program, started anew.
  struct Program {
    explicit Program(const std::filesystem::path& folder)
        : store(db::Database::open(folder).value()), vault(folder), schedule(store) {}
    Result<Moved> move(Ipc& service) { return move_across({*store, vault, schedule}, service); }
    std::shared_ptr<db::Database> store;
    QuarantineVault vault;
    ScanSchedule schedule;
  };

  // Takes one file through a whole quarantine: written with its id as content, recorded in the
  // store, moved to the vault and marked as finished.
  static void quarantine(Program& program, const std::filesystem::path& folder, const std::string& id,
                         const std::string& name) {
    files::replace(folder / name, id).value();
    program.store->insert_quarantine_item({id, name, folder / name, "Test", "high", "2025-01-02", 1}).value();
    program.vault.quarantine_file(folder / name, id).value();
    program.store->finish_quarantine(id, "2025-01-02").value();
  }
  static void fill(const std::filesystem::path& folder) {
    Program program(folder);
    for (const std::string id : {"a", "b"}) quarantine(program, folder, id, id + ".exe");
    // The long names make the rows heavy: together they hold 100,000 characters, twice what
    // WhatIsTooLargeToSendIsLeftBehind puts into a single row.
    for (int i = 0; i < 5; ++i) {
      const std::string id = "threat" + std::to_string(i);
      program.store
          ->insert_threat({.id = id, .name = std::string(20'000, 'x'), .detected_at = "2025"}, "usb",
                          "reported")
          .value();
    }
    program.store->insert_scan_as({.scan_type = "full", .started_at = "2025"}, "completed").value();
    program.schedule.save({.scan_type = "full"}).value();
  }

  /// Whether this program makes the planned scans while the service carries the work.
  static bool scans_here(Program& program, KeepingService& service) {
    // Lifts the planned death and a refusal of status, because the link has to reach the service
    // to become delegated. Callers also rely on this to let the program run on undisturbed
    // afterwards.
    service.dies_before = service.dies_after = std::nullopt;
    service.refused.erase("status");
    // The deleter does nothing: the service belongs to the test, and the link must not destroy it.
    ServiceLink link(std::shared_ptr<Ipc>(&service, [](Ipc*) {}), true);
    link.refresh();
    EXPECT_TRUE(link.delegated());
    return program.schedule.runs_here(link);
  }

  /// Every quarantined file is somewhere, and one side makes the planned scans.
  static void expect_all_is_there(const std::filesystem::path& folder, KeepingService& service,
                                  const std::string& about) {
    Program program(folder);
    for (const std::string id : {"a", "b"}) {
      EXPECT_TRUE(program.vault.has_file(id) || service.quarantined.contains(id)) << about;
    }
    EXPECT_EQ(program.store->threat_log_rows(db::ThreatFilter::Everything, 100)->size(), 5u) << about;
    // Unequal means exactly one of the two: with both, a planned scan would run twice, with
    // neither it would not run.
    EXPECT_NE(scans_here(program, service), service.has_schedule) << about;
  }
};

TEST_F(Moving, NothingIsLostWheneverTheProgramDies) {
  const auto tidy = [](Program& program, Ipc& service, times::Time now) {
    return tidy_old_vault(*program.store, program.vault, service, now);
  };
  const times::Time now = times::now();
  // Only an upper bound. The first run that ends without dying lowers it to the real number of
  // requests, which ends the loop: with 12 requests, at goes from 0 to 11 with a death each time,
  // and 12 runs through.
  std::size_t requests = 100;
  for (std::size_t at = 0; at < requests; ++at) {
    for (const bool before : {true, false}) {
      const std::string about = fmt::format("{} {}", before ? "before" : "after", at);
      PrivateFolder folder;
      fill(folder.path());
      // Declared outside live() because it has to outlast the program that dies and meet the next
      // one.
      KeepingService service;
      (before ? service.dies_before : service.dies_after) = at;
      // One whole life of the program: move, tidy at once, when nothing may be removed yet, and
      // tidy again 14 days later, when the old vault goes.
      const auto live = [&] {
        Program program(folder.path());
        EXPECT_TRUE(program.move(service)->finished) << about;
        EXPECT_EQ(tidy(program, service, now)->removed, 0u);
        tidy(program, service, now + 14 * 24h).value();
      };
      try {
        live();
        requests = std::min(requests, service.asked.size());
      } catch (const KeepingService::ProgramDies&) {
        // Right after a death both sides may have the schedule, for instance when the answer to
        // import_schedule was lost, so one is enough here. The call to scans_here() comes first
        // and clears the planned death; the live() below therefore runs to its end.
        EXPECT_TRUE(scans_here(*std::make_unique<Program>(folder.path()), service) || service.has_schedule)
            << about;
        live();
      }
      expect_all_is_there(folder.path(), service, about);
      // Five threats and one scan; a row sent twice in different words would make it more.
      EXPECT_EQ(service.rows.size(), 6u) << about;
      EXPECT_THAT(service.quarantined, testing::SizeIs(2)) << about;
      EXPECT_FALSE(std::filesystem::exists(folder.path() / "quarantine_vault")) << about;

      service.asked.clear();
      // A program started after the move knows from its own folder that nothing is left to do, and
      // does not even ask.
      EXPECT_TRUE(Program(folder.path()).move(service)->finished);
      EXPECT_THAT(service.asked, IsEmpty()) << "it moves once";
    }
  }
  // Shows that the loop met real requests; a move that asked nothing would pass the checks on
  // dying without testing them.
  EXPECT_GT(requests, 8u);
}

TEST_F(Moving, WhatIsRefusedStaysHereAndTheMoveEnds) {
  // The last two words are no operations but choose a mood: everything is refused, or everything
  // but status needs an administrator.
  for (const std::string op : {"import_quarantine", "import_threats", "import_scans", "import_schedule",
                               "import_stats", "import_done", "everything", "admin"}) {
    PrivateFolder folder;
    fill(folder.path());
    KeepingService service;
    service.refused.insert(op);
    if (op == "everything") service.mood = KeepingService::Mood::Refuses;
    if (op == "admin") service.mood = KeepingService::Mood::WantsAdmin;
    auto last_run = std::make_unique<Program>(folder.path());
    Program& program = *last_run;
    // Two tries end unfinished in the hope of a better answer; the third gives up on what is
    // refused and closes the move, so a lasting refusal cannot keep it open.
    EXPECT_FALSE(program.move(service)->finished) << op;
    EXPECT_FALSE(program.move(service)->finished) << op;
    EXPECT_TRUE(program.move(service)->finished) << op;
    // Each try that gets to the end sends import_stats again. If the end itself is refused, all
    // three tries get there; if an earlier step is refused, only one does.
    const bool is_at_the_end = op == "import_stats" || op == "import_done";
    EXPECT_EQ(std::ranges::count(service.asked, "import_stats"), is_at_the_end ? 3 : 1) << op;
    // Tidying has to ask the service what it holds, which the moods for everything and admin would
    // prevent.
    service.mood = KeepingService::Mood::Well;
    EXPECT_EQ(tidy_old_vault(*program.store, program.vault, service, times::now())->kept, 0u);
    const Tidied tidied =
        tidy_old_vault(*program.store, program.vault, service, times::now() + 15 * 24h).value();
    // What the service did not take stays in the vault. If import_quarantine is refused it has
    // none of the two files and both are kept; if import_threats is refused it has both and none
    // is kept.
    EXPECT_EQ(tidied.kept, 2 - service.quarantined.size()) << op;
    // Ends this program before expect_all_is_there() opens the same folder with a new one.
    last_run.reset();
    expect_all_is_there(folder.path(), service, op);
  }
}

TEST_F(Moving, WhatIsTooLargeToSendIsLeftBehind) {
  PrivateFolder folder;
  Program program(folder.path());
  program.store->insert_threat({.id = "large", .name = std::string(50'000, 'x')}, "usb", "reported").value();
  KeepingService service;
  // An oversized row is counted and skipped; it does not make the move fail.
  EXPECT_EQ(program.move(service)->left_behind, 1u);
  EXPECT_THAT(service.rows, IsEmpty());
}

TEST_F(Moving, WhatTheServiceDoesNotHaveIsHandedOverOnce) {
  PrivateFolder folder;
  Program program(folder.path());
  KeepingService service;
  const auto find = [&](const std::string& id, std::size_t size = 1) {
    files::replace(folder.path() / id, id).value();
    program.store
        ->insert_threat({.id = id,
                         .name = std::string(size, 'x'),
                         .path = folder.path() / id,
                         .detected_at = times::rfc3339(times::now())},
                        "scan:quick", "reported")
        .value();
  };
  const auto hand_over = [&] {
    // A new object under the same name each time, so what was handed over has to be remembered in
    // the store, not in memory.
    db::Remembered known(program.store, "known");  // the program starts anew each time
    return hand_over_findings(*program.store, known, service).ok();
  };
  find("moved");
  EXPECT_TRUE(program.move(service)->finished);
  find("since the move");
  service.asked.clear();
  EXPECT_TRUE(hand_over());
  // The first time, the service is asked what it already has, so only the finding made since the
  // move is sent.
  EXPECT_THAT(service.asked, ElementsAre("detections", "import_threats"));
  EXPECT_THAT(service.rows, UnorderedElementsAre(HasSubstr("moved"), HasSubstr("since the move")));

  service.asked.clear();
  // With the rows gone, anything sent a second time would show up below.
  service.rows.clear();
  find("meanwhile");
  find("too large", 50'000);
  service.mood = KeepingService::Mood::Silent;
  EXPECT_FALSE(hand_over());
  service.mood = KeepingService::Mood::Well;
  EXPECT_TRUE(hand_over());
  EXPECT_TRUE(hand_over());
  EXPECT_THAT(service.rows, ElementsAre(HasSubstr("meanwhile")));
  // One request in all: the silent try was not noted, the next one sent the finding, and the last
  // had nothing new. The list of detections is not fetched again, and the oversized row does not
  // block the others.
  EXPECT_THAT(service.asked, ElementsAre("import_threats"));
}

TEST_F(Moving, AFileWithAnOddNameStays) {
  PrivateFolder folder;
  Program program(folder.path());
  // The byte FC on its own is not valid UTF-8, while a Linux file name may contain it. The item is
  // left behind rather than sent under a changed name.
  quarantine(program, folder.path(), "odd", "M\xFCller.exe");
  KeepingService service;
  EXPECT_EQ(program.move(service)->left_behind, 1u);
  EXPECT_THAT(service.quarantined, IsEmpty());
}

TEST_F(Moving, AVaultThatCantBeReadLosesNothing) {
  PrivateFolder folder;
  fill(folder.path());
  KeepingService service;
  Program program(folder.path());
  program.move(service).value();
  const times::Time now = times::now();
  tidy_old_vault(*program.store, program.vault, service, now).value();
  // A link that leads to itself fails for everybody, even for an administrator.
  const auto vault = folder.path() / "quarantine_vault";
  std::filesystem::rename(vault, folder.path() / "aside");
  std::filesystem::create_symlink(vault, vault);
  // The vault has to count as unreadable, not as empty: otherwise the records of both files would
  // be dropped while the files still exist.
  EXPECT_FALSE(tidy_old_vault(*program.store, program.vault, service, now + 15 * 24h).ok());
  EXPECT_EQ(program.store->get_quarantine_items()->size(), 2u);
}

/// Who protects while the service comes and goes.
class FollowingTheService : public PrivateEngines {
 protected:
  void SetUp() override {
    engines_.link = std::make_shared<ServiceLink>(service_, true);
    // Replaces the real quarantine: the file is deleted and its name noted, which the test later
    // compares with the files it wrote. The set is locked because findings can come from other
    // threads.
    engines_.services.quarantine = [this](const types::Detection& found, auto) {
      std::filesystem::remove(found.file);
      found_.lock_anyway()->insert(found.file.filename());
      return true;
    };
  }
  // Gives 0 up to below - 1, so random(3) is 0, 1 or 2; below must be at least 1. The fixed seed
  // repeats the same choices on each run.
  int random(int below) { return std::uniform_int_distribution(0, below - 1)(random_); }

  const std::shared_ptr<KeepingService> service_ = std::make_shared<KeepingService>();
  Locked<std::set<std::string>> found_;
  std::mt19937 random_{7};
  bool last_ = false;
};

TEST_F(FollowingTheService, ExactlyOneSideProtectsAndNoFileIsMissed) {
  using Mood = KeepingService::Mood;
  constexpr int kPasses = 500;
  const auto handover = std::make_shared<Handover>(
      Choices(engines_, service_, [] { return std::optional(updates::Choice{.automatic = true}); }),
      std::make_shared<ScanSchedule>(store_), engines_, service_);
  TestClock clock;
  std::stop_source stop;
  std::set<std::string> ours;
  int changes = 0;

  const auto happens = [&](int pass) {
    const bool was_ours = watches();
    // The file is written only while this program watches, and before the changes below, so a
    // handover may follow at once. The file must be found even then.
    if (was_ours && random(2) == 0) {
      const std::string name = fmt::format("file{}.com", pass);
      std::ofstream(events_->folder() / name) << eicar();
      ours.insert(name);
    }
    for (int i = random(6); i > 0; --i) {
      const int what = random(3);
      // Half of the draws give Well outright and the other half pick among all four moods, so Well
      // comes up 5 times in 8 and each other mood once in 8.
      if (what == 0) service_->mood = random(2) == 0 ? Mood::Well : Mood(random(4));
      if (what == 1) engines_.link->call({"clear_cache"}).ignore();  // renews the status too
      if (what == 2) engines_.switch_module("usb-guard", random(3) != 0).ignore();
    }
  };
  const auto check = [&](int pass) {
    // These are the two moods in which status gets a proper answer.
    const bool service_protects = service_->mood == Mood::Well || service_->mood == Mood::WantsAdmin;
    ASSERT_EQ(watches(), !service_protects) << pass;
    // Index 2 has to be the usb-guard that happens() switches.
    const bool is_on = state_->protection.lock_anyway()->modules[2].enabled;
    ASSERT_EQ(guards_usb(), is_on && !service_protects) << pass;
    // Counts how often protection has changed sides since the last check.
    changes += std::exchange(last_, service_protects) != service_protects;
  };
  for (int pass = 1; pass <= kPasses; ++pass) {
    // Changes come at 5 s, 15 s and so on, checks at 11 s, 21 s and so on: each change has 6
    // seconds of the test's clock to take effect.
    clock.in(pass * 10s - 5s, [&, pass] { happens(pass); });
    clock.in(pass * 10s + 1s, [&, pass] { check(pass); });
  }
  clock.in(kPasses * 10s + 2s, [&] { stop.request_stop(); });
  engines_.follow_switches();
  // Runs on this thread until the stop at 5002 s, one second after the last check.
  follow_service(
      engines_, [&] { Handover::go_on(handover, tasks_); }, clock, stop.get_token());

  // These two make sure the random choices really led to many handovers and many files.
  EXPECT_GT(changes, 50);
  EXPECT_GT(ours.size(), 50u);
  const auto missed = [&] {
    std::set<std::string> missed;
    std::ranges::set_difference(ours, *found_.lock_anyway(), std::inserter(missed, missed.end()));
    return missed;
  };
  // A file may be reported a little after the loop has ended, so wait before judging.
  soon([&] { return missed().empty(); });
  EXPECT_THAT(missed(), IsEmpty());
}

TEST_F(FollowingTheService, WithoutAThreadTheWorkComesBack) {
  engines_.link->refresh();
  engines_.follow_switches();
  EXPECT_FALSE(watches());
  Tasks gives_no_thread;
  // Stopped beforehand, so start_following() gets no thread to follow the service with.
  gives_no_thread.stop();
  start_following(
      engines_, [] {}, gives_no_thread);
  EXPECT_TRUE(watches());
  // The service is well and would take the work, but with nobody following it the link must not
  // give the work away again.
  engines_.link->refresh();
  EXPECT_FALSE(engines_.link->delegated());
}

}  // namespace
