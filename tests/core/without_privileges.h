#pragma once

#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

/// While it lives, this thread, and each that it starts, may read only what others let it, whoever runs the
/// tests.
class WithoutPrivileges {
 public:
  WithoutPrivileges() {
    ::syscall(SYS_capget, &whose_, before_);
    __user_cap_data_struct now[2] = {before_[0], before_[1]};
    now[0].effective = now[1].effective = 0;
    ::syscall(SYS_capset, &whose_, now);
  }
  ~WithoutPrivileges() { ::syscall(SYS_capset, &whose_, before_); }

 private:
  __user_cap_header_struct whose_{_LINUX_CAPABILITY_VERSION_3, 0};
  __user_cap_data_struct before_[2] = {};
};
