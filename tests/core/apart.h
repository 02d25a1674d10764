#pragma once

#include <fstream>
#include <functional>
#include <sched.h>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

/// As the system wants it of a process that takes accounts of its own. After fork() the thread sanitizer
/// would start a thread there.
inline pid_t fork_with_one_thread() { return ::_Fork(); }

/// In a process that may change the system's settings for itself alone; 0 when all went well, 2
/// where the system allows no such process.
inline int apart(const std::function<int()>& work) {
  const pid_t child = fork_with_one_thread();
  if (child == 0) {
    const std::string user = std::to_string(::getuid()), group = std::to_string(::getgid());
    if (::unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0) ::_exit(2);
    std::ofstream("/proc/self/uid_map") << "0 " << user << " 1";
    std::ofstream("/proc/self/setgroups") << "deny";
    std::ofstream("/proc/self/gid_map") << "0 " << group << " 1";
    ::_exit(work());
  }
  int status = 0;
  ::waitpid(child, &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}
