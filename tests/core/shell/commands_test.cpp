/*
 * Sends commands to an app as a page would and compares the answers as text. The fixture builds an
 * app with four commands and a single grant; `call` invokes one, waits for the callback and turns
 * its result into JSON or into "failed: " with the message. The app is never run here: `invoke`
 * alone has to bring the answer.
 */
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/panic.h"
#include "shell/app.h"
#include "shell/windowless/windowless_desktop.h"

namespace {

struct Store {
  std::string name = "the store";
};

class Dispatch : public testing::Test {
 protected:
  static shell::Context context() {
    shell::Context context;
    context.window.label = "main";
    // The only grant: this plugin command, for the window "main". The commands added below are
    // called without one.
    context.authority.grant("plugin:window|hide", "main");
    return context;
  }

  static shell::Commands commands() {
    shell::Commands commands;
    // Takes its arguments by name, so their order in the JSON doesn't matter; `page` may be
    // missing or null, `limit` may not.
    commands.add("limited", [](Arg<"limit", uint32_t> limit, Arg<"page", std::optional<std::string>> page) {
      return page->value_or("none") + " " + std::to_string(limit);
    });
    commands.add("stored", [](Shared<Store> store, Arg<"suffix", std::string> suffix) -> Result<std::string> {
      if (suffix->empty()) return error::database("no suffix");
      return store->name + *suffix;
    });
    commands.add("nothing", [] {});
    commands.add("breaks", [] { panic("broken {}", 1); });
    return commands;
  }

  /// The answer as a page sees it.
  std::string call(shell::Invocation invocation) {
    // The callback may come from another thread, so the promise carries the answer over. It refers
    // to locals of this method, which therefore must not return before the answer is there.
    std::promise<std::string> answer;
    app_.invoke(std::move(invocation), [&](Result<Json> result) {
      answer.set_value(result.ok() ? json::write(*result) : "failed: " + result.error().for_person());
    });
    return answer.get_future().get();
  }
  std::string call(const std::string& command, const std::string& arguments) {
    return call({.command = command, .arguments = json::parse(arguments).value()});
  }

  shell::App app_{context(), commands(), {}, std::make_unique<shell::WindowlessDesktop>()};
};

TEST_F(Dispatch, ReadsArgumentsStrictlyAndNamesWhatIsWrong) {
  EXPECT_EQ(call("limited", R"({"limit":5,"extra":1})"), "\"none 5\"");
  EXPECT_EQ(call("limited", R"({"page":"/scan","limit":5})"), "\"/scan 5\"");
  EXPECT_EQ(call("limited", R"({"page":null,"limit":5})"), "\"none 5\"");
  EXPECT_EQ(call("limited", "{}"),
            "failed: invalid args `limit` for command `limited`: command limited missing required key limit");
  // The range is that of uint32_t, the type the command declares: -1 is refused, not wrapped round
  // to 4294967295.
  EXPECT_EQ(call("limited", R"({"limit":-1})"),
            "failed: invalid args `limit` for command `limited`: expected a whole number from 0 to "
            "4294967295, found "
            "number -1");
}

TEST_F(Dispatch, AnswersFailuresAsOneText) {
  EXPECT_EQ(call("stored", R"({"suffix":"!"})"),
            "failed: state not managed for field `Store` on command `stored`");
  // Shared state is looked up by its type when a command is called, so placing it now is enough
  // for a command registered long before.
  app_.place(std::make_shared<Store>());
  EXPECT_EQ(call("stored", R"({"suffix":"!"})"), "\"the store!\"");
  EXPECT_EQ(call("stored", R"({"suffix":""})"), "failed: Database error: no suffix");
  EXPECT_EQ(call("nothing", "{}"), "null");
  EXPECT_EQ(call("Nothing", "{}"), "failed: Command Nothing not found");
}

TEST_F(Dispatch, AFailureInsideEndsTheCommandAlone) {
  std::string seen;
  // The hook writes to a local, so the former one must be back before the test ends.
  const PanicHook before = set_panic_hook([&](const PanicInfo& info) { seen = info.text; });
  EXPECT_THAT(call("breaks", "{}"), testing::StartsWith("failed: The command failed: broken 1"));
  set_panic_hook(before);
  EXPECT_THAT(seen, testing::HasSubstr("tests/core/shell/commands_test.cpp"));
  // The same app still answers after the panic.
  EXPECT_EQ(call("nothing", "{}"), "null");
}

TEST_F(Dispatch, PagesCallOnlyWhatTheyMay) {
  const Json label = json::parse(R"({"label":"main"})").value();
  EXPECT_EQ(call({.command = "plugin:window|hide", .arguments = label}), "null");
  EXPECT_EQ(call({.command = "plugin:window|show", .arguments = label}),
            "failed: Command plugin:window|show not allowed by ACL");
  // Same command and arguments as the granted call; only the asking window differs, and the grant
  // doesn't reach it.
  EXPECT_EQ(call({.command = "plugin:window|hide", .arguments = label, .window = "other"}),
            "failed: Command plugin:window|hide not allowed by ACL");
  // "nothing" needs no grant from the app's own page, but a page from elsewhere is refused it.
  EXPECT_EQ(call({.command = "nothing", .arguments = {}, .own_page = false}),
            "failed: Command nothing not allowed by ACL");
}

}  // namespace
