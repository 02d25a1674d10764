/*
 * Turns a fixed table of plugins and their commands into the authority of one window. Each pair in
 * the table becomes one grant under a combined name, and a command missing from the table gets no
 * grant here. Permissions are therefore widened or narrowed by editing the table, not the loop.
 */
#include <vector>

#include "app/context.h"

namespace app {

namespace {

// One plugin with the commands granted for it. Both hold bare pointers, which is fine for string
// literals because those live as long as the program.
struct Grants {
  const char* plugin;
  std::vector<const char*> commands;
};

// The same command name may stand under several plugins: "new" appears for image, menu and tray,
// and each is granted on its own. The table is built during static initialisation, so
// page_permissions must not be called from another file's static initialiser, which might run
// earlier.
const std::vector<Grants> kGrants = {
    {"app",
     {"bundle_type", "identifier", "name", "register_listener", "remove_listener", "shell_version",
      "supports_multiple_windows", "version"}},
    {"event", {"emit", "emit_to", "listen", "unlisten"}},
    {"image", {"from_bytes", "from_path", "new", "rgba", "size"}},
    {"menu",
     {"append",
      "create_default",
      "get",
      "insert",
      "is_checked",
      "is_enabled",
      "items",
      "new",
      "popup",
      "prepend",
      "remove",
      "remove_at",
      "set_accelerator",
      "set_as_app_menu",
      "set_as_help_menu_for_nsapp",
      "set_as_window_menu",
      "set_as_windows_menu_for_nsapp",
      "set_checked",
      "set_enabled",
      "set_icon",
      "set_text",
      "text"}},
    {"notification",
     {"batch", "cancel", "check_permissions", "create_channel", "delete_channel", "get_active", "get_pending",
      "is_permission_granted", "list_channels", "notify", "permission_state", "register_action_types",
      "register_listener", "remove_active", "remove_listener", "request_permission", "show"}},
    {"path",
     {"basename", "dirname", "extname", "is_absolute", "join", "normalize", "resolve", "resolve_directory"}},
    {"resources", {"close"}},
    {"shell", {"open"}},
    {"tray",
     {"get_by_id", "new", "remove_by_id", "set_icon", "set_icon_as_template", "set_icon_with_as_template",
      "set_menu", "set_show_menu_on_left_click", "set_temp_dir_path", "set_title", "set_tooltip",
      "set_visible"}},
    {"webview", {"get_all_webviews", "internal_toggle_devtools", "webview_position", "webview_size"}},
    {"window",
     {"activity_name",
      "available_monitors",
      "close",
      "current_monitor",
      "cursor_position",
      "get_all_windows",
      "hide",
      "inner_position",
      "inner_size",
      "internal_toggle_maximize",
      "is_always_on_top",
      "is_closable",
      "is_decorated",
      "is_enabled",
      "is_focused",
      "is_fullscreen",
      "is_maximizable",
      "is_maximized",
      "is_minimizable",
      "is_minimized",
      "is_resizable",
      "is_visible",
      "minimize",
      "monitor_from_point",
      "outer_position",
      "outer_size",
      "primary_monitor",
      "scale_factor",
      "scene_identifier",
      "show",
      "start_dragging",
      "theme",
      "title",
      "toggle_maximize"}},
};

}  // namespace

// Every grant names the given window, so the result is meant for that label alone and has to be
// built again for another one.
shell::Authority page_permissions(const std::string& window) {
  shell::Authority authority;
  for (const auto& [plugin, commands] : kGrants) {
    // Plugin "resources" with command "close" gives "plugin:resources|close"; "event" gives four
    // such names, from "plugin:event|emit" to "plugin:event|unlisten".
    for (const char* command : commands)
      authority.grant(std::string("plugin:") + plugin + "|" + command, window);
  }
  return authority;
}

}  // namespace app
