#pragma once

#include <map>
#include <string>
#include <string_view>

namespace sign_in {

/// What stands behind the "?" of an address, decoded. Of two values under one key the later holds; a piece
/// without "=" is left out.
std::map<std::string, std::string> parse_query_params(std::string_view address);

/// "a b" of "a%20b" and "a+b". A "%" without two hexadecimal digits stays; the result is always UTF-8.
std::string url_decode(std::string_view text);

}  // namespace sign_in
