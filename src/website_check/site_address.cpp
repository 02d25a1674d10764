/*
 * Turns what a person typed into a Site with a host in one normal spelling and a port, or into a
 * sentence that says it is no address. read_site_address adds a missing scheme, read_url cuts the
 * text down to host and port, and read_host decides between IPv6, IPv4 and a name. The order
 * matters: percent codes and international letters are resolved before the host is tested for
 * being an IPv4 address, because they can turn into digits and dots. Each helper returns nothing
 * for input it can't accept, and that ends the reading.
 */
#include "website_check/site_address.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>
#include <memory>
#include <optional>
#include <unicode/bytestream.h>
#include <unicode/idna.h>
#include <vector>

#include "base/ip_address.h"
#include "base/text.h"

namespace website_check {

namespace {

// In bytes, of the trimmed text before a scheme is added.
constexpr std::size_t kLongestAddress = 2048;

// There is one part more than there are separators: "a..b" gives "a", "" and "b", and empty text
// gives one empty part. So back() is valid on the result. The parts point into the caller's text,
// which must outlive them.
std::vector<std::string_view> split(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  for (std::size_t end; (end = text.find(separator)) != std::string_view::npos; text.remove_prefix(end + 1))
    parts.push_back(text.substr(0, end));
  parts.push_back(text);
  return parts;
}

// Takes hexadecimal digits whatever the base; read_number refuses those too large for its own.
std::optional<unsigned> digit_value(char c) {
  if (text::is_ascii_digit(c)) return c - '0';
  const char lower = text::ascii_lower(c);
  return lower >= 'a' && lower <= 'f' ? std::optional<unsigned>(lower - 'a' + 10) : std::nullopt;
}

/// With "0x" in front a hexadecimal number, with "0" an octal one. What is too large stays too large.
std::optional<uint64_t> read_number(std::string_view text) {
  if (text.empty()) return std::nullopt;
  unsigned base = 10;
  // "010" is 8 and "0x10" is 16, while "09" is no number. A lone "0" stays decimal, and "0x" with
  // nothing behind it is 0.
  if (text.starts_with("0x") || text.starts_with("0X")) base = 16, text.remove_prefix(2);
  else if (text.size() > 1 && text.front() == '0') base = 8, text.remove_prefix(1);
  constexpr uint64_t kTooLarge = uint64_t{1} << 32;
  uint64_t number = 0;
  for (const char c : text) {
    const std::optional<unsigned> digit = digit_value(c);
    if (!digit || *digit >= base) return std::nullopt;
    // Capping at each digit keeps the product far below 64 bits, however long the text is. The
    // cap, 2^32, is the highest limit in read_ipv4, so a capped number is refused there.
    number = std::min(number * base + *digit, kTooLarge);
  }
  return number;
}

/// The parts of what browsers take for an IPv4 address, since its last part is a number; none for a name.
std::vector<std::string_view> parts_of_ipv4(std::string_view host) {
  std::vector<std::string_view> parts = split(host, '.');
  // One dot at the end is allowed, as in "127.0.0.1.". The size test leaves at least one part for
  // back().
  if (parts.size() > 1 && parts.back().empty()) parts.pop_back();
  const std::string_view last = parts.back();
  const bool has_only_digits = !last.empty() && std::all_of(last.begin(), last.end(), text::is_ascii_digit);
  return has_only_digits || read_number(last) ? parts : std::vector<std::string_view>();
}

/// "127.1" and "0x7f000001" are 127.0.0.1: the last number fills what the others leave.
std::optional<std::string> read_ipv4(const std::vector<std::string_view>& parts) {
  if (parts.size() > 4) return std::nullopt;
  uint64_t address = 0;
  for (std::size_t i = 0; i < parts.size(); ++i) {
    const std::optional<uint64_t> number = read_number(parts[i]);
    const bool is_last = i + 1 == parts.size();
    // The last number may fill all bytes that are left. In "127.1" it stands at i = 1 and must be
    // below 2^24; the address is 127 * 2^24 + 1, which is 127.0.0.1. With four parts the limit is
    // 256 for the last one too.
    const uint64_t limit = is_last ? uint64_t{1} << 8 * (4 - i) : 256;
    if (!number || *number >= limit) return std::nullopt;
    address += is_last ? *number : *number << 8 * (3 - i);
  }
  return fmt::format("{}.{}.{}.{}", address >> 24, address >> 16 & 255, address >> 8 & 255, address & 255);
}

/// Groups of hexadecimal digits alone; the first longest row of empty ones is left out.
std::string write_ipv6(const IpAddress& address) {
  std::array<unsigned, 8> groups;
  for (std::size_t i = 0; i < groups.size(); ++i) {
    groups[i] =
        static_cast<uint8_t>(address.bytes()[2 * i]) << 8U | static_cast<uint8_t>(address.bytes()[2 * i + 1]);
  }
  // A gap at groups.size() means none. Starting with a size of 1 leaves a single zero group
  // written as "0".
  std::size_t gap = groups.size(), gap_size = 1;
  for (std::size_t i = 0; i < groups.size(); ++i) {
    std::size_t end = i;
    while (end < groups.size() && groups[end] == 0) ++end;
    // Only a longer row replaces the one found, so the first of two equal rows wins.
    if (end - i > gap_size) gap = i, gap_size = end - i;
  }
  std::string written = "[";
  for (std::size_t i = 0; i < groups.size(); ++i) {
    if (i == gap) {
      // The group before has already written its own colon, so one more makes the "::". For
      // 2001:db8:0:0:0:0:0:1 the gap starts at 2 with size 5, and the result is "[2001:db8::1]".
      written += i == 0 ? "::" : ":";
      // The loop's own step goes past the last group of the gap.
      i += gap_size - 1;
    } else {
      written += fmt::format("{:x}{}", groups[i], i + 1 < groups.size() ? ":" : "");
    }
  }
  return written + "]";
}

/// "%41" is "A". A "%" that begins no such thing stays.
std::string without_percent_codes(std::string_view text) {
  std::string decoded;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // Both digits must be there, so "%4" at the end stays as it is. Decoded text isn't decoded
    // again: "%2541" becomes "%41".
    const auto high = i + 2 < text.size() && text[i] == '%' ? digit_value(text[i + 1]) : std::nullopt;
    const auto low = high ? digit_value(text[i + 2]) : std::nullopt;
    decoded += low ? static_cast<char>(*high << 4 | *low) : text[i];
    if (low) i += 2;
  }
  return decoded;
}

/// International names have an ASCII form, which is what is looked up.
std::optional<std::string> ascii_form(std::string_view name) {
  UErrorCode status = U_ZERO_ERROR;
  // Nontransitional rules keep letters such as "ß" as they are, where the older rules make "ss" of
  // it and so lead to another name.
  const std::unique_ptr<icu::IDNA> rules(
      icu::IDNA::createUTS46Instance(UIDNA_CHECK_BIDI | UIDNA_CHECK_CONTEXTJ |
                                         UIDNA_NONTRANSITIONAL_TO_ASCII | UIDNA_NONTRANSITIONAL_TO_UNICODE,
                                     status));
  if (U_FAILURE(status)) return std::nullopt;
  std::string ascii;
  icu::StringByteSink<std::string> sink(&ascii);
  icu::IDNAInfo info;
  rules->nameToASCII_UTF8({name.data(), static_cast<int32_t>(name.size())}, sink, info, status);
  // These faults of length, hyphens and empty labels don't stop the conversion. is_server_name
  // checks lengths, outer hyphens and empty labels later, after dots at the end are gone. Hyphens
  // in the third and fourth place are accepted for good.
  constexpr uint32_t kAllowed = UIDNA_ERROR_EMPTY_LABEL | UIDNA_ERROR_LABEL_TOO_LONG |
                                UIDNA_ERROR_DOMAIN_NAME_TOO_LONG | UIDNA_ERROR_LEADING_HYPHEN |
                                UIDNA_ERROR_TRAILING_HYPHEN | UIDNA_ERROR_HYPHEN_3_4;
  if (U_FAILURE(status) || (info.getErrors() & ~kAllowed) != 0) return std::nullopt;
  return ascii;
}

/// Whether a certificate could be for this name: labels of letters, digits, "-" and "_", the last of them no
/// number.
bool is_server_name(std::string_view name) {
  // The limits of DNS, in bytes of the ASCII form without a dot at the end.
  constexpr std::size_t kLongestName = 253, kLongestLabel = 63;
  const auto is_label = [](std::string_view label) {
    return !label.empty() && label.size() <= kLongestLabel && label.front() != '-' && label.back() != '-' &&
           std::all_of(label.begin(), label.end(),
                       [](char c) { return text::is_ascii_letter_or_digit(c) || c == '-' || c == '_'; });
  };
  const std::vector<std::string_view> labels = split(name, '.');
  return name.size() <= kLongestName && std::all_of(labels.begin(), labels.end(), is_label) &&
         !std::all_of(labels.back().begin(), labels.back().end(), text::is_ascii_digit);
}

std::optional<std::string> read_host(std::string_view written) {
  if (written.starts_with('[')) {
    // This also refuses a lone "[", so the substr below has both brackets to take off.
    if (!written.ends_with(']')) return std::nullopt;
    const auto address = IpAddress::parse(written.substr(1, written.size() - 2));
    return address && !address->is_v4() ? std::optional(write_ipv6(*address)) : std::nullopt;
  }
  std::optional<std::string> host = ascii_form(text::valid_utf8(without_percent_codes(written)));
  if (!host) return std::nullopt;
  // Once the last part is a number there is no way back to a name: "1.2.3.4.5" is refused.
  if (const auto parts = parts_of_ipv4(*host); !parts.empty()) return read_ipv4(parts);
  while (host->ends_with('.')) host->pop_back();
  return is_server_name(*host) ? host : std::nullopt;
}

/// What stands behind the host: nothing, or a colon and digits, which may be missing. 0 when there is none.
std::optional<uint16_t> read_port(std::string_view written) {
  // The caller cuts the text at a colon or at its end, so anything that isn't empty starts with
  // the colon skipped below.
  if (written.empty()) return 0;
  uint32_t port = 0;
  for (const char c : written.substr(1)) {
    if (!text::is_ascii_digit(c)) return std::nullopt;
    port = port * 10 + static_cast<uint32_t>(c - '0');
    // Checked after each digit, so the number can't overflow on a long row of them.
    if (port > 65535) return std::nullopt;
  }
  return static_cast<uint16_t>(port);
}

std::optional<Site> read_url(std::string url) {
  // Browsers drop tabs and line breaks anywhere in an address, such as those of a link copied over
  // two lines.
  std::erase_if(url, [](char c) { return c == '\t' || c == '\n' || c == '\r'; });
  std::string_view rest = url;
  const auto is_blank = [](char c) { return c >= 0 && c <= ' '; };
  while (!rest.empty() && is_blank(rest.front())) rest.remove_prefix(1);
  while (!rest.empty() && is_blank(rest.back())) rest.remove_suffix(1);

  const std::string scheme = text::ascii_lower(rest.substr(0, rest.find(':')));
  if (scheme != "http" && scheme != "https") return std::nullopt;
  rest.remove_prefix(std::min(scheme.size() + 1, rest.size()));
  // Browsers take any number of slashes, and backslashes too, so "https:\\example.org" works.
  rest.remove_prefix(std::min(rest.find_first_not_of("/\\"), rest.size()));
  rest = rest.substr(0, rest.find_first_of("/\\?#"));
  if (const std::size_t name_end = rest.rfind('@'); name_end != std::string_view::npos)
    rest.remove_prefix(name_end + 1);

  // The search for the port's colon starts at the closing bracket, past the colons inside an IPv6
  // address. With no closing bracket everything counts as the host, and read_host refuses it.
  const std::size_t bracket = rest.starts_with('[') ? rest.find(']') : 0;
  const std::size_t host_end = std::min(rest.find(':', std::min(bracket, rest.size())), rest.size());
  const std::optional<std::string> host = read_host(rest.substr(0, host_end));
  const std::optional<uint16_t> port = read_port(rest.substr(host_end));
  if (!host || !port) return std::nullopt;
  const bool is_usual = rest.size() <= host_end + 1 || *port == (scheme == "http" ? 80 : 443);
  return Site{*host, is_usual ? uint16_t{443} : *port};
}

}  // namespace

std::string Site::name() const { return port == 443 ? host : fmt::format("{}:{}", host, port); }

std::string Site::host_without_brackets() const {
  return host.starts_with('[') ? host.substr(1, host.size() - 2) : host;
}

std::string Site::url() const { return fmt::format("https://{}:{}/", host, port); }

// A name without a dot, such as "localhost", belongs to a local network and is no public website.
bool Site::is_public_website() const {
  return port == 443 && host.find('.') != std::string::npos && !IpAddress::parse(host_without_brackets());
}

Result<Site> read_site_address(std::string_view typed) {
  typed = text::trim(typed);
  if (typed.empty()) return error::config("Type the website's address first.");
  std::optional<Site> site;
  if (typed.size() <= kLongestAddress) {
    const bool has_scheme = typed.find("://") < typed.find_first_of("/?#");
    site = read_url((has_scheme ? "" : "https://") + std::string(typed));
  }
  if (site) return *site;
  return error::config(
      "That is not a website's address. Type it as in the browser, such as www.wikipedia.org.");
}

}  // namespace website_check
