#pragma once

#include "api/client.h"

/// The known data breaches in which the cloud service found the address of a person's account.
namespace breaches {

struct Breach {
  /// Its name, which also tells it from the others.
  std::string id;
  /// A day.
  std::optional<std::string> date;
  /// The site that was breached.
  std::optional<std::string> domain;
  /// What kinds of data: "Passwords".
  std::vector<std::string> exposed;
  std::optional<uint64_t> records;
  std::optional<std::string> description;
  std::optional<std::string> password_risk;
  bool verified = false;
  std::optional<std::string> found_at;

  static constexpr auto fields = record::fields(
      record::field("id", &Breach::id), record::field("date", &Breach::date),
      record::field("domain", &Breach::domain), record::or_default("exposed", &Breach::exposed),
      record::field("records", &Breach::records), record::field("description", &Breach::description),
      record::field("password_risk", &Breach::password_risk),
      record::or_default("verified", &Breach::verified), record::field("found_at", &Breach::found_at));
};

/// Who supplies the breach data.
struct BreachSource {
  std::string name;
  std::string url;

  static constexpr auto fields =
      record::fields(record::field("name", &BreachSource::name), record::field("url", &BreachSource::url));
};

/// How the service watches the address.
struct BreachStatus {
  /// "signed_out", "off", "no_email", "waiting" or "checked". A newer service may know more.
  std::string state;
  std::optional<std::string> email;
  std::optional<std::string> checked_at;
  std::optional<std::string> next_check_at;
  bool can_check_now = false;
  std::vector<Breach> breaches;
  std::optional<BreachSource> source;

  static constexpr auto fields = record::fields(
      record::field("state", &BreachStatus::state), record::field("email", &BreachStatus::email),
      record::field("checked_at", &BreachStatus::checked_at),
      record::field("next_check_at", &BreachStatus::next_check_at),
      record::or_default("can_check_now", &BreachStatus::can_check_now),
      record::or_default("breaches", &BreachStatus::breaches),
      record::field("source", &BreachStatus::source));
};

struct CheckNow {
  BreachStatus status;
  /// The service's own sentence for the person.
  std::optional<std::string> message;

  static constexpr auto fields = record::fields(record::field("status", &CheckNow::status),
                                                record::field("message", &CheckNow::message));
};

/// Both answer for whoever is signed in when the answer comes, "signed_out" when that is nobody, and fail
/// with the whole message for a person. What the service says of a person never reaches the log.
Result<BreachStatus> breach_status(const api::ApiClient& client);
/// Has the service check the address again, which it does once a day.
Result<CheckNow> check_now(const api::ApiClient& client);

}  // namespace breaches
