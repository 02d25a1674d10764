/*
 * Looks a password up in lists of leaked ones without sending it. Its digest is made here, the
 * first digits go to the service, and the rest is sought here in the list that comes back.
 * Whatever goes wrong on the way, from the connection to a malformed list, becomes a failure with
 * a sentence for the person, and never an answer of "not leaked".
 */
#include "password_vault/password_breach.h"

#include <array>
#include <openssl/evp.h>

#include "api/plain.h"
#include "base/hasher.h"
#include "base/panic.h"
#include "base/text.h"
#include "build_settings.h"

namespace password_vault {

namespace {

constexpr std::string_view kContext = "breach check";
constexpr std::string_view kUnreached =
    "Could not reach the breached-password service. Check your internet connection and try again.";
constexpr std::string_view kNotTrusted =
    "Could not reach the breached-password service securely: this computer does not trust the certificate on "
    "the connection. If your antivirus or your network inspects secure connections, let Quelvane through, or "
    "try another network.";
constexpr std::string_view kNotAsExpected =
    "The breached-password service did not answer as expected. Try again in a few minutes.";

// Of the 40 hex digits of SHA-1, 5 are sent and 35 are compared here. Both the request and the
// comparison cut at this number, so that the two parts fit together.
constexpr std::size_t kAskedDigits = 5;

AppError failed(std::string_view message, std::string_view detail) {
  return error::config(api::plain::with_reference(message, kContext, detail));
}

/// SHA-1, since the lists are made of it.
std::string digest_of(std::string_view password) {
  std::array<unsigned char, 20> digest;
  if (EVP_Digest(password.data(), password.size(), digest.data(), nullptr, EVP_sha1(), nullptr) != 1) {
    panic("Digests do not work on this computer");
  }
  return text::ascii_upper(hasher::hex_lower({reinterpret_cast<const char*>(digest.data()), digest.size()}));
}

/// The count beside the rest of the digest, or 0. Nothing when the list is none: each line is the rest of a
/// digest, a colon and a count. A page of a hotel's network must not read as "never leaked".
std::optional<uint64_t> find_count(std::string_view list, std::string_view rest_of_digest) {
  uint64_t found = 0;
  bool has_lines = false;
  while (!list.empty()) {
    // The last line may have no line end; then the line reaches to the end of the list, and the
    // limit below keeps the removal within it.
    const std::size_t end = std::min(list.find('\n'), list.size());
    const std::string_view line = text::trim(list.substr(0, end));
    list.remove_prefix(std::min(end + 1, list.size()));
    if (line.empty()) continue;
    const std::string_view digits = line.substr(0, line.find(':'));
    // Equal sizes mean that there is no colon. One bad line makes the whole answer no list.
    if (digits.size() == line.size() || digits.size() != rest_of_digest.size()) return std::nullopt;
    const std::optional<uint64_t> count = text::parse_count(line.substr(digits.size() + 1));
    if (!count) return std::nullopt;
    has_lines = true;
    // The loop goes on after a match, because a later line may still show that this is no list.
    if (found == 0 && text::same_ignoring_case(digits, rest_of_digest)) found = *count;
  }
  // An empty answer has no lines and so is no list either, rather than a count of 0.
  return has_lines ? std::optional(found) : std::nullopt;
}

}  // namespace

Result<PasswordBreach> check_password_breach(const std::string& password, std::stop_token stop) {
  // For "password" the digest begins with 5BAA61E4: "/range/5BAA6" is asked for, and the line
  // sought begins with 1E4.
  const std::string digest = digest_of(password);
  // Of its own, so that no connection links one check with the next.
  const api::http::Client client("Quelvane-Desktop", std::move(stop));
  const api::http::Outcome outcome =
      client.send({.url = api::http::configured_address("QUELVANE_RANGE_URL", kRangeUrl) + "/range/" +
                          digest.substr(0, kAskedDigits)});
  if (const auto* failure = std::get_if<api::http::Failure>(&outcome)) {
    // Told apart because checking the internet connection would not help against a refused
    // certificate.
    const bool refused = failure->kind == api::http::Failure::Kind::CertificateRefused;
    return failed(refused ? kNotTrusted : kUnreached, failure->reason);
  }
  const api::http::Answer& answer = std::get<api::http::Answer>(outcome);
  if (!answer.is_success()) return failed(kNotAsExpected, api::plain::status_text(answer.status));
  // The body can fail by itself even when the status is a success.
  if (!answer.body.ok()) return failed(kNotAsExpected, answer.body.error().message);
  const auto count = find_count(*answer.body, std::string_view(digest).substr(kAskedDigits));
  if (!count) return failed(kNotAsExpected, "an answer that is no list of digests");
  return PasswordBreach{*count != 0, *count};
}

}  // namespace password_vault
