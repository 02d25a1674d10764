/*
 * Lets the start's work succeed, fail or throw in an app without windows, and checks the status it
 * leaves and the window commands it causes. It also checks the sentences that tell what quitting
 * stops.
 */
#include "app/startup.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/quit.h"
#include "base/panic.h"
#include "shell/windowless/windowless_desktop.h"

namespace {

/// What the start tells the pages and the window when its work ends so.
std::string after_start(startup::Work work) {
  std::string shown;
  // Stands in for the window: each command to it arrives here as JSON and is appended in order.
  shell::App app({}, {}, {}, std::make_unique<shell::WindowlessDesktop>([&](const Json& json) {
                   shown += json::write(json);
                 }));
  app.place(std::make_shared<startup::Startup>());
  startup::begin(app, std::move(work));
  const auto startup = app.find<startup::Startup>();
  // Takes the lock anew at each look and gives it back on return, so the work can set the status
  // in between.
  const auto is_open = [&] {
    const auto status = startup->status.lock_anyway();
    return !status->ready && !status->failed;
  };
  while (is_open()) std::this_thread::yield();
  // The loop ends with the status alone, which doesn't tell whether the window commands are
  // through. So the tasks are stopped before the collected text is read.
  app.tasks().stop();
  return record::write(*startup->status.lock_anyway()) + shown;
}

TEST(Startup, TellsHowItWentAndShowsOnlyAFailure) {
  const std::string window = R"({"window":"show"}{"window":"unminimize"}{"window":"focus"})";
  EXPECT_EQ(after_start([](auto&) -> Result<> { return {}; }), R"({"ready":true,"failed":null})");
  EXPECT_EQ(after_start([](auto&) -> Result<> { return error::config("no disk"); }),
            R"({"ready":false,"failed":"no disk"})" + window);
  // The hook is replaced so that the throw below isn't reported as a real panic, and put back
  // afterwards. An int carries no message, hence the general sentence.
  const PanicHook before = set_panic_hook([](const PanicInfo&) {});
  EXPECT_EQ(after_start([](auto&) -> Result<> { throw 5; }),
            R"({"ready":false,"failed":"an unexpected error"})" + window);
  set_panic_hook(before);
}

TEST(Quitting, SaysWhatStops) {
  EXPECT_EQ(quit::what_stops({.service_carries_the_work = false, .company_watches = true}),
            "Quelvane's protection stops until it is opened again, real-time protection included. Your "
            "company's console "
            "will not hear from this computer until then.");
  EXPECT_EQ(quit::what_stops({.service_carries_the_work = true, .company_watches = false}),
            "Ransomware Alert and Webcam Alert stop until Quelvane is opened again. Real-time protection, "
            "USB Guard and "
            "Process Monitor keep running in the background.");
}

}  // namespace
