#include "platform/settings_pane.h"

#include <cerrno>

#include "platform/program.h"

namespace platform {

namespace {

/// Desktops have no settings for a firewall; these programs are its own windows.
Result<> open_firewall_settings() {
  for (const char* program : {"gufw", "firewall-config"}) {
    const Result<> opened = launch(program, {});
    if (opened.ok() || opened.error().system_error != ENOENT) return opened;
  }
  return error::config(
      "this computer has no program for its firewall's settings. The package gufw brings one.");
}

}  // namespace

Result<> open_settings(SettingsPane pane) {
  if (pane == SettingsPane::Firewall) return open_firewall_settings();
  // Desktops have no pane for the rights to folders; this comes nearest.
  const Result<> gnome = launch("gnome-control-center", {"privacy"});
  return gnome.ok() ? gnome : launch("systemsettings", {});
}

}  // namespace platform
