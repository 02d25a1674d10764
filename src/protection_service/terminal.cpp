/*
 * Turns command line switches into requests to the protection service and its replies into printed
 * text and an exit status. run_if_asked picks the handler by the first argument, and the handler
 * checks its own arguments before anything is sent. Network cutoff and web protection share
 * send_and_print, which also takes care of an administrator's approval. The status is 0 when done,
 * 1 when not done and 2 for a wrong command line.
 */
#include "protection_service/terminal.h"

#include <algorithm>
#include <cctype>
#include <fmt/format.h>

#include "base/text.h"

namespace protection_service {

namespace {

constexpr int kDone = 0;
constexpr int kNotDone = 1;
constexpr int kWrongCommandLine = 2;

/// Arguments that are not valid text count as missing.
std::optional<std::string> argument(const std::vector<std::string>& arguments, std::size_t at) {
  if (at >= arguments.size() || !text::is_valid_utf8(arguments[at])) return std::nullopt;
  return arguments[at];
}

// Works from the inside out: values are ordered first, then the members around them by name.
// Arrays keep their order, as it may carry meaning. So {"b": 1, "a": [{"d": 2, "c": 3}]} becomes
// {"a": [{"c": 3, "d": 2}], "b": 1}.
Json in_ascending_order(const Json& json) {
  if (const auto* items = json.as<Json::Array>()) {
    Json::Array ordered;
    for (const Json& item : *items) ordered.push_back(in_ascending_order(item));
    return ordered;
  }
  const auto* members = json.as<Json::Object>();
  if (members == nullptr) return json;
  Json::Object ordered;
  for (const JsonMember& member : *members)
    ordered.push_back({member.name, in_ascending_order(member.value)});
  std::sort(ordered.begin(), ordered.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
  return ordered;
}

struct Wording {
  const char* not_approved;
  bool tells_why_no_answer = true;
};

int send_and_print(Ipc& ipc, const Request& request, const Wording& wording) {
  const Exchange exchange = ask_with_approval(ipc, request);
  // Has to come before the test for a missing answer: the reply then carries the approval's error,
  // which would otherwise be printed as a silent service.
  if (exchange.approval_failed) {
    fmt::print("{}: {}\n", wording.not_approved, exchange.reply.error().message);
    return kNotDone;
  }
  if (!exchange.reply.ok()) {
    if (wording.tells_why_no_answer) {
      fmt::print("The protection service did not answer: {}\n", exchange.reply.error().message);
    } else {
      fmt::print("The protection service did not answer.\n");
    }
    return kNotDone;
  }
  // Only a reply with data counts as success here. Anything else is printed in words and ends with
  // status 1, even a request for approval that comes back after the approval.
  if (const auto* data = std::get_if<Data>(&*exchange.reply)) {
    fmt::print("{}\n", json::write_indented(in_ascending_order(data->data)));
    return kDone;
  }
  const auto* refused = std::get_if<Refused>(&*exchange.reply);
  fmt::print("{}\n", refused != nullptr ? "Refused: " + refused->reason : describe(*exchange.reply));
  return kNotDone;
}

// Takes exactly 64 hexadecimal digits, the length of a SHA-256; 63 digits give status 2 and the
// service is not asked. The outcome shows only in the exit status.
int approve(Ipc& ipc, const std::optional<std::string>& digest) {
  const auto is_hexadecimal = [](unsigned char c) { return std::isxdigit(c) != 0; };
  if (!digest || digest->size() != 64 || !std::all_of(digest->begin(), digest->end(), is_hexadecimal)) {
    return kWrongCommandLine;
  }
  const Result<Reply> reply = ipc.ask({"approve", {{"digest", *digest}}});
  return reply.ok() && std::holds_alternative<Done>(*reply) ? kDone : kNotDone;
}

int network_cutoff(Ipc& ipc, const std::optional<std::string>& choice,
                   const std::optional<std::string>& code) {
  if (!choice || choice == "status") return send_and_print(ipc, {"network_cutoff"}, {"Not done"});
  if (choice == "uninstall") return kDone;
  if (choice == "release" && code) {
    return send_and_print(ipc, {"network_cutoff_release", {{"code", *code}}}, {"Not done", false});
  }
  // Reached only when the code is missing or not valid text, since a release with a code has
  // returned above.
  if (choice == "release") {
    fmt::print(
        "Give the release code your administrator read you: --network-cutoff release B3ZN-6YHF-2GLC\n");
  } else {
    fmt::print("Not a choice: {}. Use --network-cutoff status, or --network-cutoff release <code>.\n",
               *choice);
  }
  return kWrongCommandLine;
}

int web_protection(Ipc& ipc, const std::optional<std::string>& mode) {
  // A missing mode must count as reading: an empty optional differs from every word below, and
  // would otherwise be dereferenced for the message.
  const bool only_reads = !mode || mode == "status";
  if (!only_reads && mode != "on" && mode != "test" && mode != "off") {
    fmt::print("Not a mode: {}. Use --web-protection on, test, off or status.\n", *mode);
    return kWrongCommandLine;
  }
  return send_and_print(ipc, {"web_protection", {{"mode", only_reads ? Json() : Json(*mode)}}},
                        {"Not switched"});
}

}  // namespace

std::optional<int> run_if_asked(const std::vector<std::string>& arguments, Ipc& ipc) {
  // A missing argument compares unequal to every switch, so a plain start falls through to the
  // empty result.
  const std::optional<std::string> role = argument(arguments, 1);
  if (role == "--protection-approve") return approve(ipc, argument(arguments, 2));
  if (role == "--network-cutoff") return network_cutoff(ipc, argument(arguments, 2), argument(arguments, 3));
  if (role == "--web-protection") return web_protection(ipc, argument(arguments, 2));
  if (role == "--uninstall-check") return kDone;
  return std::nullopt;
}

}  // namespace protection_service
