#pragma once

#include <string_view>

#include "db/database.h"

/// Settings that tell how this computer stands with the protection service.
namespace protection_service::settings {

/// "true" once the person's records have moved there.
inline constexpr std::string_view kMovedAcross = "service.moved_across";
inline bool has_moved_across(db::Database& store) { return store.setting_or(kMovedAcross, "") == "true"; }

}  // namespace protection_service::settings
