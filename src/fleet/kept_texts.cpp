/*
 * Shortens texts that the store already holds to the present limits: names to 120 characters,
 * sentences to twice 300, so 600. Each text is measured first, and the store is written to only
 * where something is too long.
 */
#include "fleet/kept_texts.h"

#include <algorithm>

#include "base/text.h"
#include "fleet/console_changes.h"
#include "fleet/lengths.h"
#include "fleet/settings.h"

namespace fleet {

namespace {

/// The program's own, around what the console named or explained.
constexpr std::size_t kLongestSentence = 2 * kLongestExplanation;
/// The orders that had no result yet: today those are the taken ones without.
constexpr const char* kActionsUnanswered = "fleet_actions_unanswered";

Result<> cut(db::Database& store, const char* key, std::size_t longest) {
  const auto kept = TRY(store.get_setting(key));
  // The sizes are in bytes but the limit is in characters: equal sizes mean that nothing had to
  // go. A name of 120 characters that takes 150 bytes stays as it is.
  if (!kept || text::first_characters(*kept, longest).size() == kept->size()) return {};
  // Applies only while the setting still holds `kept`, so a newer text is not replaced by a cut
  // old one.
  TRY(store.change_settings({{key, text::cut(*kept, longest)}}, {key, kept}));
  return {};
}

Result<> cut_changes(db::Database& store) {
  const auto fits = [](const ConsoleChange& change) {
    return text::first_characters(change.text, kLongestSentence).size() == change.text.size();
  };
  // An empty list fits as well, and nothing is written.
  if (std::ranges::all_of(TRY(console_changes(store)), fits)) return {};
  return store.change_list<ConsoleChange>(settings::kConsoleChanges, [](std::vector<ConsoleChange>& changes) {
    for (ConsoleChange& change : changes) change.text = text::cut(change.text, kLongestSentence);
  });
}

}  // namespace

Result<> cut_kept_texts(db::Database& store) {
  for (const char* key :
       {settings::kOrganization, settings::kInvitationDeclined, settings::kDeviceId, settings::kMemberSince})
    TRY(cut(store, key, kLongestName));
  TRY(cut(store, settings::kLastError, kLongestSentence));
  // With a limit of 0, any text that is not empty counts as too long.
  TRY(cut(store, kActionsUnanswered, 0));
  return cut_changes(store);
}

}  // namespace fleet
