/*
 * Runs the services' start steps one after another on the calling thread and gives each the same
 * app. The steps hand nothing to each other here: what a later one needs from an earlier one has
 * to be reachable through the app or the service itself. Nothing in the loop checks this, so
 * moving a step can break those after it without a compile error.
 */
#include "app/start_everything.h"

#include "alerts/start.h"
#include "api/start.h"
#include "app/activity.h"
#include "app/login_start.h"
#include "app/settings.h"
#include "backups/start.h"
#include "breach_watch/start.h"
#include "console/start.h"
#include "db/start.h"
#include "device_health/start.h"
#include "engine/start.h"
#include "engine/threat_database.h"
#include "error_report/start.h"
#include "fleet/start.h"
#include "password_vault/start.h"
#include "performance/start.h"
#include "protection/start.h"
#include "protection_service/start.h"
#include "quarantine/start.h"
#include "scans/start.h"
#include "service_handover/start.h"
#include "sign_in/start.h"
#include "software/start.h"
#include "updates/start.h"

namespace app {

Result<> start_everything(shell::App& app) {
  // Each step stands on those before it. A new service puts its step at its place.
  for (const auto step : {
           // The list's type is deduced from its entries, so each has to be a function of the same
           // type; a further parameter, even a defaulted one, does not compile.
           db::open_store,
           quarantine::open_quarantine,
           api::start_cloud_client,
           sign_in::recall_sign_in,
           fleet::recall_membership,
           error_report::send_problem_reports,
           recall_statistics,
           protection::recall_module_switches,
           recall_gaming_mode,
           engine::open_file_hash_cache,
           engine::build_scan_engine,
           protection::place_monitors,
           protection_service::link_protection_service,
           backups::place_backups,
           password_vault::open_password_vault,
           performance::start,
           device_health::place_held_check,
           protection::fingerprint_own_files,
           scans::follow_scan_schedule,
           threat_database::start,
           login_start::start,
           software::prepare_software_checks,
           updates::start_updates,
           protection::start_protection,
           service_handover::follow_protection_service,
           breach_watch::start_checking_in,
           breach_watch::start_watching,
           alerts::start,
           console::start_reporting,
           console::start_listing_programs,
       }) {
    // If the third step fails, the two before it stay done, as nothing here takes them back.
    TRY(step(app));
  }
  return {};
}

}  // namespace app
