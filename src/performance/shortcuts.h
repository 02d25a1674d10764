#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/locked.h"
#include "db/database.h"

namespace performance {

/// Keys that are pressed together, from a text such as "ctrl+alt+g". Fails with a sentence for the person;
/// otherwise gives them as they are shown: "Ctrl+Alt+G".
Result<std::string> read_shortcut(std::string_view text);

/// How the shortcut of one quick fix stands.
struct ShortcutSetting {
  /// The fix's key.
  std::string action;
  std::optional<std::string> shortcut;
  bool active = false;
  /// Why the shortcut doesn't work.
  std::optional<std::string> problem;

  static constexpr auto fields = record::fields(record::field("action", &ShortcutSetting::action),
                                                record::field("shortcut", &ShortcutSetting::shortcut),
                                                record::field("active", &ShortcutSetting::active),
                                                record::field("problem", &ShortcutSetting::problem));
};

/// The shortcuts of the quick fixes. None works here, but those that were set elsewhere are shown and can be
/// removed.
class QuickFixShortcuts {
 public:
  explicit QuickFixShortcuts(std::shared_ptr<db::Database> store);

  /// One for each quick fix, in their order.
  std::vector<ShortcutSetting> list();
  /// Nothing, or white space alone, removes it. Fails with a sentence for the person, and then all stays as
  /// it was; for a new shortcut always.
  Result<std::vector<ShortcutSetting>> set(std::string_view key, const std::optional<std::string>& shortcut);

 private:
  const std::shared_ptr<db::Database> store_;
  /// By the fix's key.
  Locked<std::map<std::string, ShortcutSetting, std::less<>>> settings_;
};

}  // namespace performance
