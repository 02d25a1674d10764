/*
 * Reads this process's command line from /proc on the first call and keeps the list for all later
 * ones.
 */
#include "platform/arguments.h"

#include <fstream>
#include <sstream>

namespace platform {

const std::vector<std::string>& arguments() {
  static const std::vector<std::string> arguments = [] {
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::vector<std::string> read;
    // An empty argument stays in the list as an empty string.
    for (std::string argument; std::getline(file, argument, '\0');) read.push_back(argument);
    return read;
  }();
  return arguments;
}

}  // namespace platform
