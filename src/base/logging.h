#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/located_format.h"

/// The one logging facility. Records of the program's own code carry a target made from their source file,
/// such as "app_lib::api::plain" for src/api/plain.cpp. Until the set-up step names outputs, records go
/// nowhere.
namespace logging {

enum class Level { Error, Warn, Info, Debug, Trace };  // most severe first

std::string_view name(Level level);

/// How the path of a person's file, or a name made of it, enters a message. The log shows it. A problem
/// report leaves it out wherever it stands in the message, also within the text of an error.
struct Path {
  std::string text;
};

struct Record {
  Level level = Level::Info;
  std::string target;
  std::string message;
  /// As they stand in the message.
  std::vector<std::string> paths;
};

using Output = std::function<void(const Record&)>;
using Filter = std::function<bool(Level, std::string_view target)>;

struct Settings {
  Level most_verbose = Level::Warn;
  Filter filter;
  /// Called on the thread that logs, in this order, also by several threads at once.
  std::vector<Output> outputs;
};

/// Replaces the settings of before, which are returned.
Settings configure(Settings settings);

bool is_wanted(Level level);
void write(const Record& record);

/// "app_lib::api::plain" for ".../src/api/plain.cpp". A folder of one system ("linux") is left out, and
/// src/app/ is the root itself.
std::string target_of(std::string_view source_file);

template <class Arg>
void note_path(const Arg& arg, std::vector<std::string>& paths) {
  if constexpr (std::is_same_v<Arg, Path>) paths.push_back(arg.text);
}

/// Formats the message only when records of this level go anywhere.
template <class... Args>
void log(Level level, const LocatedFormat<Args...>& message, Args&&... args) {
  if (!is_wanted(level)) return;
  Record record{level, target_of(message.where.file_name())};
  (note_path(args, record.paths), ...);
  record.message = fmt::format(message.text, std::forward<Args>(args)...);
  write(record);
}

template <class... Args>
void error(FormatOf<Args...> message, Args&&... args) {
  log<Args...>(Level::Error, message, std::forward<Args>(args)...);
}
template <class... Args>
void warn(FormatOf<Args...> message, Args&&... args) {
  log<Args...>(Level::Warn, message, std::forward<Args>(args)...);
}
template <class... Args>
void info(FormatOf<Args...> message, Args&&... args) {
  log<Args...>(Level::Info, message, std::forward<Args>(args)...);
}
template <class... Args>
void debug(FormatOf<Args...> message, Args&&... args) {
  log<Args...>(Level::Debug, message, std::forward<Args>(args)...);
}

}  // namespace logging

template <>
struct fmt::formatter<logging::Path> {
  constexpr auto parse(fmt::format_parse_context& format) { return format.begin(); }
  auto format(const logging::Path& path, fmt::format_context& context) const {
    return std::copy(path.text.begin(), path.text.end(), context.out());
  }
};
