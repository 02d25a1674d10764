/*
 * Asks the cloud service about one website, or only whether it is up, and turns the answer into a
 * ServiceView. ask_service_about sends the request and stops at the first stage that gives nothing
 * more: a failed connection, a refusing status, an unreadable body. What was learned before that
 * stage stays in the view. The JSON is read into the plain records Envelope, Said and
 * SaidCertificate, whose words the read functions then translate. A word they don't know becomes a
 * general value instead of an error.
 */
#include "website_check/service_view.h"

#include "base/text.h"
#include "base/times.h"

namespace website_check {

namespace {

constexpr std::chrono::seconds kLongest{20};
constexpr uint64_t kLargestAnswer = 1024 * 1024;

struct Question {
  std::string host;
  static constexpr auto fields = record::fields(record::field("host", &Question::host));
};

struct SaidCertificate {
  std::string sha256;
  std::optional<std::string> until;
  std::string issuer;
  std::optional<std::string> problem;

  static constexpr auto fields = record::fields(record::field("sha256", &SaidCertificate::sha256),
                                                record::field("until", &SaidCertificate::until),
                                                record::or_default("issuer", &SaidCertificate::issuer),
                                                record::field("problem", &SaidCertificate::problem));
};

struct Said {
  std::string state;
  std::optional<std::string> at;
  std::vector<std::string> addresses;
  std::optional<SaidCertificate> certificate;

  static constexpr auto fields = record::fields(
      record::field("state", &Said::state), record::field("at", &Said::at),
      record::or_default("addresses", &Said::addresses), record::field("certificate", &Said::certificate));
};

struct Envelope {
  std::optional<Said> data;
  static constexpr auto fields = record::fields(record::field("data", &Envelope::data));
};

std::optional<std::chrono::sys_seconds> read_time(const std::optional<std::string>& text) {
  return text ? times::parse_rfc3339_seconds(*text) : std::nullopt;
}

// An unlisted word still counts as a fault, so a certificate the service complains about in new
// words is not taken for a good one.
Fault read_fault(const std::string& word) {
  if (word == "ended") return Fault::Ended;
  if (word == "early") return Fault::Early;
  if (word == "name") return Fault::Name;
  if (word == "chain") return Fault::Chain;
  return Fault::Other;
}

std::variant<NotSeenOutside, ServiceCertificate> read_outside(const Said& said) {
  // "seen" without a certificate matches none of the states below either, and so ends as NotAsked.
  if (said.state == "seen" && said.certificate) {
    const SaidCertificate& given = *said.certificate;
    return ServiceCertificate{
        .sha256 = text::ascii_lower(given.sha256),
        .issuer = clean_name(given.issuer),
        .until = read_time(given.until),
        .fault = given.problem ? std::optional(read_fault(*given.problem)) : std::nullopt};
  }
  if (said.state == "no_address") return NotSeenOutside::NoAddress;
  if (said.state == "private") return NotSeenOutside::Private;
  if (said.state == "no_answer") return NotSeenOutside::NoAnswer;
  if (said.state == "not_secure") return NotSeenOutside::NotSecure;
  return NotSeenOutside::NotAsked;
}

}  // namespace

ServiceView ask_service_about(const api::ApiClient& service, const std::optional<std::string>& host) {
  // Only the question about a host carries a body and the bearer token. The request to "/up" goes
  // without both.
  api::http::Request request =
      host ? service.post("/api/v1/desktop/website-certificate", Question{*host}) : service.request("/up");
  if (host) request.with_bearer(service.get_token());
  request.headers.emplace_back("Accept", "application/json");
  request.longest = kLongest;
  request.largest_answer = kLargestAnswer;
  const api::http::Outcome outcome = service.send(request);
  if (const auto* failure = std::get_if<api::http::Failure>(&outcome))
    return {.refused = failure->kind == api::http::Failure::Kind::CertificateRefused};

  const auto& answer = std::get<api::http::Answer>(outcome);
  // Filled before the status is looked at: an error answer too proves that the service can be
  // reached, and its Date header still gives a time.
  ServiceView view{.time = times::parse_http_date(answer.header("Date").value_or("")), .answered = true};
  if (!host || !answer.is_success()) return view;
  const Result<Envelope> envelope = answer.read<Envelope>();
  if (!envelope.ok() || !envelope->data) return view;
  const Said& said = *envelope->data;
  view.outside = read_outside(said);
  for (const std::string& text : said.addresses) {
    // An address that can't be parsed is left out, and the others are kept.
    if (const auto address = IpAddress::parse(text)) view.addresses.push_back(*address);
  }
  // The time in the body replaces the one from the header, but only when it can be read.
  if (const auto at = read_time(said.at)) view.time = at;
  return view;
}

}  // namespace website_check
