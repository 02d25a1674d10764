#pragma once

#include <optional>
#include <string>

#include "base/record.h"

namespace uninstall_lock {

/// The company's own password for removing the program, as its console sends it. The protection service
/// applies it.
struct CompanyLock {
  bool on = false;
  std::optional<std::string> salt;
  std::optional<std::string> hash;

  static constexpr auto fields =
      record::fields(record::field("on", &CompanyLock::on), record::field("salt", &CompanyLock::salt),
                     record::field("hash", &CompanyLock::hash));
};

}  // namespace uninstall_lock
