/*
 * Holds quick fix runs in the membership's settings from the moment they are recorded until the
 * console has acknowledged them. The id that ended_now() gives a run is what recording and
 * forgetting both go by.
 */
#include "fleet/quick_fixes.h"

#include "base/ids.h"
#include "base/keep_last.h"
#include "base/text.h"
#include "base/times.h"
#include "fleet/forget_sent.h"
#include "fleet/membership.h"
#include "fleet/settings.h"

namespace fleet {

using settings::kQuickFixes;

QuickFixRun ended_now(QuickFixRun run) {
  run.id = ids::uuid();
  run.at = times::rfc3339(times::now());
  run.status = text::cut(run.status, 32);
  run.message = text::cut(run.message, 300);
  return run;
}

bool record_quick_fix(db::Database& store, const QuickFixRun& run) {
  constexpr std::size_t kMost = 50;
  const auto kept = change_membership(store, [&](db::SettingsInHand& in_hand) {
    return in_hand.change_list<QuickFixRun>(kQuickFixes, [&](std::vector<QuickFixRun>& runs) {
      // A run recorded again under its id moves to the end of the list, and so counts as the
      // newest.
      std::erase_if(runs, [&](const QuickFixRun& each) { return each.id == run.id; });
      runs.push_back(run);
      keep_last(runs, kMost);
    });
  });
  // A failing store and a missing membership both come out as false.
  return kept.ok() && *kept;
}

std::vector<QuickFixRun> quick_fixes(db::Database& store) {
  return store.get_list<QuickFixRun>(kQuickFixes).value_or({});
}

Result<> forget_sent_quick_fixes(db::SettingsInHand& in_hand, const std::vector<QuickFixRun>& sent) {
  return forget_sent(in_hand, kQuickFixes, sent, &QuickFixRun::id);
}

}  // namespace fleet
