#include "platform/processes.h"

#include <array>
#include <cerrno>
#include <charconv>
#include <csignal>
#include <sstream>
#include <unistd.h>

#include "base/files.h"
#include "base/folder_entries.h"
#include "base/text.h"
#include "platform/computer.h"
#include "platform/linux/running_file.h"
#include "platform/linux/ticks.h"

namespace platform {

namespace {

using namespace std::chrono;

/// What a file below /proc begins with; empty once the process has ended.
std::string beginning_of(const std::filesystem::path& path) {
  const auto file = files::open_regular(path);
  if (!file.ok()) return "";
  std::string content(4096, '\0');
  content.resize(files::read_piece(*file, content).value_or(0));
  return content;
}

template <class Number>
std::optional<Number> whole_number(std::string_view text) {
  Number number = 0;
  const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (failure != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

/// Looked up once: it moves whenever the clock is set, and a process would seem to be another one.
times::Time boot_time() {
  static const times::Time boot = times::now() - time_since_start();
  return boot;
}

/// The system cuts names to 15 bytes. The whole one stands in the command line, for a script behind its
/// interpreter.
std::string whole_name(std::string_view name, const std::filesystem::path& folder) {
  constexpr std::size_t kCutTo = 15;
  if (name.size() < kCutTo) return text::valid_utf8(name);
  const std::string command_line = beginning_of(folder / "cmdline");
  for (std::string_view rest = command_line; !rest.empty();) {
    std::string_view word = rest.substr(0, rest.find('\0'));
    rest.remove_prefix(std::min(rest.size(), word.size() + 1));
    word.remove_prefix(word.rfind('/') + 1);
    if (word.starts_with(name)) return text::valid_utf8(word);
  }
  return text::valid_utf8(name);
}

/// Reads "ID (NAME) STATE PARENT …", where the name may hold anything. Times are in ticks, the start since
/// the computer started.
std::optional<Process> read_process(int id, const std::filesystem::path& folder) {
  const std::string stat = beginning_of(folder / "stat");
  const std::size_t opening = stat.find('(');
  const std::size_t closing = stat.rfind(')');
  if (opening == std::string::npos || closing == std::string::npos || closing < opening) return std::nullopt;

  // The words behind the name, from the state on.
  enum { kParent = 1, kInPrograms = 11, kInSystem = 12, kStarted = 19, kPages = 21, kWords = 22 };
  std::array<int64_t, kWords> words{};
  std::istringstream rest(stat.substr(closing + 1));
  std::string state;
  rest >> state;
  for (int at = kParent; at < kWords; ++at) rest >> words[at];
  if (!rest) return std::nullopt;

  static const uint64_t page_size = ::sysconf(_SC_PAGESIZE);
  return Process{
      .id = id,
      .name = whole_name(std::string_view(stat).substr(opening + 1, closing - opening - 1), folder),
      .executable = running_file(folder / "exe").optional(),
      .started = boot_time() + ticks(words[kStarted]),
      .parent = static_cast<int>(words[kParent]),
      .processor_time = ticks(words[kInPrograms] + words[kInSystem]),
      .memory_bytes = static_cast<uint64_t>(words[kPages]) * page_size};
}

}  // namespace

std::vector<Process> running_processes() {
  std::vector<Process> processes;
  for (const auto& entry : FolderEntries("/proc")) {
    const auto id = whole_number<int>(entry.path().filename().native());
    if (!id) continue;
    if (auto process = read_process(*id, entry.path())) processes.push_back(std::move(*process));
  }
  return processes;
}

int own_process_id() { return ::getpid(); }

bool is_running(int process_id) { return ::kill(process_id, 0) == 0 || errno == EPERM; }

}  // namespace platform
