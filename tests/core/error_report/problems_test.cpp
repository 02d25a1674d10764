/*
 * Follows a problem from where it arises to the saved file. Log records, panics and reports from
 * the window become Problem values, which a Queue joins when they are alike and hands out in
 * batches. A Reporter keeps such a queue in a JSON file once init() has named the folder, and
 * merges what was recorded earlier into it. The tests of capture use the queue of the process
 * itself, which outlives a test and so is emptied first.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/tasks.h"
#include "base/text.h"
#include "base/version.h"
#include "error_report/reporter.h"
#include "error_report/window_problems.h"
#include "private_folder.h"
#include "shell/app.h"
#include "shell/windowless/windowless_desktop.h"

namespace {

using error_report::Batch;
using error_report::Level;
using error_report::Problem;
using error_report::Queue;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

Problem problem(std::string_view message, std::string_view kind = "log") {
  return Problem::make(Level::Error, kind, message);
}

/// A problem that no other one joins.
Problem distinct(int number) { return problem(std::string(static_cast<std::size_t>(number), 'x')); }

TEST(Problem, KeepsToItsLimits) {
  Problem made =
      Problem::make(Level::Warning, "a b-c_ä" + std::string(50, 'd'), std::string(2500, 'e') + " a@b.de");
  // The space, the hyphen and the "ä" are dropped from the kind, and the rest is cut to 40
  // characters: 4 for "abc_" and 36 of the 50 "d".
  EXPECT_EQ(made.kind, "abc_" + std::string(36, 'd'));
  EXPECT_EQ(made.message, std::string(2000, 'e'));
  // None of these is kept: a detail of nothing but white space, a key with capitals and a space,
  // an empty list as value, and a key of 41 characters. The record below thus has neither a detail
  // nor a context.
  made.with_detail(" \t\u2003")
      .with("Scan Type", "quick")
      .with("list", Json::Array{})
      .with(std::string(41, 'a'), 1);
  EXPECT_EQ(record::write(made), R"({"level":"warning","kind":")" + made.kind + R"(","message":")" +
                                     made.message + R"(","count":1,"last_at":")" + made.last_at +
                                     R"(","written_by":")" + std::string(kVersion) + R"("})");

  std::string wide;
  // "é" takes two bytes in UTF-8, so a limit counted in bytes would leave 100 characters and not
  // 200.
  for (int i = 0; i < 500; ++i) wide += "é";
  for (int i = 0; i < 25; ++i) made.with("fact_" + std::to_string(i), wide);
  // The context is full with 20 facts by now, and "fact_0" keeps its first value: the check below
  // still finds a text there.
  made.with("fact_0", 1);
  EXPECT_THAT(made.context, SizeIs(20));
  EXPECT_EQ(text::count_characters(*made.context["fact_0"].as<std::string>()), 200u);
}

TEST(ProblemQueue, TheSameProblemAgainJoinsTheFirst) {
  Queue queue;
  // Letter case, also that of "Ä", and numbers don't tell messages apart, so "0x1f" and "22x3" are
  // alike. "ff" without a digit stays a word of its own. Another screen or another kind also keeps
  // a problem separate, which makes four in the queue.
  queue.add(problem("Could not open ÄB at 0x1f").with_detail("first").with("a", 1).with("b", 1));
  Problem again = Problem::make(Level::Warning, "log", "could not open äb at 22x3");
  // The largest 32-bit count. Adding it to the 1 already there would wrap round to 0 if the sum
  // didn't stop at the limit.
  again.count = 4'294'967'295;
  queue.add(again.with("b", 2).with("c", 2));
  queue.add(problem("could not open äb at ff"));
  queue.add(problem("could not open äb at 1x1").on_screen("/scan"));
  queue.add(problem("could not open äb at 1x1", "panic"));

  ASSERT_THAT(queue.problems, SizeIs(4));
  const Problem& first = queue.problems[0];
  EXPECT_EQ(first.level, Level::Error);
  // The joined problem takes the newer message and newer values of the context, but keeps the
  // level and the detail of the first.
  EXPECT_EQ(first.message, again.message);
  EXPECT_EQ(first.detail, "first");
  EXPECT_EQ(first.count, 4'294'967'295) << "and not 0";
  EXPECT_THAT(first.context, ElementsAre(Pair("a", Json(1)), Pair("b", Json(2)), Pair("c", Json(2))));
}

TEST(ProblemQueue, CountsWhatItHasNoRoomFor) {
  Queue queue;
  // The texts differ in length because differing numbers would be joined. The first 30 fill the
  // queue, and the one with 30 letters is only counted.
  for (int i = 0; i < 31; ++i) queue.add(distinct(i));
  Problem many = distinct(40);
  many.count = 5;
  queue.add(many);
  // This one joins a problem already in the full queue and isn't counted as suppressed. The 6 are
  // 1 for the 31st problem and 5 for the count of many.
  queue.add(distinct(3));
  EXPECT_THAT(queue.problems, SizeIs(30));
  EXPECT_EQ(queue.suppressed, 6u);
}

TEST(ProblemQueue, GivesTheProblemsOfOneVersionAtATime) {
  Queue queue;
  for (const char* version : {"1", "2", "1"}) {
    Problem from = distinct(static_cast<int>(queue.problems.size()));
    from.written_by = version;
    queue.add(from);
  }
  queue.suppressed = 7;
  const Batch first = queue.take().value();
  // The lengths 0, 1 and 2 come from the size of the queue at the time. The batch takes the
  // version of the problem in front and passes over the one from version "2", which stays for the
  // next batch.
  EXPECT_THAT(first.problems, ElementsAre(Field(&Problem::message, ""), Field(&Problem::message, "xx")));
  EXPECT_EQ(first.suppressed, 7u);
  EXPECT_EQ(first.version, "1");
  EXPECT_EQ(queue.take()->version, "2");
  EXPECT_FALSE(queue.take());

  // A count of suppressed problems is worth a batch even when no problem waits. It then goes under
  // the version that is running.
  queue.suppressed = 5;
  EXPECT_EQ(queue.take()->version, kVersion);
}

class ProblemFile : public testing::Test {
 protected:
  std::filesystem::path path() const { return folder_.path() / "error-reports.json"; }
  std::string content() const { return files::read(path(), 1'000'000).value(); }
  Queue saved() const { return record::read<Queue>(content()).value(); }

  PrivateFolder folder_;
  error_report::Reporter reporter_;
};

TEST_F(ProblemFile, KeepsWhatWaitsBetweenTwoRuns) {
  // Recorded before there is a file, so the problem must wait in memory until init() saves it.
  reporter_.record(problem("early 1"));
  reporter_.init(folder_.path());
  reporter_.record(problem("late"));

  error_report::Reporter next;
  next.record(problem("early 2"));
  next.init(folder_.path());
  Batch batch = next.take().value();
  // take() empties the file at once, so the batch exists only in memory until it is put back.
  EXPECT_EQ(content(), R"({"problems":[],"suppressed":0})");
  EXPECT_THAT(batch.problems,
              ElementsAre(Field(&Problem::message, "early 2"), Field(&Problem::message, "late")));
  // "early 1" from the file and "early 2" from memory differ only in their number. They join in
  // the older one's place, under the newer message.
  EXPECT_EQ(batch.problems[0].count, 2u);

  next.record(problem("new"));
  next.record(problem("LATE"));
  // What is put back goes in front of what came meanwhile. "late" and "LATE" join to a count of 2,
  // and "new" moves to the end.
  next.put_back(std::move(batch));
  EXPECT_THAT(saved().problems, ElementsAre(Field(&Problem::count, 2u), Field(&Problem::count, 2u),
                                            Field(&Problem::message, "new")));
}

TEST_F(ProblemFile, DropsWhatIsOldOrCameOfTheUpdate) {
  using namespace std::chrono_literals;
  struct Case {
    std::string message;
    std::string kind;
    std::string written_by;
    std::chrono::seconds ago;
  };
  Queue queue;
  // A problem older than a week is dropped. One of kind "service_no_answer" from another version
  // is dropped if it is 120 s old, but kept at 310 s or when its time lies in the future. From the
  // running version it is kept at 120 s too.
  for (const auto& [message, kind, written_by, ago] : std::vector<Case>{
           {"eight days old", "log", "1", 8 * 24h},
           {"not yet a week old", "log", "1", 7 * 24h - 1min},
           {"of the update", "service_no_answer", "1", 120s},
           {"of this version", "service_no_answer", std::string(kVersion), 120s},
           {"before the update", "service_no_answer", "1", 310s},
           {"of a wrong clock", "service_no_answer", "1", -1h},
       }) {
    Problem earlier = problem(message, kind);
    earlier.written_by = written_by;
    earlier.last_at = times::rfc3339_seconds(times::now() - ago);
    queue.add(earlier);
  }
  queue.add(problem("of no time"));
  // Set in the queue itself, after the problem was added. A time that can't be read has the
  // problem dropped.
  queue.problems.back().last_at = "yesterday";
  std::ofstream(path()) << record::write(queue);

  reporter_.init(folder_.path());
  EXPECT_THAT(saved().problems, ElementsAre(Field(&Problem::message, "not yet a week old"),
                                            Field(&Problem::message, "of this version"),
                                            Field(&Problem::message, "before the update"),
                                            Field(&Problem::message, "of a wrong clock")));
}

TEST_F(ProblemFile, AFileThatCantBeReadCountsAsEmpty) {
  // In turn: a missing "suppressed", a file cut off, an empty file, and a problem without its
  // other fields. Nothing of them is kept, and the new problem is saved in their place.
  for (const std::string content :
       {R"({"problems":[]})", "{", "", R"({"problems":[{"kind":"log"}],"suppressed":0})"}) {
    std::ofstream(path()) << content;
    error_report::Reporter reporter;
    reporter.record(problem("new"));
    reporter.init(folder_.path());
    EXPECT_THAT(saved().problems, SizeIs(1)) << content;
  }
}

TEST_F(ProblemFile, ASaverLosesNothingWhenItStops) {
  reporter_.init(folder_.path());
  Tasks tasks;
  tasks.start("saver", [&](std::stop_token stop) { reporter_.save_in_background(stop); }).value();
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      // The numbers don't keep the messages apart, so 4 threads with 500 records each must end as
      // one problem with a count of 2000. A lost or doubled record shows in that count.
      for (int n = 0; n < 500; ++n) reporter_.record(problem("burst " + std::to_string(n)));
    });
  }
  // Clearing the vector joins the threads. The saver may be stopped only after that, or records
  // could still come in behind its last save.
  threads.clear();
  tasks.stop();
  EXPECT_THAT(saved().problems, ElementsAre(Field(&Problem::count, 2000u)));
  // With no saver running, the record has to reach the file before record() returns, since the
  // file is read right after it.
  reporter_.record(problem("after the last thread"));
  EXPECT_THAT(saved().problems, SizeIs(2));
}

/// What the process's own queue, which has no file here, was given.
class ProblemCapture : public testing::Test {
 protected:
  // Takes out what earlier tests left in the queue, which would otherwise be counted here.
  void SetUp() override { taken(); }
  static std::vector<Problem> taken() {
    auto batch = error_report::take();
    return batch ? std::move(batch->problems) : std::vector<Problem>();
  }
};

TEST_F(ProblemCapture, OwnErrorsAndToldWarningsBecomeProblems) {
  struct Case {
    logging::Level level;
    std::string target;
    std::string text;
    std::string problem;
  };
  const std::string date = "[2026-01-05][10:00:01][app_lib::fleet]";
  // The date, target and level in front are cut off only when complete, so the text without
  // "[ERROR]" stays whole. Errors count if their target is the program's own, which "sqlite"
  // isn't, except for a ransomware alert. A warning counts only if it opens with a reference in
  // capitals and has text behind it.
  for (const auto& [level, target, text, expected] : std::vector<Case>{
           {logging::Level::Error, "app_lib::fleet", date + "[ERROR] report failed",
            "error log fleet - report failed"},
           {logging::Level::Error, "app_lib", date + " report failed",
            "error log app_lib - " + date + " report failed"},
           {logging::Level::Error, "app_lib::panic", "QV-1A2B3C  x", "error panic panic QV-1A2B3C x"},
           {logging::Level::Warn, "app_lib::api::plain", "QV-1A2B3C fleet report: timed out",
            "warning reference api::plain QV-1A2B3C fleet report: timed out"},
           {logging::Level::Warn, "app_lib::api::plain", "qv-1a2b3c fleet report", ""},
           {logging::Level::Warn, "app_lib::api::plain", "QV-1A2B3C", ""},
           {logging::Level::Info, "app_lib::api::plain", "QV-1A2B3C x", ""},
           {logging::Level::Error, "app_lib::shield", "RANSOMWARE ALERT: x", ""},
           {logging::Level::Error, "sqlite", "x", ""},
       }) {
    error_report::from_log({level, target, text});
    std::string seen;
    for (const Problem& problem : taken()) {
      // Puts the fields in one line: level, kind, where, reference and message. For "QV-1A2B3C  x"
      // the reference is taken out of the text, and the spaces behind it go as well.
      seen = *record::to_json(problem.level).as<std::string>() + " " + problem.kind + " " +
             *problem.context.at("where").as<std::string>() + " " + problem.reference.value_or("-") + " " +
             problem.message;
    }
    EXPECT_EQ(seen, expected) << text;
  }
}

TEST_F(ProblemCapture, APathIsLeftOutWhereverItStands) {
  const logging::Settings before = logging::configure({.outputs = {error_report::from_log}});
  // Holds what could be mistaken for the end of a path: quotes, brackets, a colon, a comma, a line
  // break, a byte that is no UTF-8, and a space at the end.
  const std::string path = "/My: Data/Anna's \"letters\" (old),\n[path] in /x/\xff .exe ";
  // The second value is plain text, not marked as a path. It is left out all the same, because the
  // third value marks the same text as one.
  logging::error("Failed to quarantine {}: {} is called {} now", logging::Path{path}, path + "x",
                 logging::Path{path + "x"});
  logging::configure(before);
  std::vector<Problem> problems = taken();
  ASSERT_THAT(problems, SizeIs(1));
  EXPECT_EQ(problems[0].message, "Failed to quarantine [path]: [path] is called [path] now");

  const PanicHook hook = set_panic_hook(error_report::on_panic);
  try {
    // The text of a filesystem_error may name both of its paths, and nobody has marked them as
    // paths here.
    throw std::filesystem::filesystem_error("cannot rename", path, "/a/b", {});
  } catch (...) {
    report_panic();
  }
  set_panic_hook(hook);
  problems = taken();
  ASSERT_THAT(problems, SizeIs(1));
  EXPECT_THAT(problems[0].message, testing::HasSubstr("cannot rename"));
  EXPECT_THAT(problems[0].message, testing::Not(testing::HasSubstr("Anna")));
}

TEST_F(ProblemCapture, APanicTellsItsThreadAndStack) {
  const PanicHook before = set_panic_hook(error_report::on_panic);
  Tasks tasks;
  tasks.start("health-disks", [](std::stop_token) { panic("disk {} is gone", 1); }).value();
  // Stops the task before the queue is read, so the panic in its thread has been reported by then.
  tasks.stop();
  set_panic_hook(before);
  const std::vector<Problem> problems = taken();
  ASSERT_THAT(problems, SizeIs(1));
  EXPECT_EQ(problems[0].kind, "panic");
  EXPECT_THAT(problems[0].message, testing::StartsWith("disk 1 is gone"));
  EXPECT_THAT(problems[0].detail.value_or(""), testing::HasSubstr("raise"));
  EXPECT_THAT(problems[0].context, ElementsAre(Pair("thread", Json("health-disks"))));
}

TEST_F(ProblemCapture, TheWindowSendsItsOwnKindsOnly) {
  const auto sent = [](const std::string& json) {
    // value() demands that the JSON can be read. The refusal tested below comes from
    // from_window(), which gives no problem.
    const auto problem = error_report::from_window(record::read<error_report::WindowProblem>(json).value());
    if (!problem) return std::string();
    return record::write(problem->context) + *record::to_json(problem->level).as<std::string>() +
           std::to_string(problem->count) + problem->message;
  };
  EXPECT_EQ(sent(R"({"kind":"log","message":"x"})"), "");
  EXPECT_EQ(sent(R"({"kind":"script","message":" \n"})"), "");
  // An unknown level, here one with a capital, counts as "error", and a count of 0 becomes 1. The
  // spaces around the message stay.
  EXPECT_EQ(sent(R"({"kind":"script","message":" x ","level":"Warning","count":0})"), "{}error1 x ");
  // The count is cut to 10000, and the key "scanType" is left out for its capital letter.
  EXPECT_EQ(sent(R"({"kind":"screen","message":"x","level":"warning","count":123456,
                     "context":{"scanType":1,"scan_type":"full"}})"),
            R"({"scan_type":"full"}warning10000x)");
}

TEST_F(ProblemCapture, TheWindowSendsTwentyInOneCall) {
  shell::Commands commands;
  error_report::add_problem_commands(commands);
  // A copy, because the commands are moved into the app in the next statement.
  const shell::Command report = *commands.find("report_problems");
  shell::App app({}, std::move(commands), {}, std::make_unique<shell::WindowlessDesktop>());

  Json::Array problems;
  for (std::size_t i = 0; i < 25; ++i) {
    problems.push_back(
        Json::Object{{"kind", i < 5 ? "other" : "script"}, {"message", std::string(i + 1, 'x')}});
  }
  EXPECT_EQ(report.body(app, Json::Object{{"problems", problems}}).value(), Json());
  // Only the first 20 of the 25 are looked at, and the 5 of kind "other" among them use up places
  // too, which leaves 15.
  EXPECT_THAT(taken(), SizeIs(15));

  // A problem without a message makes the whole call fail, even in place 26, and none of the good
  // ones before it are recorded.
  problems.push_back(Json::Object{{"kind", "script"}});
  EXPECT_FALSE(report.body(app, Json::Object{{"problems", problems}}).ok());
  EXPECT_THAT(taken(), IsEmpty());
}

}  // namespace
