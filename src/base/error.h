#pragma once

#include <string>
#include <string_view>

namespace error {

enum class Kind { Scan, Quarantine, Config, Database, Io, Serialization };

/// The one error of the program. Its message is a finished text; the kind decides how a person reads it.
struct AppError {
  Kind kind = Kind::Config;
  std::string message;
  /// The system's error number behind an Io error, and behind others that keep it; 0 elsewhere.
  int system_error = 0;

  /// For logs and composed messages: the kind's prefix, then the message.
  std::string display() const;
  /// For pages and people: the bare message for Scan, Quarantine and Config, the display text otherwise.
  std::string for_person() const;
};

AppError scan(std::string message);
AppError quarantine(std::string message);
AppError config(std::string message);
AppError database(std::string message);
AppError serialization(std::string message);
/// From an errno value: the system's text and " (os error N)".
AppError io(int system_error);

/// What an operation answers when an earlier holder of its lock left by an exception.
inline constexpr std::string_view kPoisonedLock = "poisoned lock: another task failed inside";

}  // namespace error

using error::AppError;
