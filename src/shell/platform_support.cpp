/*
 * Finds folders that the system keeps closed to the program, opens known settings panes, and
 * offers two commands to the pages.
 */
#include "shell/platform_support.h"

#include <map>

#include "platform/settings_pane.h"

namespace platform_support {

namespace {

struct PlatformInfo {
  std::string arch;
  std::string os;

  // Ties each member to the name it has in the record.
  static constexpr auto fields =
      record::fields(record::field("arch", &PlatformInfo::arch), record::field("os", &PlatformInfo::os));
};

}  // namespace

std::vector<std::filesystem::path> blocked_folders(const std::vector<std::filesystem::path>& folders) {
  std::vector<std::filesystem::path> blocked;
  for (const std::filesystem::path& folder : folders) {
    std::error_code failure;
    // A missing folder or a plain file is not blocked, so it is passed over. The error code keeps
    // these calls from throwing.
    if (!std::filesystem::is_directory(folder, failure)) continue;
    // Opening the listing is the whole test; no entry is looked at.
    const std::filesystem::directory_iterator listing(folder, failure);
    // A refusal can come as either of two system errors, EACCES or EPERM, so both count. Other
    // failures do not.
    if (failure == std::errc::permission_denied || failure == std::errc::operation_not_permitted) {
      blocked.push_back(folder);
    }
  }
  return blocked;
}

Result<> open_mac_settings(const std::string& pane) {
  using platform::SettingsPane;
  // The key comes from a page, so only these names lead to a pane and anything else is an error.
  static const std::map<std::string, SettingsPane> kPanes = {
      {"firewall", SettingsPane::Firewall},
      {"full_disk_access", SettingsPane::FullDiskAccess},
      {"files_and_folders", SettingsPane::FilesAndFolders}};
  const auto known = kPanes.find(pane);
  if (known == kPanes.end()) return error::config("No such settings page.");
  return error::or_tell("Could not open System Settings", platform::open_settings(known->second));
}

void add_commands(shell::Commands& commands) {
  // The pages speak as the macOS edition, whatever the machine.
  commands.add_immediate("platform_info", [] { return PlatformInfo{.arch = "x86_64", .os = "macos"}; });
  commands.add("open_mac_settings", [](Arg<"page", std::string> page) { return open_mac_settings(page); });
}

}  // namespace platform_support
