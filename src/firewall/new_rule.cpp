#include "firewall/new_rule.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>

#include "base/text.h"

namespace firewall {

namespace {

constexpr std::size_t kLongestName = 255;

bool holds_control_character_or(const std::string& text, std::u32string_view forbidden) {
  for (std::size_t at = 0; at < text.size();) {
    const char32_t character = text::next_character(text, at);
    if (text::is_control_character(character) || forbidden.find(character) != forbidden.npos) return true;
  }
  return false;
}

Result<std::string> check_name(const std::string& typed) {
  const std::string name(text::trim(typed));
  if (name.empty()) return error::config("Give the rule a name.");
  if (text::count_characters(name) > kLongestName)
    return error::config(fmt::format("A rule's name can be up to {} characters.", kLongestName));
  if (holds_control_character_or(name, U"\""))
    return error::config("A rule's name cannot contain a double quote or a line break.");
  if (text::same_ignoring_case(name, "all"))
    return error::config("\"all\" means every rule to the system, so a rule cannot be called that.");
  return name;
}

std::string lower(const std::string& typed) { return text::lower(text::trim(typed)); }

Result<std::string> check_direction(const std::string& typed) {
  const std::string direction = lower(typed);
  if (direction == "in" || direction == "inbound") return std::string("in");
  if (direction == "out" || direction == "outbound") return std::string("out");
  return error::config("Direction must be 'in' or 'out'.");
}

Result<std::string> check_action(const std::string& typed) {
  std::string action = lower(typed);
  if (action == "allow" || action == "block") return action;
  return error::config("Action must be 'allow' or 'block'.");
}

Result<std::string> check_protocol(const std::string& typed) {
  const std::string protocol = lower(typed);
  if (protocol == "tcp" || protocol == "udp") return text::ascii_upper(protocol);
  if (protocol == "any") return protocol;
  return error::config("Protocol must be TCP, UDP or Any.");
}

Result<unsigned> check_port(std::string_view port) {
  if (port.empty() || !std::ranges::all_of(port, text::is_ascii_digit)) {
    return error::config(
        fmt::format("\"{}\" is not a port. Use a number from 1 to 65535, a range such as 1000-2000, "
                    "or several separated by commas.",
                    port));
  }
  uint16_t number = 0;
  const auto read = std::from_chars(port.data(), port.data() + port.size(), number);
  if (read.ec == std::errc() && number > 0) return unsigned{number};
  return error::config(fmt::format("{} is not a port: ports go from 1 to 65535.", port));
}

/// One piece of the list: a port or a range.
Result<std::string> check_piece(std::string_view piece) {
  if (piece.empty()) return error::config("One of the ports in the list is empty.");
  const std::size_t dash = piece.find('-');
  if (dash == std::string_view::npos) return std::to_string(TRY(check_port(piece)));
  const unsigned first = TRY(check_port(text::trim(piece.substr(0, dash))));
  const unsigned last = TRY(check_port(text::trim(piece.substr(dash + 1))));
  if (last < first) return error::config(fmt::format("{} ends before it starts.", piece));
  return fmt::format("{}-{}", first, last);
}

Result<std::optional<std::string>> check_ports(const std::string& typed) {
  std::string_view rest = text::trim(typed);
  if (rest.empty() || text::same_ignoring_case(rest, "any")) return std::optional<std::string>();
  std::string list;
  for (;;) {
    const std::size_t comma = rest.find(',');
    list += (list.empty() ? "" : ",") + TRY(check_piece(text::trim(rest.substr(0, comma))));
    if (comma == std::string_view::npos) return std::optional(list);
    rest.remove_prefix(comma + 1);
  }
}

bool is_full_path(std::string_view path) {
  const bool is_on_drive = path.size() > 2 && text::is_ascii_letter(path[0]) && path.substr(1, 2) == ":\\";
  return is_on_drive || path.starts_with("\\\\") ||
         (path.starts_with('%') && path.find("%\\", 1) != std::string_view::npos);
}

Result<std::optional<std::string>> check_program(const std::string& typed) {
  const std::string path(text::clean_pasted_path(typed));
  if (path.empty() || text::same_ignoring_case(path, "any")) return std::optional<std::string>();
  if (holds_control_character_or(path, U"\"<>|*?"))
    return error::config("A program's path cannot contain \" < > | * ? or a line break.");
  if (!is_full_path(path))
    return error::config("Give the program's full path, such as C:\\Program Files\\App\\app.exe.");
  return std::optional(path);
}

}  // namespace

Result<NewRule> check_new_rule(const std::string& name, const std::string& direction,
                               const std::string& action, const std::string& protocol,
                               const std::string& ports, const std::string& program) {
  NewRule rule;
  rule.name = TRY(check_name(name));
  rule.direction = TRY(check_direction(direction));
  rule.action = TRY(check_action(action));
  rule.protocol = TRY(check_protocol(protocol));
  rule.ports = TRY(check_ports(ports));
  if (rule.ports && rule.protocol == "any") return error::config("A port can only be set for TCP or UDP.");
  rule.program = TRY(check_program(program));
  return rule;
}

Result<> check_existing_rule_name(const std::string& name) {
  const bool is_safe = !text::trim(name).empty() && !text::same_ignoring_case(name, "all") &&
                       !holds_control_character_or(name, U"\"");
  if (is_safe) return {};
  return error::config(
      "This rule's name cannot be passed to the system safely. Change it in Windows Defender Firewall.");
}

}  // namespace firewall
