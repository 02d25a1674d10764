/*
 * Answers no to automation and offers nothing to the view.
 */
#include "shell/gtk/automation.h"

namespace shell::automation {

bool is_allowed() { return false; }

void offer(WebKitWebView*, const Context&) {}

}  // namespace shell::automation
