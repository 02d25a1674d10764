/*
 * Turns the query of an address into decoded pairs. The pieces are cut at "&" and at their first
 * "=" before decoding, so "a=1%262" gives "1&2" under "a" rather than two pieces.
 */
#include "sign_in/callback_query.h"

#include <charconv>

#include "base/text.h"

namespace sign_in {

std::map<std::string, std::string> parse_query_params(std::string_view address) {
  std::map<std::string, std::string> values;
  std::size_t end = address.find('?');
  while (end != std::string_view::npos) {
    address.remove_prefix(end + 1);
    end = address.find('&');
    const std::string_view piece = address.substr(0, end);
    const std::size_t equals = piece.find('=');
    if (equals == std::string_view::npos) continue;
    values[url_decode(piece.substr(0, equals))] = url_decode(piece.substr(equals + 1));
  }
  return values;
}

std::string url_decode(std::string_view text) {
  std::string bytes;
  for (std::size_t at = 0; at < text.size(); ++at) {
    // For a "%" at the very end, at + 1 equals text.size(), which substr still accepts; digits is
    // then empty.
    const std::string_view digits = text.substr(at + 1, 2);
    unsigned char byte = 0;
    if (text[at] == '%' && digits.size() == 2 &&
        std::from_chars(digits.begin(), digits.end(), byte, 16).ptr == digits.end()) {
      bytes += static_cast<char>(byte);
      at += 2;
    } else {
      bytes += text[at] == '+' ? ' ' : text[at];
    }
  }
  // Checked once the bytes are together, since one character may come from several escapes, as
  // "%C3%A9" does.
  return text::valid_utf8(bytes);
}

}  // namespace sign_in
