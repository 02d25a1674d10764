#include "platform/thread_priority.h"

#include <sys/resource.h>

namespace platform {

void let_others_go_first() {
  constexpr int kNiceness = 10;
  ::setpriority(PRIO_PROCESS, 0, kNiceness);  // on Linux this is the calling thread alone
}

}  // namespace platform
