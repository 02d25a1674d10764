/*
 * Polls the breach status in a loop and turns the breaches not told yet into at most one
 * notification a round. keep_watching owns the loop and the stored memory. Each round hands the
 * status and the remembered ids to due, which works only on its arguments and returns both the
 * notification and the memory that goes with it.
 */
#include "breach_watch/breach_alerts.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/shown_name.h"
#include "base/text.h"

namespace breach_alerts {

using namespace std::chrono_literals;
using breaches::Breach;

namespace {

shell::Notification notification_of(const std::vector<const Breach*>& found) {
  const std::string id = text::shown_name(found.front()->id);
  if (found.size() > 1) {
    return {.title = fmt::format("Your email was found in {} data breaches", found.size()),
            .body = fmt::format("Including {}. Open Privacy to see what to do.", id),
            .page = "/privacy"};
  }
  const std::string domain = found.front()->domain.value_or("");
  const std::string site = domain.empty() ? "" : fmt::format(" ({})", text::shown_name(domain));
  return {.title = "Your email was found in a data breach",
          .body = fmt::format("{}{} exposed your email address. Open Privacy to see what to do.", id, site),
          .page = "/privacy"};
}

void tell_new_breaches(const api::ApiClient& client, db::Database& store, db::Remembered& memory,
                       const notify::Show& show) {
  const auto status = breaches::breach_status(client);
  // Any other state must end the round here: without an address, due would start an empty memory,
  // and storing that would forget what was told.
  if (!status.ok() || status->state != "checked") return;
  const auto stored = memory.recall();
  // A memory that can't be read must not pass for an empty one, or old breaches would be told
  // again.
  if (!stored.ok()) return;
  const auto [notification, told] =
      due(record::read<Told>(stored->value_or("")).optional(), status->email.value_or(""), status->breaches);
  const bool wanted = store.setting_or("notify_threats", "") != "false";
  // When showing fails, nothing is stored and the next round tries again. With the setting off the
  // ids are stored all the same, so turning it on later brings up no old breaches.
  if (notification && wanted && !show(*notification)) return;
  memory.remember(record::write(told));
}

}  // namespace

Due due(std::optional<Told> told, const std::string& email, const std::vector<Breach>& breaches) {
  Due due{.notification = {}, .told = {.email = email, .ids = {}}};
  std::vector<std::string>& ids = due.told.ids;
  // With "a" and "b" told and "b" and "c" reported for the same address, only "c" is new and the
  // ids become "a", "b", "c". An id that drops out of the report stays remembered.
  if (told && text::same_ignoring_case(told->email, email)) ids = std::move(told->ids);
  std::vector<const Breach*> found;
  for (const Breach& breach : breaches) {
    if (std::ranges::find(ids, breach.id) == ids.end()) found.push_back(&breach);
  }
  for (const Breach* breach : found) ids.push_back(breach->id);
  if (!found.empty()) due.notification = notification_of(found);
  return due;
}

void keep_watching(const api::ApiClient& client, const std::shared_ptr<db::Database>& store,
                   const notify::Show& show, const Clock& clock, const std::stop_token& stop,
                   std::chrono::seconds first_pause) {
  db::Remembered memory(store, "breach_alerts_told");
  for (std::chrono::seconds pause = first_pause; clock.wait(stop, pause); pause = 6h)
    tell_new_breaches(client, *store, memory, show);
}

}  // namespace breach_alerts
