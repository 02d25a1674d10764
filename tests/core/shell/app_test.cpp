/*
 * Checks how a program starts, runs and ends, without any window. Each test hands `run` a set-up
 * function; `run` builds the app on a windowless desktop, runs it to its end and gives back the
 * exit code. What happens meanwhile lands in locals that the set-up captures by reference, read
 * once `run` is back.
 */
#include "shell/app.h"

#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/panic.h"
#include "shell/windowless/windowless_desktop.h"

namespace {

int run(std::function<Result<>(shell::App&)> set_up) {
  shell::App app({}, {}, {.set_up = std::move(set_up)}, std::make_unique<shell::WindowlessDesktop>());
  return app.run();
}

TEST(App, AFailedSetUpEndsTheProgramAndIsReported) {
  std::string seen;
  const PanicHook before = set_panic_hook([&](const PanicInfo& info) { seen = info.text; });
  EXPECT_EQ(run([](auto&) -> Result<> { return error::config("no tray"); }), 101);
  set_panic_hook(before);
  EXPECT_THAT(seen, testing::StartsWith("Failed to setup app: no tray"));
}

TEST(App, WhoeverWaitsForAPersonHearsNoWhenTheProgramEnds) {
  // Starts as true, so that only a "no" that really arrived can make the last check pass.
  bool late_answer = true;
  const auto ask = [](shell::App& app) {
    std::promise<bool> answer;
    app.desktop().ask({}, [&](bool given) { answer.set_value(given); });
    return answer.get_future().get();
  };
  const int code = run([&](shell::App& app) {
    return app.tasks().run([&] {
      app.exit(3);
      // Asked after `exit`, and `ask` blocks on its future: without an answer this task would
      // never end.
      late_answer = ask(app);
    });
  });
  EXPECT_EQ(code, 3);
  EXPECT_FALSE(late_answer);
}

TEST(App, AProgramThatAPersonQuitDoesNotComeBack) {
  const auto comes_back = [](bool quit_before) {
    bool restarting = false;
    run([&](shell::App& app) {
      return app.tasks().run([&, quit_before] {
        if (quit_before) app.exit(0);
        app.restart();
        restarting = app.is_restarting();
      });
    });
    return restarting;
  };
  EXPECT_TRUE(comes_back(false));
  EXPECT_FALSE(comes_back(true));
}

}  // namespace
