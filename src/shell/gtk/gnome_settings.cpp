/*
 * Looks up the schema and then the key, and makes the settings object only when both are there.
 */
#include "shell/gtk/gnome_settings.h"

namespace shell {

Owned<GSettings> gnome_settings(const char* kind, const char* key) {
  GSettingsSchemaSource* installed = g_settings_schema_source_get_default();
  GSettingsSchema* schema = installed ? g_settings_schema_source_lookup(installed, kind, TRUE) : nullptr;
  if (schema == nullptr) return nullptr;
  const bool knows_key = g_settings_schema_has_key(schema, key);
  Owned<GSettings> settings(knows_key ? g_settings_new_full(schema, nullptr, nullptr) : nullptr);
  // The settings object keeps its own reference to the schema, so the one from the lookup is given
  // back either way.
  g_settings_schema_unref(schema);
  return settings;
}

}  // namespace shell
