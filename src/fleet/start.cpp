/*
 * Readies the kept membership at the start: cuts kept texts, seals the token and places the
 * ReportSignal; a failed cut is logged and stops nothing.
 */
#include "fleet/start.h"

#include "base/logging.h"
#include "fleet/device_token.h"
#include "fleet/kept_texts.h"
#include "fleet/report_signal.h"

namespace fleet {

Result<> recall_membership(shell::App& app) {
  const auto store = app.find<db::Database>();
  if (const Result<> cut = cut_kept_texts(*store); !cut.ok())
    logging::warn("What the console once said stays as long as it is: {}", cut.error().display());
  seal_token_in_place(*store);
  app.place(std::make_shared<ReportSignal>());
  return {};
}

}  // namespace fleet
