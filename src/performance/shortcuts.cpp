/*
 * Reads key combinations from text and keeps the stored ones of the quick fixes. The constructor
 * loads what the store holds into a map behind a lock, by way of read_shortcut(), and list() adds
 * a bare entry for each fix that the map lacks. Once constructed, the map only shrinks: set()
 * removes a shortcut from the store and then from the map, and refuses a new one even when it
 * reads well.
 */
#include "performance/shortcuts.h"

#include <array>
#include <fmt/format.h>

#include "base/text.h"
#include "performance/quick_fixes.h"

namespace performance {

namespace {

constexpr const char* kOnWindowsOnly = "Shortcuts for quick fixes are on Windows only.";

/// In the order in which they are shown.
enum Modifier { kCtrl, kAlt, kShift, kWin, kModifiers };
constexpr std::array<const char*, kModifiers> kNames = {"Ctrl", "Alt", "Shift", "Win"};

std::optional<Modifier> modifier(std::string_view text) {
  const std::string name = text::ascii_lower(text);
  if (name == "ctrl" || name == "control") return kCtrl;
  if (name == "alt") return kAlt;
  if (name == "shift") return kShift;
  if (name == "win" || name == "super") return kWin;
  return std::nullopt;
}

/// A letter, a digit, or F1 to F12.
bool is_key(std::string_view key) {
  if (key.size() == 1) return text::is_ascii_letter_or_digit(key[0]);
  if (!key.starts_with('F') || !text::is_ascii_digit(key[1])) return false;
  const auto number = text::parse_count(key.substr(1));
  return number && *number >= 1 && *number <= 12 && text::is_ascii_digit(key.back());
}

std::string setting_key(std::string_view fix) { return "quick_fix.shortcut." + std::string(fix); }

}  // namespace

Result<std::string> read_shortcut(std::string_view text) {
  const AppError unusable = error::config(
      "A shortcut needs Ctrl or Alt, one more of Ctrl, Alt, Shift or Win, and a letter, digit or F-key, such "
      "as "
      "Ctrl+Alt+G.");
  // One flag for each modifier, so a repeated one counts once: "Ctrl+Ctrl+G" holds one and is
  // refused.
  std::array<bool, kModifiers> held{};
  std::size_t plus = 0;
  // Each round takes the piece before the next plus, and what remains is the key: "ctrl+alt+g"
  // sets two flags and leaves "g". After a trailing plus the key is empty, which is_key() refuses.
  for (; (plus = text.find('+')) != std::string_view::npos; text.remove_prefix(plus + 1)) {
    const auto found = modifier(text::trim(text.substr(0, plus)));
    if (!found) return unusable;
    held[*found] = true;
  }
  const std::string key = text::ascii_upper(text::trim(text));
  const auto count = std::ranges::count(held, true);
  if (!is_key(key) || count < 2 || !(held[kCtrl] || held[kAlt])) return unusable;
  // Three held without Alt can only be Ctrl, Shift and Win.
  if (key == "B" && count == 3 && !held[kAlt]) {
    return error::config(
        "Win+Ctrl+Shift+B is Windows' own shortcut for restarting the graphics driver, so it already works "
        "without Quelvane.");
  }
  std::string shown;
  // Goes by the enum, not by the text: "alt+ctrl+g" becomes "Ctrl+Alt+G" too, so set() can compare
  // shortcuts as plain text.
  for (int at = 0; at < kModifiers; ++at) {
    if (held[at]) shown.append(kNames[at]).append("+");
  }
  return shown + key;
}

QuickFixShortcuts::QuickFixShortcuts(std::shared_ptr<db::Database> store) : store_(std::move(store)) {
  const auto settings = settings_.lock_anyway();
  for (const QuickFix& fix : kQuickFixes) {
    const std::string stored = store_->setting_or(setting_key(fix.key), "");
    if (text::trim(stored).empty()) continue;
    // A text that can't be read stays as stored, with the reader's sentence as its problem.
    const Result<std::string> shortcut = read_shortcut(stored);
    (*settings)[std::string(fix.key)] = {
        .action = std::string(fix.key),
        .shortcut = shortcut.ok() ? *shortcut : stored,
        .problem = shortcut.ok() ? kOnWindowsOnly : shortcut.error().message};
  }
}

std::vector<ShortcutSetting> QuickFixShortcuts::list() {
  const auto settings = settings_.lock_anyway();
  std::vector<ShortcutSetting> all;
  for (const QuickFix& fix : kQuickFixes) {
    const auto found = settings->find(fix.key);
    all.push_back(found == settings->end() ? ShortcutSetting{.action = std::string(fix.key)} : found->second);
  }
  return all;
}

Result<std::vector<ShortcutSetting>> QuickFixShortcuts::set(std::string_view key,
                                                            const std::optional<std::string>& shortcut) {
  const QuickFix fix = TRY(quick_fix(key));
  if (text::trim(shortcut.value_or("")).empty()) {
    TRY(store_->set_setting(setting_key(fix.key), ""));
    // Comes after the store, so a failed write leaves the entry. The lock ends with this
    // statement, before list() takes it.
    settings_.lock_anyway()->erase(std::string(fix.key));
    return list();
  }
  const std::string wanted = TRY(read_shortcut(*shortcut));
  for (const ShortcutSetting& other : list()) {
    // An entry without a shortcut never equals the wanted text.
    if (other.action == fix.key || other.shortcut != wanted) continue;
    return error::config(
        fmt::format("{} is already the shortcut for {}.", wanted, TRY(quick_fix(other.action)).name));
  }
  return error::config(kOnWindowsOnly);
}

}  // namespace performance
