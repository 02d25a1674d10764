#pragma once

#include <array>
#include <string>
#include <string_view>

#include "base/turns.h"
#include "db/database.h"
#include "protection_service/link.h"

namespace performance {

/// A repair at the press of one button.
struct QuickFix {
  /// As pages, settings and the company's console call it.
  std::string_view key;
  std::string_view name;
  /// What comes of it here.
  std::string_view refusal;
};

/// In the order in which they are listed.
inline constexpr std::array<QuickFix, 3> kQuickFixes = {{
    {"graphics_driver", "Restart graphics driver", "Restarting the graphics driver is for Windows only."},
    {"dns_cache", "Flush DNS cache", "Flushing the DNS cache is for Windows only."},
    {"explorer", "Restart Windows Explorer", "Restarting Windows Explorer is for Windows only."},
}};

/// Fails with a sentence for the person when there is none with this key.
Result<QuickFix> quick_fix(std::string_view key);

struct QuickFixOutcome {
  std::string action;
  std::string status;
  bool done = false;
  /// For the person.
  std::string message;

  static constexpr auto fields = record::fields(
      record::field("action", &QuickFixOutcome::action), record::field("status", &QuickFixOutcome::status),
      record::field("done", &QuickFixOutcome::done), record::field("message", &QuickFixOutcome::message));
};

/// Carries them out, one at a time.
class QuickFixes {
 public:
  /// Notes the outcome in the activity log and for the company's console. Fails for an unknown key, and while
  /// another one runs. Waits for the protection service.
  Result<QuickFixOutcome> run(std::string_view key, db::Database& store,
                              protection_service::ServiceLink& link);

 private:
  Turns turns_;
};

}  // namespace performance
