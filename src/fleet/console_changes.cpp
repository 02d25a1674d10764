/*
 * Keeps a short list of sentences about what the console changed here, under one setting of the
 * store. Each sentence starts with the organization's name as it was when the change was recorded.
 */
#include "fleet/console_changes.h"

#include "base/ids.h"
#include "base/keep_last.h"
#include "base/text.h"
#include "base/times.h"
#include "fleet/settings.h"

namespace fleet {

using settings::kConsoleChanges;

Result<std::vector<ConsoleChange>> console_changes(db::Database& store) {
  return store.get_list<ConsoleChange>(kConsoleChanges);
}

Result<> record_console_change(db::Database& store, std::string_view what_it_did) {
  constexpr std::size_t kMost = 20;
  // A missing name, or one of spaces only, would leave the sentence without a subject.
  std::string who = store.setting_or(settings::kOrganization, "");
  if (text::trim(who).empty()) who = "Your company";
  const ConsoleChange change = {
      .id = ids::uuid(), .at = times::rfc3339(times::now()), .text = who + " " + std::string(what_it_did)};
  return store.change_list<ConsoleChange>(kConsoleChanges, [&](std::vector<ConsoleChange>& changes) {
    // New entries go to the end, so the oldest is the one dropped when a 21st arrives.
    changes.push_back(change);
    keep_last(changes, kMost);
  });
}

}  // namespace fleet
