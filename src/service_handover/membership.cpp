/*
 * Offers the stored company enrollment to the service and forgets the local copy only after an
 * answer that says it was kept. An answer that can't be read counts like a refusal, so the
 * enrollment is not lost on a misunderstanding.
 */
#include "service_handover/membership.h"

#include "base/logging.h"
#include "fleet/hand_over.h"

namespace service_handover {

namespace {

using namespace protection_service;
using fleet::TakenOver;

/// Nothing for an answer that is none.
std::optional<TakenOver> read_answer(const Reply& reply) {
  const auto* data = std::get_if<Data>(&reply);
  if (data == nullptr) return std::nullopt;
  return record::from_json<TakenOver>(data->data).optional();
}

}  // namespace

Result<bool> hand_over_membership(db::Database& store, Ipc& service) {
  const std::optional<fleet::FleetHandOver> membership = TRY(fleet::hand_over(store));
  if (!membership) return true;
  const Reply reply = TRY(service.ask({"import_fleet", {{"fleet", record::to_json(*membership)}}}));
  const std::optional<TakenOver> taken = read_answer(reply);
  const std::string told = taken ? record::write(*taken) : "None";
  if (!taken || taken == TakenOver::NotKept) {
    logging::warn("The service did not keep the company enrollment ({}); this app keeps its copy", told);
    return false;
  }
  logging::info("The company enrollment is the service's to hold ({})", told);
  // Comes last because it gives up the local copy. If the request fails, TRY has returned before
  // this and the enrollment is still here.
  return fleet::forget_enrollment(store, *membership);
}

}  // namespace service_handover
