/*
 * Turns the console's details into the order that is kept and shown. The release code is judged
 * first, and an unusable one refuses the whole order before any text is looked at. The texts never
 * refuse it: each is stripped and cut to its own limit, and what is then empty or no mail address
 * is replaced by a default or dropped.
 */
#include "network_cutoff/order.h"

#include "base/base64.h"
#include "base/text.h"

namespace network_cutoff {

namespace {

/// Without control characters and white space at its ends, and at most `longest` characters.
std::string clean(const std::string& said, std::size_t longest) {
  std::string printable;
  for (std::size_t at = 0; at < said.size();) {
    const std::size_t start = at;
    if (!text::is_control_character(text::next_character(said, at)))
      printable += said.substr(start, at - start);
  }
  // Trimmed before the cut, so that blanks in front use up none of `longest`, and again after it,
  // since the cut may fall just behind a space.
  return std::string(text::trim(text::first_characters(text::trim(printable), longest)));
}

std::string clean_or(const std::string& said, std::size_t longest, const char* otherwise) {
  std::string cleaned = clean(said, longest);
  return cleaned.empty() ? otherwise : cleaned;
}

bool is_mail_address(const std::string& text) {
  for (std::size_t at = 0; at < text.size();) {
    if (text::is_white_space(text::next_character(text, at))) return false;
  }
  return text.find('@') != std::string::npos;
}

bool is_usable(const ReleaseCheck& check) {
  const auto salt = base64::decode(check.salt);
  const auto hash = base64::decode(check.hash);
  // Sizes are those after decoding, in bytes. The upper limit on iterations also bounds how long
  // checking a code can take.
  return salt && salt->size() >= 8 && salt->size() <= 64 && hash && hash->size() == 32 &&
         check.iterations >= 10'000 && check.iterations <= 2'000'000;
}

}  // namespace

Result<Order> Order::from_console(const std::string& action, const Details& details) {
  if (!is_usable(details.release)) {
    return error::config(
        "Not cut off: the console's release code is not one this version of Quelvane can check.");
  }
  Order order;
  order.action = clean(action, 64);
  order.organization = clean_or(details.organization, 120, "Your company");
  order.by = clean_or(details.by, 120, "Your administrator");
  if (details.contact) order.contact = clean(*details.contact, 254);
  // An empty contact goes here too, as it has no '@'.
  if (order.contact && !is_mail_address(*order.contact)) order.contact.reset();
  order.reason = clean_or(details.reason, 300, "No reason was given.");
  if (details.at) order.asked_at = clean(*details.at, 40);
  order.release = details.release;
  return order;
}

}  // namespace network_cutoff
