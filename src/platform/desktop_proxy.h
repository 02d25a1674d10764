#pragma once

#include <string>

namespace platform {

/// The proxy through which the desktop's settings lead to a web address, such as "http://proxy.example:3128";
/// empty for none. It may hold a name and a password, so it enters no log. Where a script on a server
/// decides, this takes as long as that server likes, and nothing ends it.
std::string desktop_proxy(const std::string& url);
/// The same by the environment, as "https_proxy" and "no_proxy" there name it. Answers at once.
std::string environment_proxy(const std::string& url);

}  // namespace platform
