#pragma once

#include "base/result.h"

namespace platform {

enum class SettingsPane { Firewall, FullDiskAccess, FilesAndFolders };

/// Opens the system's settings where this is set. Fails when there is no program for them, with a sentence for
/// the person; what that program then shows is its own matter.
Result<> open_settings(SettingsPane pane);

}  // namespace platform
