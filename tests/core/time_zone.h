/*
 * Sets TZ for the whole process while an object lives, then restores the earlier value or removes
 * the variable if there was none.
 */
#pragma once

#include <cstdlib>
#include <optional>
#include <string>

/// Lives in another time zone for one test.
class TimeZone {
 public:
  explicit TimeZone(const char* name) { ::setenv("TZ", name, 1); }
  ~TimeZone() { before_ ? ::setenv("TZ", before_->c_str(), 1) : ::unsetenv("TZ"); }
  TimeZone(const TimeZone&) = delete;

 private:
  // Is filled before the constructor's body runs, so it still sees the earlier value.
  const std::optional<std::string> before_ =
      std::getenv("TZ") ? std::optional<std::string>(std::getenv("TZ")) : std::nullopt;
};
