#pragma once

#include <string>
#include <string_view>

namespace console {

/// Under which a detected file is known to the console: the same for its name and path on every computer, in
/// every report, whatever the path's letter case.
std::string file_ref(std::string_view name, std::string_view path);
/// Alerts about behaviour are known by their ids.
bool is_file_ref(std::string_view ref);

}  // namespace console
