#pragma once

#include <string>
#include <string_view>

namespace secrets {

/// What the cloud service puts at the head of every device token it issues.
inline constexpr std::string_view kDeviceTokenPrefix = "qvdt_";

/// The first part of scrubbing: hides tokens, the values of parameters such as "password=", and logins in web
/// addresses.
std::string without_secrets(std::string_view text);

}  // namespace secrets
