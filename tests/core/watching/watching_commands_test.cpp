/*
 * Runs the page's commands the way the app does, by name with JSON arguments, and compares the
 * JSON or the error message that comes back. The fixture gives each test a store, a client and a
 * scripted protection service, and keeps the undo file in a private folder. A test first scripts
 * the service's answers with link, then calls a command, then looks at the store, the undo file or
 * what the service was asked. The removals themselves work on Windows only, so the tests cover the
 * refusals here and the work handed to the service.
 */
#include <gmock/gmock.h>

#include "api/client.h"
#include "base/files.h"
#include "base/logging.h"
#include "db/activity.h"
#include "fleet/status.h"
#include "platform/folders.h"
#include "private_store.h"
#include "scripted_service.h"
#include "shell/app.h"
#include "shell/windowless/windowless_desktop.h"
#include "watching/commands.h"
#include "watching/removal.h"
#include "watching/seen.h"

namespace {

using namespace watching;
using protection_service::Data;
using protection_service::Reply;
using protection_service::ServiceLink;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using Ids = std::vector<std::string>;

// Records come in two forms, as objects with named fields and as plain arrays in field order, and
// both must be read. The first also holds a field that no reader knows, "more", and fields in
// another order. The dates are out of order on purpose, so that a list sorted by date differs from
// the order in the file.
constexpr std::string_view kRecords = R"([
  {"id": "old", "kind": "proxy", "scope": "user", "title": "Old", "detail": "", "removed_at": "2025-01-01",
   "changes": [{"hive": "current_user", "key": "ENVIRONMENT", "name": "X", "change": "value", "more": 1},
               {"change": "key", "hive": "local_machine", "key": "k",
                "tree": {"values": [["v", {"kind": 1, "data": [0, 255]}]], "keys": [["k", {"values": [], "keys": []}]]}},
               {"change": "task", "path": "p", "task": {"xml": "", "logon": -1}},
               {"change": "user_proxy", "before": {"flags": 1}, "after": {"flags": 9, "server": null}}]},
  {"id": "new", "kind": "certificate", "scope": "computer", "title": "New", "detail": "", "removed_at": "2025-03-01",
   "changes": [{"change": "certificate", "hive": "current_user", "sha1": "ab", "saved": []}], "watching": true},
  ["middle", "service", "user", "Middle", "", "2025-02-01", [["certificate", 1, "ab", []]]]])";

/// The commands of the page, with a store and a service of their own.
class WatchingCommands : public PrivateStore {
 protected:
  // The data folder follows this variable, so it must be set before a command or undo_file asks
  // for the folder. It belongs to the whole process, which is why TearDown takes it back.
  void SetUp() override {
    ::setenv("XDG_DATA_HOME", folder_.path().c_str(), 1);
    add_watching_commands(commands_);
    link({});
  }
  void TearDown() override { ::unsetenv("XDG_DATA_HOME"); }

  /// Answers of a service that carries the work; without any, none does.
  void link(std::deque<Result<Reply>> replies) {
    // Asked before the status goes in front, since the list is never empty after that.
    const bool delegated = !replies.empty();
    // The refresh at the end takes this first answer, so a test's own answers are left for the
    // command it calls.
    replies.push_front(Reply(protection_service::Status{}));
    auto service = std::make_unique<ScriptedService>(std::move(replies));
    // The link owns the service. This plain pointer is taken before the move and is good only
    // until the next call of link puts another service in place.
    service_ = service.get();
    link_ = std::make_shared<ServiceLink>(std::move(service), delegated);
    link_->refresh();
  }
  // Each call builds a new App around the same store, client and link, so what one call leaves for
  // the next has to be in those or in a file. Success comes back as JSON text, "null" where there
  // is nothing to tell, and failure as its message, so that one string comparison serves both.
  std::string call(const std::string& command, Json::Object arguments = {}) {
    shell::App app{{.identifier = "quelvane.test"}, {}, {}, std::make_unique<shell::WindowlessDesktop>()};
    app.place(store_);
    app.place(client_);
    app.place(link_);
    const Result<Json> answer = commands_.find(command)->body(app, Json(std::move(arguments)));
    return answer.ok() ? json::write(*answer) : answer.error().message;
  }
  // The look finds nothing but the program itself here, so the single entry is its own line.
  Watcher own_line() {
    const Json report = json::parse(call("look_at_watchers")).value();
    const auto& watchers = *report.find("watchers")->as<Json::Array>();
    EXPECT_EQ(watchers.size(), 1u);
    return record::from_json<Watcher>(watchers[0]).value();
  }
  std::filesystem::path undo_file() {
    return platform::data_folder("quelvane.test").value() / "watching_removed.json";
  }
  void write_undo_file(std::string_view content) {
    files::create_private_folder(undo_file().parent_path()).value();
    files::replace(undo_file(), content).value();
  }

  shell::Commands commands_;
  std::shared_ptr<db::Database> store_ = open();
  const std::shared_ptr<api::ApiClient> client_ =
      api::ApiClient::make("https://service.example", std::stop_token()).value();
  std::shared_ptr<ServiceLink> link_;
  ScriptedService* service_ = nullptr;
};

TEST_F(WatchingCommands, TheProgramsOwnLineTellsWhereItReports) {
  Watcher line = own_line();
  EXPECT_EQ(line.detail, "Not signed in");
  EXPECT_THAT(line.can, EndsWith("a person's name or an email address.")) << "problems are sent, too";
  EXPECT_THAT(line.why, EndsWith("/privacy."));
  // The address is shown without its scheme, so no double slash may be left in the sentence.
  EXPECT_THAT(line.why, Not(HasSubstr("//")));

  client_->set_token("token");
  line = own_line();
  EXPECT_EQ(line.detail, "Signed in, not in a company");
  EXPECT_THAT(line.can, EndsWith("this computer's name, system version and app version."));

  // Without a token, what follows can only come from the service's answer and not from the
  // sign-in.
  client_->clear_token();
  fleet::FleetStatus member{.enrolled = true, .organization = "Acme", .shared = {"Threats", "Scans"}};
  // Holds member by reference: a change made to it between two calls shows in the next answer.
  // Each call links a new service with one answer, enough for one look.
  const auto reported = [&] {
    link({Reply(Data{record::to_json(member)})});
    return own_line();
  };
  line = reported();
  EXPECT_EQ(line.detail, "Reports to Acme's console");
  EXPECT_THAT(line.can, EndsWith("app version. It shares with Acme's console: Threats; Scans."));
  // Without a name the line falls back to a general wording, and for a member's own workspace to
  // another one.
  member.organization.reset();
  EXPECT_EQ(reported().detail, "Reports to your organisation's console");
  member.own = true;
  line = reported();
  EXPECT_EQ(line.detail, "Reports to your workspace's console");
  EXPECT_THAT(line.can, EndsWith("It shares with your workspace's console: Threats; Scans."));

  // A failed answer counts as no membership. The token is gone too, so the line is back where it
  // began.
  link({error::config("no answer")});
  EXPECT_EQ(own_line().detail, "Not signed in");
}

TEST_F(WatchingCommands, AMarkOutlivesTheProgram) {
  const auto mark = [&](const std::string& id, bool known) {
    return call("set_watcher_known", {{"id", id}, {"knownNow", known}});
  };
  // An id has small letters and no spaces, and is neither empty nor longer than 120 characters.
  // One of 121 is refused.
  for (const std::string& id :
       {std::string("Upper"), std::string("a b"), std::string(), std::string(121, 'a')})
    EXPECT_EQ(mark(id, true), "Not an item on this page");
  // A refused mark does not even write an empty list.
  EXPECT_EQ(store_->get_setting("watching_known").value(), std::nullopt);

  EXPECT_EQ(mark("this-app", true), "null");
  // The store is let go before it is opened again, so that the mark has to come from the file and
  // not from memory.
  store_.reset();
  store_ = open();
  EXPECT_TRUE(own_line().known);
  Ids many;
  // Fills the list to its limit of 500, with id-0 as the oldest. Marking id-0 again moves it to
  // the end instead of adding it twice, which leaves id-1 in front. The mark for "new" makes 501,
  // so id-1 drops out, id-2 is first, id-0 is at 498 and "new" at 499.
  for (int id = 0; id < 500; ++id) many.push_back("id-" + std::to_string(id));
  store_->set_setting("watching_known", record::write(many)).value();
  mark("id-0", true);
  mark("new", true);
  const auto known = store_->get_list<std::string>("watching_known").value();
  EXPECT_EQ(known.size(), 500u);
  EXPECT_EQ(known.front(), "id-2");
  EXPECT_EQ(known[498], "id-0");
  EXPECT_EQ(known.back(), "new");
  // The list written above replaced the one with the mark for the program's own line.
  EXPECT_FALSE(own_line().known);
}

TEST_F(WatchingCommands, AMarkThatCannotBeStoredChangesNothing) {
  call("set_watcher_known", {{"id", "a"}, {"knownNow", true}});
  // With the table renamed the store can neither read nor write the marks. The command has to pass
  // the error on, and the list has to be as before once the table is back.
  file().run("ALTER TABLE settings RENAME TO hidden").value();
  EXPECT_THAT(call("set_watcher_known", {{"id", "b"}, {"knownNow", true}}), HasSubstr("settings"));
  file().run("ALTER TABLE hidden RENAME TO settings").value();
  EXPECT_EQ(store_->get_setting("watching_known").value(), R"(["a"])");
}

TEST_F(WatchingCommands, WhatWasRemovedIsListedNewestFirst) {
  // No undo file exists yet, and that is an empty list rather than an error.
  EXPECT_EQ(call("removed_leftovers"), "[]");
  write_undo_file(kRecords);
  // The records keep the order of the file here; only the command sorts them. The key is written
  // ENVIRONMENT in capitals, so the comparison must ignore case.
  EXPECT_TRUE(read_removed(undo_file())[0].is_environment());
  EXPECT_FALSE(read_removed(undo_file())[1].is_environment());

  // Dated between "middle" and "new", so it lands in second place only if the service's records
  // and the program's own are sorted together.
  const RemovedView service{
      .id = "service", .kind = LeftoverKind::Task, .removed_at = "2025-02-02", .undo = Admin{}};
  link({Reply(Data{record::to_json(std::vector{service})})});
  const auto items = record::read<std::vector<RemovedView>>(call("removed_leftovers")).value();
  Ids ids;
  for (const RemovedView& item : items) ids.push_back(item.id);
  EXPECT_THAT(ids, ElementsAre("new", "service", "middle", "old"));
  EXPECT_EQ(record::write(items[0]),
            R"({"id":"new","kind":"certificate","title":"New","detail":"","removed_at":"2025-03-01",)"
            R"("undo":{"by":"here"},"watching":true})");

  // A service that does not answer must not hide the three records of the program's own file.
  link({error::config("no answer")});
  EXPECT_EQ(record::read<std::vector<RemovedView>>(call("removed_leftovers"))->size(), 3u);

  EXPECT_EQ(call("undo_leftover_removal", {{"id", "old"}}),
            "What's Watching puts things back on Windows only.");
  // A refused undo leaves the file byte for byte as it was, with its unknown field and its array
  // form.
  EXPECT_EQ(files::read(undo_file(), 1 << 20).value(), kRecords);
}

TEST_F(WatchingCommands, AnUndoFileThatCannotBeReadIsEmptyAndTheLogSaysSo) {
  std::vector<std::string> log;
  const auto before = logging::configure(
      {.outputs = {[&](const logging::Record& record) { log.push_back(record.message); }}});
  // A missing file is the usual state before the first removal and is not worth a line in the log.
  EXPECT_THAT(read_removed(undo_file()), IsEmpty());
  EXPECT_THAT(log, IsEmpty());

  // Stops inside the list of changes, so that each content below can end it in its own way: a
  // missing detail, a null for a flag, an unknown change or hive, a field given twice, a byte of
  // 256, or a text where bytes belong. One bad record makes the whole file count as empty.
  const std::string start =
      R"([{"id":"a","kind":"proxy","scope":"user","title":"t","removed_at":"1","changes":[)";
  for (const std::string& content : {
           std::string(),
           std::string(kRecords) + "x",
           start + "]}]",
           start + R"(],"detail":"d","watching":null}])",
           start + R"({"change":"secret"}],"detail":"d"}])",
           start + R"({"change":"shortcut","path":"p","kept":"k","change":"shortcut"}],"detail":"d"}])",
           start + R"({"change":"certificate","hive":"secret","sha1":"","saved":[]}],"detail":"d"}])",
           start +
               R"({"change":"certificate","hive":"current_user","sha1":"","saved":[256]}],"detail":"d"}])",
           start +
               R"({"change":"certificate","hive":"current_user","sha1":"","saved":"secret"}],"detail":"d"}])",
       }) {
    write_undo_file(content);
    // Emptied for each content, so that exactly one message is expected every time.
    log.clear();
    EXPECT_THAT(read_removed(undo_file()), IsEmpty()) << content;
    EXPECT_THAT(log, ElementsAre(HasSubstr("undo file"))) << content;
    // The message may say that the file is unreadable but must not quote from it.
    EXPECT_THAT(log, ElementsAre(Not(HasSubstr("secret")))) << content;
  }
  // The output writes to the local log above, so the former settings must be back before that goes
  // out of scope.
  logging::configure(before);
}

TEST_F(WatchingCommands, RefuseWhatOnlyWindowsDoes) {
  const auto ids = [](std::size_t count) { return Json(Json::Array(count, Json("id"))); };
  for (const char* command : {"remove_watchers", "remove_leftovers"}) {
    // A list holds 1 to 50 ids, and a single bad one refuses them all: "ok" is not tried when "No"
    // stands beside it.
    for (const Json& list : {ids(0), ids(51), Json(Json::Array{"ok", "No"})})
      EXPECT_EQ(call(command, {{"ids", list}}), "Those are not items on this page.");
  }
  // The refusals keep the order of the request, b before a, and each id has its own reason.
  EXPECT_EQ(call("remove_leftovers", {{"ids", Json::Array{"b", "a"}}}),
            R"({"removed":[],"not_removed":[)"
            R"({"id":"b","why":"What's Watching removes what is left behind on Windows only."},)"
            R"({"id":"a","why":"What's Watching removes what is left behind on Windows only."}]})");
  EXPECT_EQ(
      call("remove_watchers", {{"ids", ids(1)}}),
      R"({"removed":[],"not_removed":[{"id":"id","why":"What's Watching removes things on Windows only."}]})");
  // At 120 characters the id passes the check and meets the refusal for the platform; at 121 the
  // check itself refuses it. The check on ids therefore comes first.
  EXPECT_EQ(call("close_watcher", {{"id", std::string(120, 'a')}}),
            "What's Watching closes programs on Windows only.");
  EXPECT_EQ(call("close_watcher", {{"id", ""}}), "That is not an item on this page.");
  EXPECT_EQ(call("undo_leftover_removal", {{"id", std::string(121, 'a')}}),
            "That is not an item on this page.");
  // An id that is not in the program's own undo file is taken for one of the service's, and no
  // service carries the work here.
  EXPECT_THAT(call("undo_leftover_removal", {{"id", "unknown"}}),
              HasSubstr("The protection service is not running"));
  // Nothing was removed or put back, so the activity log has no entry.
  EXPECT_THAT(store_->activity_log(9).value(), IsEmpty());
}

TEST_F(WatchingCommands, TheServiceRemovesWhatIsTheComputers) {
  const auto watcher = [](const char* id, const Removal& removal) {
    return Watcher{.id = id, .verdict = Verdict::NotSafe, .title = "T", .removal = removal};
  };
  const std::vector<Watcher> now = {watcher("theirs", Admin{}), watcher("changed", Admin{}),
                                    watcher("ours", Here{})};
  // "changed" is left out of what was shown last, so it counts as changed since then and must not
  // be removed.
  seen::remember({now[0], now[2]});
  const auto outline = [](const Removing& removing) {
    Ids ids;
    for (const RemovedView& item : removing.removed)
      ids.push_back("removed " + item.id + json::write(record::to_json(item.undo)));
    for (const NotRemoved& item : removing.not_removed) ids.push_back(item.id);
    return ids;
  };
  // Without a service that carries the work nothing is removed.
  const Ids all = {"changed", "theirs", "ours"};
  EXPECT_THAT(outline(remove_watchers(*store_, *link_, all, now)), ElementsAre("ours", "changed", "theirs"));

  // The service answers with a record that still holds its changes. The page gets it without them,
  // marked as one that an administrator undoes.
  link({Reply(
      Data{json::parse(R"({"removed":[{"id":"theirs","kind":"proxy","scope":"computer","title":"Their proxy",
                                  "detail":"","removed_at":"","changes":[]}],"not_removed":[]})")
               .value()})});
  EXPECT_THAT(outline(remove_watchers(*store_, *link_, all, now)),
              ElementsAre(R"(removed theirs{"by":"admin"})", "ours", "changed"));
  // Only "theirs" reaches the service. "changed" differs from the last look, and "ours" is the
  // program's own to remove, which fails on this platform.
  EXPECT_THAT(service_->asked, HasSubstr(R"({"op":"watchers_remove","ids":["theirs"]})"));

  const RemovedView back{
      .id = "theirs", .kind = LeftoverKind::Proxy, .title = "Their proxy", .watching = true};
  // The id is not in the program's own undo file, so the service is asked and its answer is handed
  // on as it is.
  link({Reply(Data{record::to_json(back)})});
  EXPECT_EQ(call("undo_leftover_removal", {{"id", "theirs"}}), record::write(back));
  const auto activity = store_->activity_log(9).value();
  // One removal and one undo succeeded, newest first. The refused items and the whole first
  // attempt left no entry.
  ASSERT_EQ(activity.size(), 2u);
  EXPECT_EQ(activity[0].kind, "watcher.restored");
  EXPECT_EQ(activity[1].kind, "watcher.removed");
  EXPECT_EQ(activity[1].status, "proxy");
  EXPECT_EQ(activity[1].message, "Their proxy");
}

}  // namespace
