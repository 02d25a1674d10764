#pragma once

#include <string>
#include <string_view>

namespace text {

/// A name, or a path, within a sentence that the core writes for people. Characters that would hide or turn
/// what stands beside them become visible, as "‹U+202E›": "cod.exe" must not read "exe.doc". A name that
/// reads from right to left leaves the words around it in their places.
std::string shown_name(std::string_view name);

}  // namespace text
