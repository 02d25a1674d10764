#pragma once

#include <filesystem>

namespace platform {

enum class PersonalFolder { Desktop, Documents, Downloads, Music, Pictures, Videos };

/// Where this person keeps such files, under the name that the folder has in their language. It need not
/// exist.
std::filesystem::path personal_folder(PersonalFolder which);

}  // namespace platform
