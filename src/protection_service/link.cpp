#include "protection_service/link.h"

#include "error_report.h"

namespace protection_service {

bool ServiceLink::delegated() {
  if (!wanted_) return false;
  const auto status = status_.lock();
  return status.ok() && (*status)->has_value();
}

void ServiceLink::refresh() {
  if (!wanted_) return;
  std::optional<Status> status;
  if (const Result<Reply> reply = ipc_->ask({"status"});
      reply.ok() && std::holds_alternative<Status>(*reply)) {
    status = std::get<Status>(*reply);
  }
  *status_.lock_anyway() = std::move(status);
}

std::optional<ModuleRun> ServiceLink::module(std::string_view id) {
  const auto status = status_.lock();
  if (!wanted_ || !status.ok() || !**status) return std::nullopt;
  for (const ModuleRun& module : (**status)->modules) {
    if (module.id == id) return module;
  }
  return std::nullopt;
}

Result<Json> ServiceLink::exchange(const Request& request) {
  const Exchange exchange = ask_with_approval(*ipc_, request);
  if (request.changes_something()) refresh();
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
