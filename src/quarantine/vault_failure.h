#pragma once

#include "base/result.h"

namespace quarantine {

/// As error::or_tell(), with a failure of the vault's own kind.
template <class T>
Result<T> or_tell(std::string_view what_failed, Result<T> result) {
  return error::or_tell(what_failed, std::move(result), error::Kind::Quarantine);
}

inline AppError has_changed() {
  return error::quarantine(
      "The file has changed since it was scanned. Scan it again before quarantining it.");
}
inline bool was_changed(const AppError& failure) { return failure.message == has_changed().message; }

}  // namespace quarantine
