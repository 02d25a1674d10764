/*
 * Turns installed programs into reports and adds what the software check knows of each. Several
 * such lists can then be merged into one, sorted by name, in which the more pressing status of
 * equal programs wins. Both steps stop at the same limit.
 */
#include "console/program_reports.h"

#include <algorithm>
#include <map>

#include "base/text.h"

namespace console {

namespace {

using software::InstalledProgram;

constexpr std::size_t kMost = 1000;

// A program without a readable last opening does not count as unused; one opened exactly 90 days
// ago does.
bool is_unused(const InstalledProgram& program, times::Time now) {
  constexpr std::chrono::days kLong{90};
  const auto opened = times::parse_rfc3339(program.last_opened.value_or(""));
  return opened && now - *opened >= kLong;
}

// The key alone is not enough: an app for this user and one for the whole computer are kept apart.
// The pointer leads into the check and lives no longer than it.
const software::App* find_app(const software::SoftwareCheck& check, const InstalledProgram& program) {
  const auto app = std::ranges::find_if(check.apps, [&](const software::App& each) {
    return each.for_this_user == program.for_this_user &&
           std::ranges::find(each.keys, program.key) != each.keys.end();
  });
  return app == check.apps.end() ? nullptr : &*app;
}

/// The lower, the more pressing; last what no check has looked at.
int rank(const ProgramReport& program) {
  constexpr int kUnchecked = static_cast<int>(software::AppStatus::NotKnown) + 1;
  return program.status ? static_cast<int>(*program.status) : kUnchecked;
}

// Unused only if both are. Status, latest version and reason move together, so they always
// describe the same finding; at equal rank the earlier one stays.
void take_in(ProgramReport& kept, const ProgramReport& same) {
  kept.unused = kept.unused && same.unused;
  if (rank(same) >= rank(kept)) return;
  kept.status = same.status;
  kept.latest = same.latest;
  kept.reason = same.reason;
}

}  // namespace

std::vector<ProgramReport> program_reports(const std::vector<InstalledProgram>& programs,
                                           const std::optional<software::SoftwareCheck>& check,
                                           times::Time now) {
  std::vector<ProgramReport> reports;
  for (const InstalledProgram& program : programs) {
    if (reports.size() == kMost) break;
    ProgramReport& report = reports.emplace_back();
    report = {.name = text::cut(program.name, 200),
              .version = text::cut(program.version, 80),
              .publisher = text::cut(program.publisher, 200),
              .installed_on = program.installed_on,
              .unused = is_unused(program, now)};
    // Without a usable check or a matching app the status stays empty, which software_check_report
    // tells apart from NotKnown.
    const software::App* app = check && !check->unavailable ? find_app(*check, program) : nullptr;
    if (app == nullptr) continue;
    report.latest = text::cut(app->available, 80);
    report.status = app->status;
    if (app->advisory) report.reason = text::cut(app->advisory->reason(), 300);
  }
  return reports;
}

std::vector<ProgramReport> merge_programs(const std::vector<std::vector<ProgramReport>>& lists) {
  std::vector<ProgramReport> merged;
  // Holds positions in merged, not pointers, since merged grows and may move its elements.
  std::map<std::pair<std::string, std::optional<std::string>>, std::size_t> places;
  for (const auto& list : lists) {
    for (const ProgramReport& program : list) {
      const auto [place, is_new] = places.try_emplace({program.name, program.version}, merged.size());
      if (is_new) merged.push_back(program);
      else take_in(merged[place->second], program);
    }
  }
  std::ranges::stable_sort(merged, {},
                           [](const ProgramReport& program) { return text::lower(program.name); });
  // Cut only after sorting, so what is lost is the end of the alphabet and not the last list.
  if (merged.size() > kMost) merged.resize(kMost);
  return merged;
}

}  // namespace console
