/*
 * Notes the stack at each C++ throw, per thread, since unwinding has destroyed it by the time a
 * handler asks. The text is made only on request, and on the thread that threw.
 */
#include "platform/backtrace.h"

#include <cstdlib>
#include <dlfcn.h>
#include <execinfo.h>

namespace {

constexpr int kMostFrames = 48;

struct Stack {
  void* frames[kMostFrames];
  int count = 0;
};

thread_local Stack last_throw;

}  // namespace

/// Stands in front of the C++ runtime's own throw, notes the stack, and goes on there.
extern "C" [[noreturn]] void __cxa_throw(void* exception, void* type, void (*destructor)(void*)) {
  using Throw = void (*)(void*, void*, void (*)(void*));
  static const auto real_throw = reinterpret_cast<Throw>(dlsym(RTLD_NEXT, "__cxa_throw"));
  // Of a deeper stack the outermost frames are missing.
  last_throw.count = backtrace(last_throw.frames, kMostFrames);
  real_throw(exception, type, destructor);
  std::abort();
}

namespace platform {

std::string backtrace_of_last_throw() {
  // A copy, so that the current stack, taken when nothing was thrown here, doesn't later pass for
  // a throw's.
  Stack stack = last_throw;
  if (stack.count == 0) stack.count = backtrace(stack.frames, kMostFrames);
  char** lines = backtrace_symbols(stack.frames, stack.count);
  if (lines == nullptr) return "";
  std::string text;
  for (int i = 0; i < stack.count; ++i) text.append(lines[i]).append("\n");
  // The lines lie in this same block, so none is freed by itself.
  std::free(lines);
  return text;
}

}  // namespace platform
