#pragma once

#include <string>

namespace shell {

/// Puts up a desktop notification, or nothing where no service shows them. Only on the main thread.
void show_notification(const std::string& program, const std::string& title, const std::string& body);

}  // namespace shell
