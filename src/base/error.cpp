/*
 * Makes errors of each kind and the texts shown for them. The prefix is added only when a text is
 * asked for, so the stored message stays bare and can be put into another one.
 */
#include "base/error.h"

#include <fmt/format.h>
#include <system_error>
#include <utility>

namespace error {

namespace {

std::string_view prefix(Kind kind) {
  switch (kind) {
    case Kind::Scan: return "Scan error: ";
    case Kind::Quarantine: return "Quarantine error: ";
    case Kind::Config: return "Configuration error: ";
    case Kind::Database: return "Database error: ";
    case Kind::Io: return "IO error: ";
    case Kind::Serialization: return "Serialization error: ";
  }
  // The switch has no default, so a compiler can warn when a new kind lacks its prefix.
  return "";
}

}  // namespace

std::string AppError::display() const { return fmt::format("{}{}", prefix(kind), message); }

std::string AppError::for_person() const {
  const bool bare = kind == Kind::Scan || kind == Kind::Quarantine || kind == Kind::Config;
  return bare ? message : display();
}

AppError scan(std::string message) { return {Kind::Scan, std::move(message)}; }
AppError quarantine(std::string message) { return {Kind::Quarantine, std::move(message)}; }
AppError config(std::string message) { return {Kind::Config, std::move(message)}; }
AppError database(std::string message) { return {Kind::Database, std::move(message)}; }
AppError serialization(std::string message) { return {Kind::Serialization, std::move(message)}; }

// The number is kept beside the text, so callers can compare it with values such as EEXIST. For
// ENOENT on Linux, display() gives "IO error: No such file or directory (os error 2)".
AppError io(int system_error) {
  const std::string text = std::generic_category().message(system_error);
  return {Kind::Io, fmt::format("{} (os error {})", text, system_error), system_error};
}

}  // namespace error
