#pragma once

#include <optional>
#include <string>

namespace web_protection {

/// A website's name as the cloud service knows it: small letters, no dot at its end. Nothing for addresses,
/// for names of a local network and for whatever else is no website's name.
std::optional<std::string> normalize(std::string_view host);

}  // namespace web_protection
