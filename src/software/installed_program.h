#pragma once

#include <optional>
#include <string>

#include "base/record.h"

namespace software {

/// One program that the system lists as installed. `key` and `for_this_user` together tell it from others.
struct InstalledProgram {
  std::string name;
  std::optional<std::string> version;
  std::optional<std::string> publisher;
  std::optional<std::string> installed_on;
  std::optional<uint64_t> size_bytes;
  std::optional<std::string> last_opened;
  /// And not for the whole computer.
  bool for_this_user = false;
  /// Under which the system lists it.
  std::string key;

  static constexpr auto fields = record::fields(
      record::field("name", &InstalledProgram::name), record::field("version", &InstalledProgram::version),
      record::field("publisher", &InstalledProgram::publisher),
      record::field("installed_on", &InstalledProgram::installed_on),
      record::field("size_bytes", &InstalledProgram::size_bytes),
      record::field("last_opened", &InstalledProgram::last_opened),
      record::field("for_this_user", &InstalledProgram::for_this_user),
      record::left_out("key", &InstalledProgram::key));
};

}  // namespace software
