#pragma once

#include <variant>

#include "api/client.h"

/// The four calls of the company's console. A token shows it which computer speaks.
namespace fleet {

/// Why a call gave nothing to work with.
struct FleetCallError {
  enum class Kind {
    /// The console no longer knows this computer.
    Gone,
    /// It says no, often in a sentence of its own.
    Refused,
    /// It can't be reached, or answers what nobody expects.
    Failed,
    /// The program ends. That is neither an answer nor a failure, so nothing is noted.
    Stopped
  };
  Kind kind = Kind::Failed;
  /// Whole sentences for a person.
  std::string message;
};

/// What the console said, or why there is nothing.
template <class Said>
using Answered = std::variant<Said, FleetCallError>;

struct OrganizationName {
  std::string name;
  /// The person's own workspace rather than a company's.
  bool own = false;

  static constexpr auto fields = record::fields(record::field("name", &OrganizationName::name),
                                                record::or_default("own", &OrganizationName::own));
};

/// Whom to admit.
struct EnrollRequest {
  std::string enrollment_key;
  std::string machine_id;
  std::string hostname;
  std::optional<std::string> os_name;
  std::optional<std::string> os_version;
  std::string arch;
  std::string app_version;
  std::string install_source;

  static constexpr auto fields = record::fields(
      record::field("enrollment_key", &EnrollRequest::enrollment_key),
      record::field("machine_id", &EnrollRequest::machine_id),
      record::field("hostname", &EnrollRequest::hostname), record::field("os_name", &EnrollRequest::os_name),
      record::field("os_version", &EnrollRequest::os_version), record::field("arch", &EnrollRequest::arch),
      record::field("app_version", &EnrollRequest::app_version),
      record::field("install_source", &EnrollRequest::install_source));
};

struct Enrollment {
  std::string device_id;
  /// A secret: for the console alone.
  std::string device_token;
  OrganizationName organization;
  uint64_t report_interval_seconds = 0;

  static constexpr auto fields =
      record::fields(record::field("device_id", &Enrollment::device_id),
                     record::field("device_token", &Enrollment::device_token),
                     record::field("organization", &Enrollment::organization),
                     record::field("report_interval_seconds", &Enrollment::report_interval_seconds));
};

/// The workspace that an account was added to.
struct Assignment {
  OrganizationName organization;
  std::string enrollment_code;
  bool own = false;
  /// The console asks again, whatever was declined before.
  bool asked = false;
  /// Whether the person may be asked over every page.
  bool prompt = true;

  static constexpr auto fields = record::fields(
      record::field("organization", &Assignment::organization),
      record::field("enrollment_code", &Assignment::enrollment_code),
      record::or_default("own", &Assignment::own), record::or_default("asked", &Assignment::asked),
      record::or_default("prompt", &Assignment::prompt));
};

/// All of them wait for the service, so never on the main thread.
Answered<Enrollment> send_enrollment(const api::ApiClient& client, const EnrollRequest& request);
/// Of the signed-in account; nothing when it has none, or nobody is signed in.
Answered<std::optional<Assignment>> ask_assignment(const api::ApiClient& client);
/// Why the console does not know that this computer left; nothing when it does.
std::optional<FleetCallError> send_leaving(const api::ApiClient& client, const std::string& token);

namespace detail {

/// What stands in the answer's envelope. A service that is out of reach or has trouble passes by itself:
/// `quietly` leaves out the code that a person could report.
Answered<Json> read_envelope(const api::http::Outcome& outcome, bool quietly);
FleetCallError not_as_expected(std::string_view detail);

template <class Said>
Answered<Said> read_answer(const api::http::Outcome& outcome, bool quietly) {
  Answered<Json> data = read_envelope(outcome, quietly);
  if (auto* error = std::get_if<FleetCallError>(&data)) return std::move(*error);
  Result<Said> said = record::from_json<Said>(std::get<Json>(data));
  // What was found there may be a secret.
  if (!said.ok()) return not_as_expected(record::place_of(said.error()));
  return std::move(*said);
}

}  // namespace detail

/// Sends a report, any record, and reads the acknowledgement:
///
///   const auto answered = fleet::send_report<ReportAck>(client, *membership.token, report);
template <class Ack, class Report>
Answered<Ack> send_report(const api::ApiClient& client, const std::string& token, const Report& report) {
  api::http::Request request = client.post("/api/v1/desktop/fleet/report", report);
  return detail::read_answer<Ack>(client.send(request.with_bearer(token)), true);
}

}  // namespace fleet
