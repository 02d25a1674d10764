#pragma once

#include <fmt/format.h>
#include <functional>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

/// The one logging facility. Records of the program's own code carry a target made from their source file,
/// such as "app_lib::api::plain" for src/api/plain.cpp. Until the set-up step names outputs, records go
/// nowhere.
namespace logging {

enum class Level { Error, Warn, Info, Debug, Trace };  // most severe first

std::string_view name(Level level);

struct Record {
  Level level = Level::Info;
  std::string target;
  std::string message;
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

void write(const Record& record);

/// "app_lib::quit" for ".../src/quit.cpp". A folder of one system ("linux") is left out, and src/lib/ is the
/// root itself.
std::string target_of(std::string_view source_file);

namespace detail {
template <class... Args>
struct Message {
  template <class Text>
  consteval Message(const Text& text, std::source_location where = std::source_location::current())
      : format(text), where(where) {}
  fmt::format_string<Args...> format;
  std::source_location where;
};
bool wanted(Level level);
void write(Level level, std::string message, const std::source_location& where);
}  // namespace detail

template <class... Args>
using Message = detail::Message<std::type_identity_t<Args>...>;

template <class... Args>
void error(Message<Args...> message, Args&&... args) {
  detail::write(Level::Error, fmt::format(message.format, std::forward<Args>(args)...), message.where);
}
template <class... Args>
void warn(Message<Args...> message, Args&&... args) {
  detail::write(Level::Warn, fmt::format(message.format, std::forward<Args>(args)...), message.where);
}
template <class... Args>
void info(Message<Args...> message, Args&&... args) {
  if (!detail::wanted(Level::Info)) return;
  detail::write(Level::Info, fmt::format(message.format, std::forward<Args>(args)...), message.where);
}

}  // namespace logging
