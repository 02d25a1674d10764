#include "platform/settings_pane.h"

#include "platform/program.h"

namespace platform {

Result<> open_settings(SettingsPane pane) {
  // Desktops have no pane for a firewall or for folders; these come nearest.
  const Result<> gnome =
      launch("gnome-control-center", {pane == SettingsPane::Firewall ? "network" : "privacy"});
  return gnome.ok() ? gnome : launch("systemsettings", {});
}

}  // namespace platform
