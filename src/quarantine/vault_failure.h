#pragma once

#include <fmt/format.h>
#include <string_view>

#include "base/result.h"

namespace quarantine {

/// Passes a result on; its failure becomes the vault's own, which tells what could not be done and why.
template <class T>
Result<T> or_tell(std::string_view what_failed, Result<T> result) {
  if (result.ok()) return result;
  return error::quarantine(fmt::format("{}: {}", what_failed, result.error().message));
}

}  // namespace quarantine
