#include "protection/coverage.h"

#include <fmt/format.h>

#include "base/text.h"
#include "protection/monitors/device_uses.h"
#include "protection/monitors/process_monitor.h"

namespace protection {

namespace {

using Alerts = std::map<std::string, db::Database::ModuleAlerts>;

std::vector<std::string> as_texts(const std::vector<std::filesystem::path>& folders) {
  std::vector<std::string> texts;
  for (const std::filesystem::path& folder : folders) texts.push_back(text::valid_utf8(folder.native()));
  return texts;
}

/// For the modules that the service runs, its own counts.
Alerts count_alerts(const Engines& engines) {
  using Count = std::pair<uint32_t, std::optional<std::string>>;
  Alerts alerts = engines.services.store->module_alerts().value_or({});
  if (!engines.link->delegated()) return alerts;
  const auto counted = engines.link->call<std::map<std::string, Count>>({"module_alerts"});
  if (!counted.ok()) return alerts;
  std::erase_if(alerts, [](const auto& module) { return runs_in_service(module.first); });
  for (const auto& [id, count] : *counted) {
    if (runs_in_service(id)) alerts[id] = {count.first, count.second};
  }
  return alerts;
}

std::vector<std::string> real_time_folders(const Engines& engines) {
  if (auto folders = engines.link->folders()) return *folders;
  return as_texts(monitors::FileWatcher::get_watch_paths());
}

std::vector<std::string> protected_folders(Locked<monitors::RansomwareShield>& shield) {
  const auto held = shield.lock();
  return held.ok() ? as_texts((*held)->protected_dirs()) : std::vector<std::string>();
}

std::size_t count_allowed_apps(db::Database& store) {
  return monitors::expected_names().size() + monitors::allowed_apps(store).all().value_or({}).size();
}

}  // namespace

std::vector<ModuleCoverage> module_coverage(const Engines& engines) {
  const auto tools = monitors::attack_tools();
  std::vector<ModuleCoverage> modules = {
      {.id = "realtime",
       .watches = real_time_folders(engines),
       .how = "Checks each file as it is created or changed in these folders, and asks Quelvane's threat "
              "database about programs and scripts. A known threat is moved to quarantine; anything else "
              "suspicious is reported for you to decide."},
      {.id = "ransomware",
       .watches = protected_folders(*engines.shield),
       .how = "Warns when many different files in one of these folders change or are renamed within 10 "
              "seconds and then look encrypted, or when files are given an extension ransomware is known "
              "for. It alerts; it does not block."},
      {.id = "usb-guard",
       .watches = {"USB sticks and USB hard disks, when they are plugged in"},
       .how = "Scans each new USB drive up to 6 folders deep and quarantines known threats. On a USB hard "
              "disk, only the kinds of file that can run are read."},
      {.id = "webcam",
       .watches = {"Camera", "Microphone"},
       .how =
           fmt::format("Reads this computer's record of which apps used your camera or microphone, every 5 "
                       "seconds, and records apps that are not on the allowed list ({} allowed). An "
                       "allowed program must be signed by its publisher, or it is recorded too. It "
                       "alerts; it does not block.",
                       count_allowed_apps(*engines.services.store))},
      {.id = "process",
       .watches = {tools.begin(), tools.end()},
       .how = "Checks the running programs every 10 seconds (every 60 in Gaming Mode) for these attack "
              "tools, and records each one once while it runs."}};
  Alerts alerts = count_alerts(engines);
  for (ModuleCoverage& module : modules) {
    module.alerts = alerts[module.id].count;
    module.last_alert = alerts[module.id].latest;
  }
  return modules;
}

}  // namespace protection
