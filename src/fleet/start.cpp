#include "fleet/start.h"

#include "fleet/device_token.h"
#include "fleet/report_signal.h"

namespace fleet {

Result<> recall_membership(shell::App& app) {
  seal_token_in_place(*app.find<db::Database>());
  app.place(std::make_shared<ReportSignal>());
  return {};
}

}  // namespace fleet
