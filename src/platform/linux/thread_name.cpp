#include "platform/thread_name.h"

#include <pthread.h>

namespace platform {

namespace {
// The system would give an unnamed thread its parent's name, so the name is kept here.
thread_local std::string this_name;
}  // namespace

void name_this_thread(std::string_view name) {
  constexpr std::size_t kLongest = 15;
  this_name = name;
  pthread_setname_np(pthread_self(), std::string(name.substr(0, kLongest)).c_str());
}

std::string thread_name() { return this_name.empty() ? "unnamed" : this_name; }

}  // namespace platform
