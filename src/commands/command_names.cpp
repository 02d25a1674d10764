/*
 * Keeps the fixed list of command names that the program answers to, whether or not a command has
 * been built for each. all_commands() reads it through command_names() once the built commands are
 * registered, and gives each name it does not find a command that only returns an error. The list
 * runs nothing itself. Its names are plain text compared at run time with those given to
 * commands.add(), so the compiler notices no difference between the two.
 */
#include <array>

#include "commands/all_commands.h"

namespace commands {

namespace {

// The size is written by hand and must change with the entries. Too many names do not compile, but
// too few do: the rest of the array is then filled with empty names, and all_commands() would add
// a command under the empty name. With 198 names and a size of 199, the last one would be empty. A
// misspelled name leaves the built command as it is and adds another that only gives the error.
// The order has no effect on the result, and a repeated name is skipped, since its first turn has
// already added it.
constexpr std::array<std::string_view, 199> kNames = {
    // Application shell and start-up
    "take_pending_page", "show_notification", "set_autostart_enabled", "get_autostart_enabled",
    "set_gaming_mode", "set_scan_schedule", "startup_restart", "startup_status", "open_mac_settings",
    "platform_info",
    // Command bridge
    "get_active_connections", "get_firewall_profile_status", "delete_firewall_rule", "add_firewall_rule",
    "toggle_firewall_rule", "toggle_firewall", "get_install_source", "get_gaming_mode", "get_app_version",
    // Secret stores and password vault
    "export_passwords_csv", "import_passwords_csv", "check_password_breach", "get_password_vault_stats",
    "check_password_strength_cmd", "generate_secure_password", "delete_password", "save_password_entry",
    "get_password", "list_passwords",
    // Local store
    "get_activity_log", "get_detection_history", "get_findings", "get_threat_log", "log_update_event",
    "get_update_history", "set_setting", "get_settings", "get_app_stats",
    // Cloud-service client and sign-in
    "auth_check", "auth_logout", "account_two_factor_status", "get_user_profile", "sign_in_cancel", "sign_in",
    "api_check_model_update", "api_check_signature_update", "api_lookup_hashes", "api_is_authenticated",
    "api_logout", "api_login",
    // Scan engine
    "get_ai_engine_status", "clear_file_cache", "get_cache_stats",
    // Scan operations, schedule and quarantine
    "get_scan_history", "mark_detection_reviewed", "get_yara_rule_count", "reload_yara_rules",
    "get_scan_schedule", "delete_detection_file", "open_folder", "quarantine_reported_threat",
    "delete_quarantine_item", "restore_quarantine_item", "get_quarantine_items", "update_definitions",
    "cancel_scan", "resume_scan", "pause_scan", "get_scan_progress", "recheck_findings", "start_custom_scan",
    "start_scan",
    // Real-time protection
    "get_integrity_status", "add_monitored_file", "verify_integrity", "forget_carried_over_exclusions",
    "keep_carried_over_exclusions", "carried_over_exclusions", "add_excluded_folder", "remove_exclusion",
    "list_exclusions", "exclude_reported_threat_folder", "trust_reported_threat", "remove_webcam_whitelist",
    "add_webcam_whitelist", "get_webcam_whitelist", "get_webcam_events", "get_webcam_guard_status",
    "remove_usb_trusted_drive", "add_usb_trusted_drive", "get_usb_trusted_drives", "get_usb_guard_status",
    "remove_protected_dir", "add_protected_dir", "get_protected_dirs", "get_ransomware_shield_status",
    "get_process_monitor_status", "get_module_coverage", "toggle_real_time_protection",
    "toggle_protection_module", "get_protection_status",
    // Protection-service link
    "uninstall_lock_forgot", "uninstall_lock_remove", "uninstall_lock_set", "uninstall_lock_status",
    "release_network_cutoff", "network_cutoff_status",
    // Web and network protection
    "get_local_ip", "scan_network", "open_for_website", "check_website", "open_web_test_site",
    "report_safe_site", "check_web_protection", "forget_stopped_sites", "allow_web_site",
    "set_web_protection", "web_protection_status",
    // Fleet membership and console actions
    "fleet_watching_told", "fleet_share_programs", "fleet_leave", "fleet_report_now",
    "fleet_decline_invitation", "fleet_join_invitation", "fleet_invitation", "fleet_enroll", "fleet_status",
    // Alerts, check-in, breach watch and problem reports
    "breach_watch_check_now", "breach_watch_status", "report_problems",
    // Optimizer and files
    "get_firewall_rules", "take_quick_fix_request", "set_quick_fix_shortcut", "get_quick_fix_shortcuts",
    "run_quick_fix", "open_system_protection", "get_backup_status", "scan_registry", "open_driver_updates",
    "check_driver_updates", "check_drivers", "check_windows_updates", "open_installed_apps", "end_process",
    "diagnose_slowness", "clean_browser", "scan_browsers", "delete_found_files", "stop_file_search",
    "find_duplicate_files", "find_large_files", "analyze_disk_usage", "get_disk_drives", "get_memory_info",
    "open_startup_settings", "set_startup_enabled", "get_startup_list", "clean_junk", "scan_junk",
    "get_system_health",
    // Software inventory, checks and updates
    "list_installed_programs", "cancel_software_update", "ignore_software_update", "update_all_software",
    "update_software", "check_software_updates", "get_software_updates", "fix_vulnerability",
    "check_vulnerabilities",
    // Self-update
    "get_release_notes", "update_dismiss_whats_new", "update_set_auto_check", "update_install",
    "update_download", "update_check", "update_status",
    // File backup
    "get_backup_stats", "delete_backup_version", "get_file_backup_versions", "list_backups", "restore_backup",
    "backup_directory", "backup_file",
    // Usage report
    "usage_battery", "usage_report", "usage_delete", "usage_stop", "usage_start", "usage_status",
    // What's Watching
    "close_watcher", "remove_watchers", "removed_leftovers", "undo_leftover_removal", "remove_leftovers",
    "set_watcher_known", "look_at_watchers",
    // Device health and connected devices
    "memory_test", "get_connected_devices", "get_device_health",
};

}  // namespace

// Hands out a view and copies nothing. That holds for the whole run, because the array is a
// constant at namespace level and its entries point to string literals. To rename a command,
// change it both here and where it is registered: otherwise the old name lives on as one that only
// returns the error, while the new one works without being listed.
std::span<const std::string_view> command_names() { return kNames; }

}  // namespace commands
