#pragma once

#include "base/clock.h"
#include "breach_watch/breaches.h"
#include "db/remembered.h"
#include "shell/notify.h"

/// Tells a person once of each data breach that holds the address of their account.
namespace breach_alerts {

/// The breaches that were told, for one address.
struct Told {
  std::string email;
  std::vector<std::string> ids;

  static constexpr auto fields =
      record::fields(record::field("email", &Told::email), record::field("ids", &Told::ids));
};

struct Due {
  /// Nothing when no breach is new.
  std::optional<shell::Notification> notification;
  /// What has been told after it.
  Told told;
};
/// Another address forgets what was told.
Due due(std::optional<Told> told, const std::string& email, const std::vector<breaches::Breach>& breaches);

/// Asks the service after the first pause and then every six hours. Returns when `stop` is requested.
void keep_watching(const api::ApiClient& client, const std::shared_ptr<db::Database>& store,
                   const notify::Show& show, const Clock& clock, const std::stop_token& stop,
                   std::chrono::seconds first_pause);

}  // namespace breach_alerts
