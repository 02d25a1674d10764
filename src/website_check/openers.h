#pragma once

#include <optional>
#include <string_view>

namespace website_check {

/// A program or device that opens secure connections and puts a certificate of its own in the website's
/// place.
struct Opener {
  enum class Kind { Antivirus, NetworkFilter, DeveloperTool, KnownBad };
  std::string_view name;
  Kind kind = Kind::Antivirus;
};

/// Who makes certificates under this name, when it is a known opener.
std::optional<Opener> find_opener(std::string_view maker);

}  // namespace website_check
