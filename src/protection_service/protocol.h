#pragma once

#include <string>
#include <variant>

#include "base/record.h"
#include "state/finding_summary.h"

/// What the application and the privileged protection service say to each other: one request, one reply.
namespace protection_service {

/// One operation with its arguments, each under its key.
struct Request {
  std::string op;
  Json::Object arguments = {};

  /// {"op": …, then the arguments}
  Json to_json() const;
  /// Whether the service's state may differ afterwards, so that it is asked for anew.
  bool changes_something() const;
};

/// A protection module as the service runs it.
struct ModuleRun {
  std::string id;
  bool enabled = false;
  bool running = false;

  static constexpr auto fields =
      record::fields(record::field("id", &ModuleRun::id), record::field("enabled", &ModuleRun::enabled),
                     record::field("running", &ModuleRun::running));
};

struct Status {
  std::vector<ModuleRun> modules;
  types::FindingSummary findings;
  std::vector<std::string> folders;

  static constexpr auto fields =
      record::fields(record::field("modules", &Status::modules), record::field("findings", &Status::findings),
                     record::field("folders", &Status::folders));
};

/// What the service knows of reviews: the ids reviewed, and those that wait in the company's console.
struct ReviewsSeen {
  std::vector<std::string> reviewed;
  std::vector<std::string> waiting_in_console;

  static constexpr auto fields =
      record::fields(record::field("reviewed", &ReviewsSeen::reviewed),
                     record::field("waiting_in_console", &ReviewsSeen::waiting_in_console));
};

struct Done {};
struct Data {
  Json data;
};
struct Refused {
  std::string reason;
};
/// The service does it only after an administrator approved this very request.
struct NeedsAdmin {
  std::string reason;
};
using Reply = std::variant<Status, Done, Data, Refused, NeedsAdmin>;

/// The reply with its kind's name, for messages about one that nobody expected.
std::string describe(const Reply& reply);

}  // namespace protection_service
