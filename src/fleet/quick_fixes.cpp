#include "fleet/quick_fixes.h"

#include "base/ids.h"
#include "base/text.h"
#include "base/times.h"

namespace fleet {

QuickFixRun ended_now(QuickFixRun run) {
  run.id = ids::uuid();
  run.at = times::rfc3339(times::now());
  run.status = text::first_characters(run.status, 32);
  run.message = text::first_characters(run.message, 300);
  return run;
}

// No computer can join a company yet.
bool record_quick_fix(db::Database&, const QuickFixRun&) { return false; }

}  // namespace fleet
