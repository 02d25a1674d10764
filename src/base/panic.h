#pragma once

#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/located_format.h"

/// A failure that nobody can handle where it happens: a broken assumption, not a disk that is full (that is a
/// Result). It ends its thread or command, never the process, and reaches the panic hook.
class Panic : public std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// What the hook is told: the text with its place in the source, as far as known, and the stack of the throw.
struct PanicInfo {
  std::string text;
  std::string backtrace;
  /// As they stand in the text.
  std::vector<std::string> paths;
};

using PanicHook = std::function<void(const PanicInfo&)>;

/// Puts a hook in place and returns the one before it. The first hook writes to standard error.
PanicHook set_panic_hook(PanicHook hook);
/// From now on `hook` hears of every panic, and then the hooks before it.
void add_panic_hook(PanicHook hook);

/// Only in a catch block: tells the hook of the exception being handled and returns its message, or nothing
/// where the exception carries no text.
std::string report_panic() noexcept;

[[noreturn]] void raise_panic(const std::string& text, const std::source_location& where);

template <class... Args>
[[noreturn]] void panic(FormatOf<Args...> message, Args&&... args) {
  raise_panic(fmt::format(message.text, std::forward<Args>(args)...), message.where);
}
