#pragma once

#include <string>

namespace engine {

/// The rules that the program ships with, as the text of a rule file.
std::string built_in_rules();

}  // namespace engine
