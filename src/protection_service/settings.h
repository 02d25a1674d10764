#pragma once

#include <string_view>

/// Settings that tell how this computer stands with the protection service.
namespace protection_service::settings {

/// "true" once the person's records have moved there.
inline constexpr std::string_view kMovedAcross = "service.moved_across";

}  // namespace protection_service::settings
