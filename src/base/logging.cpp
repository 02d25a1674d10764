/*
 * Keeps the settings of the whole process and hands records to the outputs they name. The settings
 * are an unchanging object behind a shared pointer: readers copy the pointer under the mutex and
 * go on without it, while configure() puts a new object in its place. Filters and outputs
 * therefore run unlocked and may log themselves.
 */
#include "base/logging.h"

#include <memory>
#include <mutex>
#include <utility>

namespace logging {

namespace {

std::mutex settings_mutex;
// Use the reference only while holding settings_mutex. Being a local static, it exists from the
// first use on, however early that is.
std::shared_ptr<const Settings>& current() {
  static std::shared_ptr<const Settings> settings = std::make_shared<Settings>();
  return settings;
}

std::shared_ptr<const Settings> settings() {
  const std::lock_guard lock(settings_mutex);
  return current();
}

}  // namespace

std::string_view name(Level level) {
  switch (level) {
    case Level::Error: return "ERROR";
    case Level::Warn: return "WARN";
    case Level::Info: return "INFO";
    case Level::Debug: return "DEBUG";
    case Level::Trace: return "TRACE";
  }
  return "";
}

Settings configure(Settings settings) {
  const std::lock_guard lock(settings_mutex);
  // A write() that fetched the old settings before the exchange may still call their outputs after
  // this returns.
  return *std::exchange(current(), std::make_shared<const Settings>(std::move(settings)));
}

bool is_wanted(Level level) { return level <= settings()->most_verbose; }

void write(const Record& record) {
  const auto settings = logging::settings();
  if (record.level > settings->most_verbose) return;
  if (settings->filter && !settings->filter(record.level, record.target)) return;
  for (const Output& output : settings->outputs) output(record);
}

std::string target_of(std::string_view source_file) {
  constexpr std::string_view kRoot = "src/";
  // The last "src/" counts, so a folder of that name further up does no harm.
  if (const auto root = source_file.rfind(kRoot); root != std::string_view::npos) {
    source_file.remove_prefix(root + kRoot.size());
  }
  source_file = source_file.substr(0, source_file.rfind('.'));
  std::string target = "app_lib";
  if (source_file.starts_with("app/")) return target;
  while (!source_file.empty()) {
    const auto slash = source_file.find('/');
    const std::string_view part = source_file.substr(0, slash);
    if (part != "linux") target.append("::").append(part);
    source_file = slash == std::string_view::npos ? "" : source_file.substr(slash + 1);
  }
  return target;
}

}  // namespace logging
