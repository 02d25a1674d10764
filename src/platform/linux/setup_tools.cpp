#include "platform/setup_tools.h"

#include <algorithm>
#include <glib.h>
#include <sstream>

#include "base/files.h"
#include "base/folder_entries.h"
#include "base/text.h"
#include "platform/firewall.h"
#include "platform/linux/disk_encryption.h"
#include "platform/linux/system_units.h"
#include "platform/processes.h"

namespace platform {

namespace {

namespace fs = std::filesystem;
using Answer = std::optional<std::string>;

bool is_there(const fs::path& file) { return files::facts(file).ok(); }

Answer firewall(const fs::path& root) {
  switch (firewall_state(root)) {
    case FirewallState::Enabled: return "Firewall is enabled. (State = 1)";
    case FirewallState::Disabled: return "Firewall is disabled. (State = 0)";
    case FirewallState::Unknown: break;
  }
  return std::nullopt;
}

Answer disk_encryption(const fs::path& root) {
  const std::optional<bool> encrypted = disks_are_encrypted(root);
  if (!encrypted) return std::nullopt;
  return *encrypted ? "FileVault is On." : "FileVault is Off.";
}

/// Whether apt's daily work is begun by anybody: by this timer, or without systemd by cron, whose job does
/// nothing beside systemd. Nothing when systemd doesn't tell.
std::optional<bool> is_begun_daily(const fs::path& root, const char* timer) {
  if (has_systemd(root)) {
    const std::optional<UnitState> unit = state_of_unit(timer, root);
    return unit ? std::optional(unit->is_active && unit->is_enabled) : std::nullopt;
  }
  const auto cron = text::parse_count(text::trim(files::read(root / "run/crond.pid", 100).value_or("")));
  return is_there(root / "etc/cron.daily/apt-compat") && cron && is_running(static_cast<int>(*cron));
}

/// Whether apt does this by itself; it has a number of days for it, or "always". What it isn't told, it
/// doesn't do.
Answer updates(const fs::path& root, std::string_view what, const char* timer) {
  const auto told = hidden::output_within({root / "usr/bin/apt-config", {"dump"}}, std::chrono::seconds(5));
  if (!told) return std::nullopt;
  // APT::Periodic::Update-Package-Lists "1";
  const auto setting = [&](std::string_view name, std::string value) {
    const std::string begin = "apt::periodic::" + std::string(name) + " \"";
    std::istringstream lines(text::ascii_lower(told->standard_output));
    for (std::string line; std::getline(lines, line);) {
      if (line.starts_with(begin)) value = line.substr(begin.size(), line.rfind('"') - begin.size());
    }
    return value.find_first_not_of('0') != std::string::npos;
  };
  if (!setting("enable", "1") || !setting(what, "0")) return "0";
  const std::optional<bool> is_begun = is_begun_daily(root, timer);
  if (!is_begun) return std::nullopt;
  return *is_begun ? "1" : "0";
}

Answer security_updates(const fs::path& root) {
  // Its settings stay behind when it is removed.
  if (is_there(root / "usr/bin/apt-config") && !is_there(root / "usr/bin/unattended-upgrade")) return "0";
  return updates(root, "unattended-upgrade", "apt-daily-upgrade.timer");
}

/// In the order in which lightdm reads them.
std::vector<fs::path> lightdm_settings(const fs::path& root) {
  std::vector<fs::path> all;
  for (const char* folder :
       {"usr/share/lightdm/lightdm.conf.d", "etc/xdg/lightdm/lightdm.conf.d", "etc/lightdm/lightdm.conf.d"}) {
    std::vector<fs::path> found;
    for (const auto& file : FolderEntries(root / folder))
      if (file.path().extension() == ".conf") found.push_back(file.path());
    std::ranges::sort(found);
    std::ranges::move(found, std::back_inserter(all));
  }
  all.push_back(root / "etc/lightdm/lightdm.conf");
  return all;
}

/// Of all that let people sign in, only lightdm knows a guest, and only with a script that Debian leaves out.
Answer guest(const fs::path& root) {
  if (!is_there(root / "usr/sbin/lightdm") || !is_there(root / "usr/sbin/guest-account")) return "0";
  bool is_allowed = true;
  for (const fs::path& file : lightdm_settings(root)) {
    std::istringstream lines(files::read(file, 1024 * 1024).value_or(""));
    for (std::string line; std::getline(lines, line);) {
      std::erase_if(line, [](char c) { return c == ' ' || c == '\t' || c == '\r'; });
      if (line.starts_with("allow-guest=")) is_allowed = line == "allow-guest=true";
    }
  }
  return is_allowed ? "1" : "0";
}

}  // namespace

std::optional<std::string> ask_setup_tool(const hidden::Command& tool, const fs::path& root) {
  const std::string name = fs::path(tool.program).filename();
  const std::string what = tool.arguments.empty() ? "" : tool.arguments.back();
  if (name == "socketfilterfw") return firewall(root);
  if (name == "fdesetup") return disk_encryption(root);
  if (what == "AutomaticCheckEnabled") return updates(root, "update-package-lists", "apt-daily.timer");
  if (what == "CriticalUpdateInstall") return security_updates(root);
  if (what == "GuestEnabled") return guest(root);
  return std::nullopt;
}

}  // namespace platform
