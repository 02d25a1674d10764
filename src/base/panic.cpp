#include "base/panic.h"

#include <cstdio>
#include <filesystem>
#include <mutex>
#include <utility>

#include "base/tell_terminal.h"
#include "platform/backtrace.h"
#include "platform/thread_name.h"

namespace {

void print_panic(const PanicInfo& info) {
  tell_terminal("thread '{}' failed: {}", platform::thread_name(), info.text);
}

std::mutex hook_mutex;
PanicHook& current_hook() {
  static PanicHook hook = print_panic;
  return hook;
}

}  // namespace

PanicHook set_panic_hook(PanicHook hook) {
  std::lock_guard lock(hook_mutex);
  return std::exchange(current_hook(), std::move(hook));
}

void add_panic_hook(PanicHook hook) {
  std::lock_guard lock(hook_mutex);
  current_hook() = [hook = std::move(hook), before = std::move(current_hook())](const PanicInfo& info) {
    hook(info);
    before(info);
  };
}

std::string report_panic() noexcept {
  std::string message;
  std::vector<std::string> paths;
  try {
    try {
      throw;
    } catch (const std::filesystem::filesystem_error& failure) {
      message = failure.what();
      paths = {failure.path1(), failure.path2()};
    } catch (const std::exception& exception) {
      message = exception.what();
    } catch (const std::string& text) {
      message = text;
    } catch (const char* text) {
      message = text;
    } catch (...) {
    }
    PanicHook hook;
    {
      std::lock_guard lock(hook_mutex);
      hook = current_hook();
    }
    hook({message.empty() ? "an exception without a text" : message, platform::backtrace_of_last_throw(),
          std::move(paths)});
  } catch (...) {
    std::fputs("a failure could not be reported\n", stderr);
  }
  return message;
}

void raise_panic(const std::string& text, const std::source_location& where) {
  throw Panic(fmt::format("{} ({}:{})", text, where.file_name(), where.line()));
}
