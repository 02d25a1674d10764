/*
 * Builds the report of what can watch this computer. look() stamps the time, adds this program's
 * own line and hands the report to complete(), which marks what the person knows, decides how each
 * watcher can be removed, sorts both lists and drops doubles. Nothing is kept here between calls:
 * the report is changed in place and returned.
 */
#include "watching/look.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <tuple>

#include "base/times.h"
#include "build_settings.h"
#include "watching/removal_rules.h"

namespace watching {

namespace {

/// "www.example.org/privacy"
std::string privacy_page() {
  // kSiteUrl must have a scheme: after "https:" the slashes stand at 6, so the text is taken from
  // 8 on.
  const std::string_view site = kSiteUrl;
  return std::string(site.substr(site.find("//") + 2)) + "/privacy";
}

Watcher own_line(const ThisApp& app) {
  Watcher line{
      .id = "this-app",
      .area = Area::ThisApp,
      .verdict = Verdict::Safe,
      .title = "Quelvane (this app)",
      .detail = app.signed_in ? "Signed in, not in a company" : "Not signed in",
      .can =
          "Checks files by their fingerprints (hashes) with Quelvane's threat database, never the "
          "files themselves. It sends the problems it meets, never a file's name or contents, a person's "
          "name or an email address.",
      .why = fmt::format("Everything it shares is listed here and in Settings → Organisation, and on {}.",
                         privacy_page())};
  // A company is enough, even when signed_in is false.
  if (app.signed_in || app.organization) {
    line.can += " Signed in, it checks in with this computer's name, system version and app version.";
  }
  if (app.organization) {
    line.detail = fmt::format("Reports to {}'s console", *app.organization);
    line.can +=
        fmt::format(" It shares with {}'s console: {}.", *app.organization, fmt::join(app.shared, "; "));
  }
  return line;
}

std::optional<Removal> removal_of(const Watcher& watcher) {
  if (watcher.verdict != Verdict::NotSafe) return std::nullopt;
  const auto leftover = as_leftover(watcher);
  // The verdict was checked above, so no leftover means no place: then a removal that the watcher
  // brought along stays. With a place, that one is not looked at.
  if (!leftover) return watcher.removal.value_or(No{kNotFromHere});
  if (watcher.area == Area::Management && watcher.place->is_policy()) {
    return No{
        "Your company's IT manages this computer (see Who manages this computer) and set this policy: "
        "removed from here, it would come back. Ask them about it."};
  }
  // The function of this name here hides the one for leftovers, which is found through its
  // argument's namespace instead.
  return removal_of(*leftover);
}

/// Of neighbours with one id the first stays.
template <class Item>
void drop_doubles(std::vector<Item>& items) {
  const auto doubles = std::ranges::unique(items, {}, &Item::id);
  items.erase(doubles.begin(), doubles.end());
}

}  // namespace

void complete(WatchReport& report, const KnownIds& known) {
  for (Watcher& watcher : report.watchers) {
    watcher.known = known.contains(watcher.id);
    watcher.removal = removal_of(watcher);
  }
  // The worst first.
  std::ranges::stable_sort(report.watchers, {}, [](const Watcher& watcher) {
    // NotSafe is declared first and so sorts first. The id comes last so that doubles of equal
    // verdict and title become neighbours, the only ones that drop_doubles() sees.
    return std::tie(watcher.verdict, watcher.title, watcher.id);
  });
  drop_doubles(report.watchers);
  std::ranges::stable_sort(report.leftovers, {},
                           [](const Leftover& leftover) { return std::tie(leftover.kind, leftover.title); });
  drop_doubles(report.leftovers);
}

WatchReport look(const ThisApp& this_app, const KnownIds& known) {
  WatchReport report{.checked_at = times::rfc3339(times::now())};
  report.watchers.push_back(own_line(this_app));
  complete(report, known);
  return report;
}

}  // namespace watching
