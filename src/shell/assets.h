#pragma once

#include <string>
#include <string_view>

#include "base/result.h"
#include "shell/context.h"

namespace shell {

/// One file as a page gets it.
struct ServedFile {
  std::string_view type;
  std::string content;
};

/// Unpacks the file of this path, such as "/index.html". A path that matches no file gets the index page,
/// whose router knows the pages. Fails when there is no index page or the packed bytes are damaged.
Result<ServedFile> serve(const Assets& assets, std::string_view path);

}  // namespace shell
