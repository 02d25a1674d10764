/*
 * Checks the steps between finding things and showing or removing them. The function complete
 * decides how each watcher goes, applies the marks, sorts both lists and drops repeated entries.
 * Then removal_of and as_leftover judge a single thing by its place. Last come the rules by which
 * seen tells whether a watcher is still what the last look showed, a memory shared by the whole
 * process that remember has to fill first.
 */
#include <gmock/gmock.h>

#include "watching/look.h"
#include "watching/removal_rules.h"
#include "watching/seen.h"

namespace {

using namespace watching;
using testing::ElementsAre;
using testing::HasSubstr;
using Ids = std::vector<std::string>;

std::string show(const std::optional<Removal>& removal) {
  return removal ? json::write(record::to_json(*removal)) : "none";
}

Watcher watcher(std::string id, Verdict verdict = Verdict::NotSafe, std::optional<Place> place = {},
                std::optional<Removal> removal = {}) {
  return {.id = std::move(id),
          .area = Area::Browsers,
          .verdict = verdict,
          .title = "T",
          .removal = removal,
          .place = std::move(place)};
}

// The last value tells whether a place is machine-wide. The policy is not, yet it takes an
// administrator, because policies do so wherever they stand.
const Place kMachineWide = {RegistryKey{"Software\\X", true}};
const Place kPolicy = {RegistryValues{{{"SOFTWARE\\Policies\\X", "v"}}, false}};
const Place kVariable = {RegistryValues{{{"environment", "PATH"}}, false}};
const Place kSeveral = {Several{{{SystemService{"s"}}, {StartupShortcut{"p"}}}}};

TEST(WatchReport, SaysHowEachThingGoes) {
  WatchReport report;
  // The removals given here are only proposals. A safe watcher loses its own, Close stays where
  // there is no place, and a machine-wide place turns Close into Admin.
  report.watchers = {watcher("a safe one loses its removal", Verdict::Safe, kMachineWide, Here{}),
                     watcher("a program is closed", Verdict::NotSafe, {}, Close{}),
                     watcher("without a place", Verdict::NotSafe),
                     watcher("the computer's", Verdict::NotSafe, kMachineWide, Close{}),
                     watcher("a policy", Verdict::NotSafe, kPolicy),
                     watcher("managed", Verdict::NotSafe, kPolicy)};
  // Has to happen before complete, which may change the order. The place is the same policy as
  // before, so the different answer comes from the area alone.
  report.watchers.back().area = Area::Management;
  complete(report, {"a policy"});

  // Kept by id, since the order after complete is not that of the list above.
  std::map<std::string, std::string> removals;
  for (const Watcher& each : report.watchers) {
    removals[each.id] = show(each.removal);
    EXPECT_EQ(each.known, each.id == "a policy");
  }
  EXPECT_EQ(removals["a safe one loses its removal"], "none");
  EXPECT_EQ(removals["a program is closed"], R"({"by":"close"})");
  EXPECT_EQ(removals["without a place"], R"({"by":"no","why":"Quelvane cannot remove this one from here."})");
  EXPECT_EQ(removals["the computer's"], R"({"by":"admin"})");
  EXPECT_EQ(removals["a policy"], R"({"by":"admin"})");
  EXPECT_THAT(removals["managed"], HasSubstr("Your company's IT manages this computer"));
}

TEST(WatchReport, ListsLeftoversInOrderAndNoneTwice) {
  const auto leftover = [](const char* id, LeftoverKind kind, const char* title) {
    return Leftover{.id = id, .kind = kind, .title = title, .removal = Here{}};
  };
  // The verdict orders the watchers: y is NotSafe and comes before x, whose second entry is
  // dropped.
  WatchReport report{.watchers = {watcher("x", Verdict::Check), watcher("y"), watcher("x", Verdict::Check)}};
  // The kind counts before the title: "2" is a Startup and comes first despite its Z, then the
  // proxies A and B. The second "3" goes.
  report.leftovers = {leftover("1", LeftoverKind::Proxy, "B"), leftover("2", LeftoverKind::Startup, "Z"),
                      leftover("3", LeftoverKind::Proxy, "A"), leftover("3", LeftoverKind::Proxy, "A")};
  complete(report, {});
  Ids ids;
  for (const Leftover& each : report.leftovers) ids.push_back(each.id);
  for (const Watcher& each : report.watchers) ids.push_back(each.id);
  EXPECT_THAT(ids, ElementsAre("2", "3", "1", "y", "x"));
}

TEST(WatchReport, ALeftoverIsRemovedByItsPlace) {
  // The name of the system protects a leftover, in any case and also within the detail, but not a
  // proxy. Without a place there is nothing to remove, whatever the name. A policy among several
  // places, even nested ones, makes the whole an administrator's.
  const struct {
    const char* about;
    Leftover leftover;
    const char* removal;
  } kCases[] = {
      {"nowhere", {.title = "Windows"}, "cannot remove"},
      {"the system's own",
       {.title = "X", .detail = "C:\\MICROSOFT\\x", .place = kSeveral},
       "leaves it alone"},
      {"a proxy of that name",
       {.kind = LeftoverKind::Proxy, .title = "Windows", .place = kMachineWide},
       "admin"},
      {"the person's", {.place = kVariable}, "here"},
      {"several places", {.place = kSeveral}, "here"},
      {"several with a policy", {.place = Place{Several{{kSeveral, kPolicy}}}}, "admin"},
      {"a task", {.place = Place{ScheduledTask{"t"}}}, "admin"},
  };
  for (const auto& one : kCases)
    EXPECT_THAT(show(removal_of(one.leftover)), HasSubstr(one.removal)) << one.about;

  const auto kind = [](const Place& place) {
    return as_leftover(watcher("w", Verdict::NotSafe, place))->kind;
  };
  EXPECT_EQ(kind(kVariable), LeftoverKind::Environment);
  EXPECT_EQ(kind(kPolicy), LeftoverKind::BrowserPolicy);
  EXPECT_EQ(kind({Certificate{}}), LeftoverKind::Certificate);
  // Several places get the general kind, even if the only one among them is a certificate.
  EXPECT_EQ(kind({Several{{{Certificate{}}}}}), LeftoverKind::Proxy);
  // Only what is judged NotSafe becomes a leftover; this one has a fitting place but is merely to
  // be checked.
  EXPECT_FALSE(as_leftover(watcher("w", Verdict::Check, kPolicy)));
}

TEST(SeenWatchers, AreThoseOfTheLastLook) {
  Watcher shown = watcher("w");
  seen::remember({shown, watcher("safe", Verdict::Safe)});
  // Explanations and the person's own mark may differ without making it another watcher; the title
  // may not.
  shown.can = shown.why = "else";
  shown.known = true;
  EXPECT_FALSE(seen::changed(shown));
  // It was in the list given to remember, but a safe watcher does not count as shown.
  EXPECT_TRUE(seen::changed(watcher("safe", Verdict::Safe)));
  Watcher other = shown;
  other.title = "U";
  EXPECT_TRUE(seen::changed(other));
  // "w" is still present with another title and goes into the first list; "gone" is not among the
  // current watchers and goes into the second.
  EXPECT_EQ(seen::split({"gone", "w"}, {other}), (std::pair<Ids, Ids>{{"w"}, {"gone"}}));
  // Each look replaces the one before it, so an empty one forgets everything.
  seen::remember({});
  EXPECT_TRUE(seen::changed(shown));
}

}  // namespace
