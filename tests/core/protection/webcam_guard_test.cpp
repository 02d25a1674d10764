/*
 * Checks how uses of camera and microphone are judged, counted as new and dated, first with fixed
 * values for single functions. The last test then runs a whole guard on a private store with a
 * made-up source of uses. It waits for the events, stops the guard and compares what the events,
 * the alerts and the allowed list hold.
 */
#include "protection/monitors/webcam_guard.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "private_store.h"
#include "soon.h"

namespace {

using namespace std::chrono_literals;
using monitors::Device;
using monitors::DeviceUse;
using testing::ElementsAre;
using testing::SizeIs;

TEST(DeviceUses, WhoMayWatch) {
  // Case does not matter, and a path counts by its file name: Zoom.exe matches "zoom" without its
  // ending, while Meet does not match "meet.exe".
  const std::set<std::string> allowed = {"zoom", "meet.exe", "some.package_1"};
  const struct {
    const char* app;
    bool is_allowed;
  } cases[] = {
      {R"(C:\Program Files\Zoom\bin\Zoom.exe)", true},
      {R"(C:\Meet.exe)", true},
      {R"(C:\Meet)", false},
      {R"(C:\Teams.exe)", false},  // anybody can take that name
      {"Some.Package_1", true},
      {"MicrosoftTeams_8wekyb3d8bbwe", true},
      {"microsoftteams", false},
      {"microsoftteams_other", false},
  };
  for (const auto& [app, is_allowed] : cases)
    EXPECT_EQ(monitors::is_allowed(allowed, app), is_allowed) << app;
  EXPECT_EQ(monitors::display_name(cases[0].app), "Zoom.exe");
  EXPECT_EQ(monitors::display_name("microsoft.windowscamera_8wekyb3d8bbwe"), "microsoft.windowscamera");
  EXPECT_THAT(monitors::expected_names(), SizeIs(19));
}

TEST(DeviceUses, NewOnesAreToldOnce) {
  monitors::SessionTracker sessions;
  const auto fresh = [&](uint64_t start, uint64_t stop) {
    return !sessions.observe({{"a", start, stop}}).empty();
  };
  EXPECT_FALSE(fresh(5, 6));  // over before anybody looked
  EXPECT_FALSE(fresh(5, 6));
  // A stop of 0 means that the use still goes on. The 7 that ends at 8 is the same use, so it is
  // not told again.
  EXPECT_TRUE(fresh(7, 0));
  EXPECT_FALSE(fresh(7, 8));
  EXPECT_FALSE(fresh(0, 0));
  EXPECT_TRUE(fresh(9, 10));
  EXPECT_THAT(monitors::SessionTracker().observe({{"a", 5, 0}, {"b", 5, 6}}), SizeIs(1));
}

TEST(DeviceUses, CountFromTheYear1601) {
  // Ticks last 100 nanoseconds, so the final 10 make the one microsecond in the expected text.
  EXPECT_EQ(times::rfc3339(monitors::start_of({.last_start = 133'848'000'000'000'010})),
            "2025-02-23T16:00:00.000001+00:00");
  for (const uint64_t odd : {uint64_t{1}, UINT64_MAX}) {
    EXPECT_LT(times::now() - monitors::start_of({.last_start = odd}), 1min) << odd;
  }
}

using WebcamGuardTest = PrivateStore;

TEST_F(WebcamGuardTest, RemembersUsesAndTellsOfThoseNotAllowed) {
  const auto store = open();
  monitors::allowed_apps(*store).add("zoom").value();
  monitors::allowed_apps(*store).add("mine").value();
  Tasks tasks;
  monitors::WebcamGuard guard(tasks, [](Device device) -> std::vector<DeviceUse> {
    if (device == Device::Microphone) return {{R"(C:\mine.exe)", 133'848'000'000'000'000, 0, device}};
    std::vector<DeviceUse> uses;
    for (int i = 0; i < 100; ++i)
      uses.push_back({R"(C:\)" + std::to_string(i), 133'848'000'000'000'000, 0, device});
    return uses;
  });
  guard.start({.store = store}).value();
  EXPECT_TRUE(soon([&] {
    const auto events = guard.get_recent_events();
    return !events.empty() && events.back().process_name == "mine.exe";
  }));
  guard.stop();
  EXPECT_FALSE(guard.is_running());
  const auto events = guard.get_recent_events();
  // 101 uses come in, 100 from the camera and one from the microphone, but 100 events are kept.
  // The oldest, "0", has dropped out.
  ASSERT_THAT(events, SizeIs(100));
  EXPECT_EQ(record::write(events.back()),
            R"({"process_name":"mine.exe","process_id":0,"device_type":"microphone",)"
            R"("timestamp":"2025-02-23T16:00:00+00:00","allowed":true})");
  EXPECT_EQ(events.front().process_name, "1");
  // The 100 camera uses count, even the one whose event dropped out; mine.exe is allowed and adds
  // nothing.
  EXPECT_EQ(store->module_alerts()->at("webcam").count, 100);
  EXPECT_THAT(*monitors::allowed_apps(*store).all(), ElementsAre("mine"));  // a name alone vouches for nobody
}

}  // namespace
