#pragma once

#include <string>
#include <string_view>

#include "base/result.h"

namespace updates {

/// Whether the maker signed these bytes, with this comment. `public_key` and `signature` are whole files of
/// the tool "minisign", each in Base64; the comment is the one that the tool calls trusted. What does not fit
/// is a Config error that tells why.
Result<> check_signature(std::string_view public_key, std::string_view signature, std::string_view bytes,
                         std::string_view comment);

}  // namespace updates
