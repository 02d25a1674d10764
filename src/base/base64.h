#pragma once

#include <optional>
#include <string>
#include <string_view>

/// Base64 with the standard alphabet and "=" padding.
namespace base64 {

std::string encode(std::string_view bytes);
/// Strict: nothing for stray characters, missing padding or set bits behind the last byte. So every text has
/// one form.
std::optional<std::string> decode(std::string_view text);

}  // namespace base64
