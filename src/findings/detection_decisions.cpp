/*
 * Carries out two decisions on a row of the detection history. Deleting looks the row up, checks
 * that its file may go, moves it to the Recycle Bin and then notes this in the Activity Feed.
 * Marking as reviewed tries the application's own store first and, while the protection service is
 * in charge, the service as well; a mark in one of the two is enough.
 */
#include "findings/detection_decisions.h"

#include "base/logging.h"
#include "findings/detections.h"
#include "fleet/reviews.h"
#include "shell/recycle.h"

namespace findings {

namespace {

using protection_service::ServiceLink;

Result<> delete_detection_file(db::Database& store, ServiceLink& link, const std::string& id) {
  const db::ThreatLogEntry found = TRY(detection_row(store, link, id));
  if (found.action != db::actions::kReported) {
    return error::quarantine(
        "Only a file left where it was found, waiting for a decision, is deleted from here.");
  }
  TRY(recycle::deletable(found.path, found.detected_at, recycle::Protected::this_computer()));
  TRY(recycle::move_to_recycle_bin(found.path));
  const std::string name = std::filesystem::path(found.path).filename();
  const Result<> told = store.record_activity(
      "file.deleted", "recycle_bin", true,
      fmt::format("{}, found as {}, went to the Recycle Bin", name.empty() ? found.path : name, found.name));
  // The file has already been moved by now, so a failure to write the line is only logged;
  // returning it would make the deletion look failed.
  if (!told.ok()) logging::warn("The Activity Feed did not get its line: {}", told.error().display());
  return {};
}

Result<> mark_detection_reviewed(db::Database& store, ServiceLink& link, const std::string& id) {
  const bool marked = TRY(store.mark_reviewed(id));
  const bool marked_there = link.delegated() && link.call({"mark_reviewed", {{"id", id}}}).ok();
  // The service has the row and our store could not mark it, so the review is remembered here by
  // its id.
  if (marked_there && !marked) return store.add_reviewed(id);
  if (marked && !link.delegated()) {
    const Result<> noted = fleet::review_for_console(store, id);
    if (!noted.ok()) logging::warn("The fleet console won't hear of a review: {}", noted.error().display());
  }
  // A mark made only here counts as success, even if the service's call failed.
  if (marked || marked_there) return {};
  return error::quarantine(
      "Only an alert, or a known threat that left without being quarantined, is marked reviewed.");
}

}  // namespace

void add_detection_decision_commands(shell::Commands& commands) {
  using Store = Shared<db::Database>;
  using Link = Shared<ServiceLink>;
  commands.add("delete_detection_file", [](Store store, Link link, Arg<"id", std::string> id) {
    return delete_detection_file(*store, *link, id);
  });
  commands.add("mark_detection_reviewed", [](Store store, Link link, Arg<"id", std::string> id) {
    return mark_detection_reviewed(*store, *link, id);
  });
}

}  // namespace findings
