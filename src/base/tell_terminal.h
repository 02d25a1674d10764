#pragma once

#include <cstdio>
#include <fmt/format.h>

/// Says a line to whoever started the program in a terminal. Most often nobody did, and a line that can't be
/// written harms nothing: fmt::print would throw then.
template <class... Args>
void tell_terminal(fmt::format_string<Args...> text, Args&&... args) {
  std::fputs((fmt::format(text, std::forward<Args>(args)...) + '\n').c_str(), stderr);
}
