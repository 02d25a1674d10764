/*
 * Plays the protection service with scripted replies and checks what its two callers make of them.
 * The console tests pass command lines to run_if_asked and compare exit status, printed text and
 * the requests sent. The link tests call a ServiceLink, which turns replies into values or error
 * messages and keeps the last status, from which it tells the folders and whether the service
 * carries the work. Replies are used up in order, so the number and order of requests decide what
 * each check sees.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "protection_service/link.h"
#include "protection_service/terminal.h"
#include "scripted_service.h"

namespace {

using namespace protection_service;

struct Outcome {
  int status;
  std::string printed;
  std::string asked;
};

// Runs one command line against the scripted replies. The program's name goes in front because
// run_if_asked expects it there, and a status of -1 stands for no status at all, meaning that the
// words were not a switch for it to handle.
Outcome run(std::vector<std::string> arguments, std::deque<Result<Reply>> replies, Result<> approval = {}) {
  ScriptedService service(std::move(replies));
  service.approval = approval;
  arguments.insert(arguments.begin(), "quelvane");
  testing::internal::CaptureStdout();
  const std::optional<int> status = run_if_asked(arguments, service);
  return {status.value_or(-1), testing::internal::GetCapturedStdout(), service.asked};
}

TEST(ConsoleSwitches, AskTheServiceAndPrintItsAnswer) {
  const Json state = json::parse(R"({"on":false,"by":"x"})").value();
  Outcome read = run({"--network-cutoff"}, {Reply(Data{state})});
  EXPECT_EQ(read.status, 0);
  EXPECT_EQ(read.printed, "{\n  \"by\": \"x\",\n  \"on\": false\n}\n");
  EXPECT_EQ(read.asked, R"({"op":"network_cutoff"})");

  // The first reply wants an administrator. Approval succeeds by default, so the same request goes
  // out a second time, and the refusal that comes then decides the status.
  Outcome approved = run({"--web-protection", "off"}, {Reply(NeedsAdmin{"why"}), Reply(Refused{"no"})});
  EXPECT_EQ(approved.status, 1);
  EXPECT_EQ(approved.printed, "Refused: no\n");
  EXPECT_EQ(approved.asked, R"({"op":"web_protection","mode":"off"}{"op":"web_protection","mode":"off"})");

  // Here approval fails, so the single scripted reply is enough: the request is not repeated.
  Outcome declined = run({"--web-protection", "on"}, {Reply(NeedsAdmin{"why"})}, error::config("declined"));
  EXPECT_EQ(declined.printed, "Not switched: declined\n");
}

TEST(ConsoleSwitches, WithoutAServiceAndWithWrongWords) {
  // A digest has 64 hexadecimal digits. One digit fewer, or a "g" among them, ends with status 2
  // for wrong words, while the full digest gets as far as the missing service and ends with 1.
  const std::string digest(64, 'A');
  struct Case {
    std::vector<std::string> arguments;
    int status;
    std::string printed;
  };
  NoService no_service;
  // Status 2 means wrong words, 1 that the service gave no answer, and -1 that there was no switch
  // to handle. The last three cases show that a switch counts only as the first word, in full, and
  // that having no words at all is fine.
  for (const Case& expected : std::vector<Case>{
           {{"--protection-approve", digest}, 1, ""},
           {{"--protection-approve", digest.substr(1)}, 2, ""},
           {{"--protection-approve", digest.substr(1) + "g"}, 2, ""},
           {{"--uninstall-check", "x"}, 0, ""},
           {{"--network-cutoff", "uninstall"}, 0, ""},
           {{"--network-cutoff", "status", "x"},
            1,
            "The protection service did not answer: no protection service on this system yet\n"},
           {{"--network-cutoff", "release", ""}, 1, "The protection service did not answer.\n"},
           {{"--network-cutoff", "release"},
            2,
            "Give the release code your administrator read you: --network-cutoff release B3ZN-6YHF-2GLC\n"},
           {{"--network-cutoff", "Release"},
            2,
            "Not a choice: Release. Use --network-cutoff status, or --network-cutoff release <code>.\n"},
           {{"--web-protection", "ON"}, 2, "Not a mode: ON. Use --web-protection on, test, off or status.\n"},
           {{"x", "--uninstall-check"}, -1, ""},
           {{"--network"}, -1, ""},
           {{}, -1, ""},
       }) {
    std::vector<std::string> arguments = expected.arguments;
    arguments.insert(arguments.begin(), "quelvane");
    testing::internal::CaptureStdout();
    EXPECT_EQ(run_if_asked(arguments, no_service).value_or(-1), expected.status)
        << testing::PrintToString(arguments);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), expected.printed);
  }
}

TEST(ServiceLink, TellsWhatTheServiceAnswered) {
  const auto call = [](std::deque<Result<Reply>> replies) {
    ServiceLink link(std::make_unique<ScriptedService>(std::move(replies)), true);
    const auto answer = link.call<std::vector<std::string>>({"usb_trusted_drives"});
    return answer.ok() ? testing::PrintToString(*answer) : answer.error().message;
  };
  EXPECT_EQ(call({Reply(Data{json::parse(R"(["a"])").value()})}), R"({ "a" })");
  EXPECT_EQ(call({Reply(Refused{"Not now."})}), "Not now.");
  // Done carries no data, which reads as null and not as the expected list.
  EXPECT_EQ(call({Reply(Done{})}),
            "The protection service's answer could not be read: expected a list, found null");
  // After one approval a second demand for an administrator is final, and its text becomes the
  // error; the link does not go round in circles.
  EXPECT_EQ(call({Reply(NeedsAdmin{"1"}), Reply(NeedsAdmin{"2"})}), "2");
  EXPECT_EQ(call({error::config("gone")}), "The protection service did not answer: gone");
}

TEST(ServiceLink, DelegatesOnlyWhileItIsWantedAndTheServiceAnswers) {
  ServiceLink link(
      std::make_unique<ScriptedService>(std::deque<Result<Reply>>{Reply(Status{}), error::config("x")}),
      true);
  EXPECT_FALSE(link.delegated());
  link.refresh();
  EXPECT_TRUE(link.delegated());
  link.refresh();
  EXPECT_FALSE(link.delegated());

  // The first freshen takes "a" and the refresh takes "b". The two freshens after it fall within
  // two seconds of the first one and ask nothing, so "c" stays unused.
  const std::deque<Result<Reply>> replies = {Reply(Status{.folders = {"a"}}), Reply(Status{.folders = {"b"}}),
                                             Reply(Status{.folders = {"c"}})};
  ServiceLink polled(std::make_unique<ScriptedService>(replies), true);
  polled.freshen();
  EXPECT_FALSE(polled.delegated()) << "only a refresh changes who carries the work";
  polled.refresh();
  polled.freshen();
  polled.freshen();
  EXPECT_THAT(polled.folders().value(), testing::ElementsAre("b")) << "asked once in two seconds";

  ServiceLink unwanted(std::make_unique<ScriptedService>(std::deque<Result<Reply>>{}), false);
  unwanted.refresh();
  EXPECT_FALSE(unwanted.delegated());
}

/// Whatever changes while a page's question is under way has happened when the answer comes.
TEST(ServiceLink, ALateAnswerBringsNoOldStatusBack) {
  // The first request comes from refresh and the second from freshen. While the second is being
  // answered, a nested refresh makes the third and brings "now"; only then does the second return
  // "before", which the link has to drop.
  struct Slow : NoService {
    Result<Reply> ask(const Request&) override {
      if (++asked != 2) return Reply(Status{.folders = {"now"}});
      link->refresh();
      return Reply(Status{.folders = {"before"}});
    }
    ServiceLink* link = nullptr;
    int asked = 0;
  };
  // The test keeps its own hold on the service, because the service needs a pointer to the link,
  // which exists only after the service was handed to it. The pointer must be set before the
  // second request.
  const auto service = std::make_shared<Slow>();
  ServiceLink link(service, true);
  service->link = &link;
  link.refresh();
  link.freshen();
  EXPECT_EQ(service->asked, 3);
  EXPECT_THAT(link.folders().value(), testing::ElementsAre("now"));
}

}  // namespace
