#pragma once

#include <fmt/format.h>
#include <functional>
#include <source_location>
#include <stdexcept>
#include <string>

/// A failure that nobody can handle where it happens: a broken assumption, not a disk that is full (that is a
/// Result). It ends its thread or command, never the process, and reaches the panic hook.
class Panic : public std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// What the hook is told: the text with its place in the source, as far as known, and the stack of the throw.
struct PanicInfo {
  std::string text;
  std::string backtrace;
};

using PanicHook = std::function<void(const PanicInfo&)>;

/// Puts a hook in place and returns the one before it. The first hook writes to standard error.
PanicHook set_panic_hook(PanicHook hook);

/// Only in a catch block: tells the hook of the exception being handled and returns its message, or nothing
/// where the exception carries no text.
std::string report_panic() noexcept;

namespace panic_detail {
template <class... Args>
struct Message {
  template <class Text>
  consteval Message(const Text& text, std::source_location where = std::source_location::current())
      : format(text), where(where) {}
  fmt::format_string<Args...> format;
  std::source_location where;
};
[[noreturn]] void raise(const std::string& text, const std::source_location& where);
}  // namespace panic_detail

template <class... Args>
[[noreturn]] void panic(panic_detail::Message<std::type_identity_t<Args>...> message, Args&&... args) {
  panic_detail::raise(fmt::format(message.format, std::forward<Args>(args)...), message.where);
}
