#pragma once

#include <string>
#include <string_view>
#include <webkit2/webkit2.h>

#include "shell/context.h"

/// Serves the packed pages to the web view, from an address that exists in this program alone.
namespace shell::page_server {

/// The window's first page.
std::string start_address(const Context& program);

/// Whether an address belongs to the program's own pages.
bool is_own(std::string_view address);

/// `program` must outlive `web`.
void start(WebKitWebContext* web, const Context& program);

}  // namespace shell::page_server
