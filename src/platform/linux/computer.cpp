/*
 * Tells the computer's names, its kernel's release and which run since boot this is, from system
 * calls and small text files. A text that can't be learned ends up empty, and unless_empty turns
 * that into nothing for the caller.
 */
#include "platform/computer.h"

#include <ctime>
#include <sys/utsname.h>

#include "base/files.h"

namespace platform {

namespace {

std::optional<std::string> unless_empty(std::string text) {
  return text.empty() ? std::nullopt : std::optional(std::move(text));
}

utsname names() {
  utsname names{};
  ::uname(&names);  // what it leaves empty is not known
  return names;
}

/// The value of a line such as `PRETTY_NAME="Debian GNU/Linux 12 (bookworm)"`.
std::string value_of(std::string_view key, std::string_view lines) {
  // The line break in front keeps NAME from being found within PRETTY_NAME; the one added to the
  // text lets its first line match, too.
  const std::string start = "\n" + std::string(key) + "=";
  const std::string all = "\n" + std::string(lines);
  const std::size_t found = all.find(start);
  if (found == std::string::npos) return "";
  const std::size_t from = found + start.size();
  // On a last line without a line break, the huge count that results is cut to what is left.
  std::string value = all.substr(from, all.find('\n', from) - from);
  std::erase_if(value, [](char c) { return c == '"' || c == '\''; });
  return value;
}

}  // namespace

std::optional<std::string> host_name() { return unless_empty(names().nodename); }

std::optional<std::string> system_name() {
  constexpr uint64_t kLargest = 64 * 1024;
  const std::string facts = files::read("/etc/os-release", kLargest).value_or("");
  if (auto name = unless_empty(value_of("PRETTY_NAME", facts))) return name;
  return unless_empty(names().sysname);
}

std::optional<std::string> kernel_version() { return unless_empty(names().release); }

std::chrono::nanoseconds time_since_start() {
  // Unlike the monotonic clock, this one goes on while the computer sleeps.
  timespec passed{};
  ::clock_gettime(CLOCK_BOOTTIME, &passed);
  return std::chrono::seconds(passed.tv_sec) + std::chrono::nanoseconds(passed.tv_nsec);
}

std::optional<std::string> run_id() {
  return unless_empty(files::read("/proc/sys/kernel/random/boot_id", 64).value_or(""));
}

}  // namespace platform
