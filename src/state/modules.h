#pragma once

#include <span>
#include <string_view>

namespace state {

/// A part of protection with a switch on the pages. Its monitor is in protection/monitors/.
struct Module {
  /// By this the pages, the settings and the protection service know it.
  std::string_view id;
  std::string_view name;
  /// Its alerts are the rows of the threat log that have this text in this column.
  struct Alerts {
    std::string_view column, text;
  } alerts;
  /// Whether this system has what the monitor looks at.
  bool is_available = true;
  /// The protection service runs it while it carries the protection work; the others always run here.
  bool runs_in_service = false;
};

/// In the order in which pages show them.
std::span<const Module> all_modules();
/// False also for an id that no module has.
bool runs_in_service(std::string_view id);

}  // namespace state
