#pragma once

#include <webkit2/webkit2.h>

#include "shell/context.h"

/// Lets WebDriver drive the window. CMake chooses the source file: automation.cpp for tests,
/// no_automation.cpp for what people get.
namespace shell::automation {

/// Whether the web view is to be made for it.
bool is_allowed();

/// Hands `view` to every session. `program` must outlive the view.
void offer(WebKitWebView* view, const Context& program);

}  // namespace shell::automation
