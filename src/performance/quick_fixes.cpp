/*
 * Runs a quick fix by its key and passes the outcome on to the activity log and the company's
 * console. Only "dns_cache" can be carried out, by the protection service; the others end as
 * "unsupported" with their refusal as the message. Trouble with recording or telling is logged and
 * does not change what the caller gets.
 */
#include "performance/quick_fixes.h"

#include <algorithm>

#include "base/logging.h"
#include "fleet/quick_fixes.h"

namespace performance {

namespace {

using protection_service::ServiceLink;

/// The protection service has the right to flush names that programs have looked up.
QuickFixOutcome carry_out(const QuickFix& fix, ServiceLink& link) {
  if (fix.key == "dns_cache" && link.delegated()) {
    Result<QuickFixOutcome> flushed = link.call<QuickFixOutcome>({"flush_dns"});
    if (flushed.ok()) return std::move(*flushed);
    logging::warn("The protection service did not flush the DNS cache ({}); trying from the app",
                  flushed.error().display());
  }
  // An outcome and not an error, so it is recorded and told like the others; done stays false.
  return {.action = std::string(fix.key), .status = "unsupported", .message = std::string(fix.refusal)};
}

void tell_the_company(const QuickFix& fix, const QuickFixOutcome& outcome, db::Database& store,
                      ServiceLink& link) {
  const fleet::QuickFixRun run = fleet::ended_now({.fix = std::string(fix.key),
                                                   .name = std::string(fix.name),
                                                   .status = outcome.status,
                                                   .done = outcome.done,
                                                   .message = outcome.message});
  // Just one of the two takes the run: the local store when there is no service, otherwise the
  // service.
  if (!link.delegated()) {
    fleet::record_quick_fix(store, run);
    return;
  }
  const auto told = link.call<bool>({"fleet_quick_fix", {{"run", record::to_json(run)}}});
  if (!told.ok()) {
    logging::warn("The protection service did not take the quick fix for the company's console: {}",
                  told.error().for_person());
  }
}

}  // namespace

Result<QuickFix> quick_fix(std::string_view key) {
  // A pointer fits because the iterators of std::array are plain pointers in the common standard
  // libraries.
  const auto* const found = std::ranges::find(kQuickFixes, key, &QuickFix::key);
  if (found == kQuickFixes.end()) {
    return error::config("There is no quick fix called " + std::string(key) + ".");
  }
  return *found;
}

Result<QuickFixOutcome> QuickFixes::run(std::string_view key, db::Database& store, ServiceLink& link) {
  // Looked up before the turn is taken, so an unknown key gets its own message even while another
  // fix runs.
  const QuickFix fix = TRY(quick_fix(key));
  // Does not wait. The turn is held until the function returns, so recording and telling are done
  // before the next fix can start.
  const auto turn = turns_.take_if_free();
  if (turn == nullptr) {
    return error::config("Another quick fix is still running. Please wait for it to finish.");
  }

  const QuickFixOutcome outcome = carry_out(fix, link);
  const Result<> recorded = store.record_activity("quick_fix." + std::string(fix.key), outcome.status,
                                                  outcome.done, outcome.message);
  if (!recorded.ok()) {
    logging::warn("Quick fix {} ran, but it could not be recorded: {}", fix.key, recorded.error().display());
  }
  tell_the_company(fix, outcome, store, link);
  return outcome;
}

}  // namespace performance
