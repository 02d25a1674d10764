/*
 * Keeps the last known status of the protection service and sends requests to it. Whether a status
 * is held decides who does the work: delegated() and the getters read only that copy, refresh()
 * sets or clears it, and freshen() may only renew it. Answers can overtake one another, so each
 * status question takes a number, and an answer older than the one kept is dropped.
 */
#include "protection_service/link.h"

#include <algorithm>

#include "base/logging.h"
#include "error_report/error_report.h"

namespace protection_service {

bool ServiceLink::delegated() { return status().has_value(); }

void ServiceLink::refresh() {
  if (!wanted_) return;
  // Taken before the question goes out, so numbers follow the order of asking. If 5 and 6 overlap
  // and 6 is answered first, answered_ is 6 and the late answer to 5 is dropped.
  const uint64_t question = ++asked_;
  // Stays empty on a failure or an unexpected answer; storing it then hands the work back to the
  // application.
  std::optional<Status> status;
  const Result<Reply> reply = ipc_->ask({"status"});
  if (!reply.ok()) {
    logging::debug("Protection service: {}", reply.error().message);
  } else if (const auto* told = std::get_if<Status>(&*reply)) {
    status = *told;
  } else {
    logging::warn("Protection service: unexpected answer to a status: {}", describe(*reply));
  }
  // Held over both the comparison and the write, so no other answer gets in between.
  const auto known = status_.lock_anyway();
  if (question < answered_) return;
  answered_ = question;
  *known = std::move(status);
}

void ServiceLink::freshen() {
  using namespace std::chrono_literals;
  if (!delegated()) return;
  {
    const auto last = freshened_at_.lock_anyway();
    const auto now = std::chrono::steady_clock::now();
    // The time is noted before asking, so a failed attempt also uses up the two seconds.
    if (*last && now - **last < 2s) return;
    *last = now;
  }
  const uint64_t question = ++asked_;
  const Result<Reply> reply = ipc_->ask({"status"});
  // Unlike in refresh(), a failure leaves the old status in place.
  if (!reply.ok() || !std::holds_alternative<Status>(*reply)) return;
  const auto known = status_.lock_anyway();
  // Looked at again because a refresh() may have cleared the status during the wait; writing one
  // now would change who carries the work.
  if (!known->has_value() || question < answered_) return;
  answered_ = question;
  *known = std::get<Status>(*reply);
}

std::optional<Status> ServiceLink::status() {
  if (!wanted_) return std::nullopt;
  const auto status = status_.lock();
  // A lock that fails reads as no status, so the application does the work itself.
  return status.ok() ? **status : std::nullopt;
}

std::optional<ModuleRun> ServiceLink::module(std::string_view id) {
  const std::optional<Status> known = status();
  if (!known) return std::nullopt;
  const auto found = std::ranges::find(known->modules, id, &ModuleRun::id);
  return found == known->modules.end() ? std::nullopt : std::optional(*found);
}

std::optional<types::FindingSummary> ServiceLink::findings() {
  const std::optional<Status> known = status();
  return known ? std::optional(known->findings) : std::nullopt;
}

std::optional<std::vector<std::string>> ServiceLink::folders() {
  const std::optional<Status> known = status();
  return known ? std::optional(known->folders) : std::nullopt;
}

Result<Json> ServiceLink::exchange(const Request& request) {
  const Exchange exchange = ask_with_approval(*ipc_, request);
  // Done even when the request failed, since the service may have acted on it without its reply
  // arriving. The caller thus returns to a status asked for after the change.
  if (request.changes_something()) refresh();
  // Returned as it is, without a problem report: the approval failed, not the service's answer.
  if (exchange.approval_failed) return exchange.reply.error();
  if (!exchange.reply.ok()) {
    const std::string& why = exchange.reply.error().message;
    auto problem =
        error_report::Problem::make(error_report::Level::Error, "service_no_answer",
                                    "The protection service did not answer " + request.op + ": " + why);
    error_report::record_problem(problem.with("request", request.op));
    return error::config("The protection service did not answer: " + why);
  }
  const Reply& reply = *exchange.reply;
  if (const auto* data = std::get_if<Data>(&reply)) return data->data;
  if (std::holds_alternative<Done>(reply)) return Json();
  if (const auto* refused = std::get_if<Refused>(&reply)) return error::config(refused->reason);
  if (const auto* needs_admin = std::get_if<NeedsAdmin>(&reply)) return error::config(needs_admin->reason);
  return error::config("The protection service gave an unexpected answer: " + describe(reply));
}

}  // namespace protection_service
