#pragma once

#include <optional>
#include <string>
#include <vector>

#include "protection_service/transport.h"

/// The program as a tool in a terminal, a script or an installer: switches that reach the protection service.
namespace protection_service {

/// When the first argument after the program's path is one of the switches, does its job, prints the outcome
/// and returns the exit status. Nothing for any other arguments.
std::optional<int> run_if_asked(const std::vector<std::string>& arguments, Ipc& ipc);

}  // namespace protection_service
