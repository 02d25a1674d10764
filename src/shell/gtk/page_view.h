#pragma once

#include <webkit2/webkit2.h>

#include "shell/context.h"
#include "shell/gtk/gobject.h"

namespace shell {

/// The web view that shows the program's own pages and nothing else: other addresses, new windows, downloads
/// and permissions are refused. A page whose process ended is loaded again. It has loaded nothing yet.
/// `program` must outlive it.
Owned<WebKitWebView> make_page_view(const Context& program);

}  // namespace shell
