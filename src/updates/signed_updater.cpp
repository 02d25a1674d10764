/*
 * Asks the feed for a newer release, downloads its program and replaces the running one. ask gives
 * a Release or nothing; download and install take that Release, and both run check over the bytes,
 * so install does not depend on what download found. Both requests go through fetch, which turns a
 * failed exchange into an error. can_install and install compare the program's file with the
 * identity noted at construction, so a file that was exchanged since then is not overwritten.
 */
#include "updates/signed_updater.h"

#include <cerrno>
#include <fmt/format.h>

#include "api/plain.h"
#include "base/files.h"
#include "updates/put_in_place.h"
#include "updates/release_signature.h"
#include "updates/version_order.h"

namespace updates {

namespace {

using namespace std::chrono_literals;
using api::http::Failure;

constexpr std::chrono::seconds kLongestConnecting = 20s;
constexpr std::chrono::seconds kLongestSilence = 60s;
constexpr std::chrono::seconds kLongestDownload = 1h;
// 512 MiB. The product is computed as int before it is widened, so a limit of 2048 MiB or more
// needs a wider first factor.
constexpr uint64_t kLargestProgram = 512 * 1024 * 1024;
/// Its notes go to the pages with each change of the status.
constexpr uint64_t kLargestOffer = 1024 * 1024;

/// Why there is no answer. A refused certificate does not pass by itself.
AppError unanswered(const Failure& failure, std::chrono::seconds limit,
                    std::chrono::steady_clock::time_point begun) {
  if (failure.kind == Failure::Kind::NoService) return api::plain::no_service();
  // A Config error, where the failures below are Io errors.
  if (failure.kind == Failure::Kind::CertificateRefused) return error::config(failure.reason);
  // ECANCELED sets a request that was stopped apart from one that failed, which carries EIO.
  if (failure.kind == Failure::Kind::Stopped) return {error::Kind::Io, failure.reason, ECANCELED};
  // Connecting and silence have shorter limits of their own, so the whole limit is named only when
  // that much time has passed. A download that falls silent early gives the client's reason, not
  // "within 3600 seconds".
  const bool over =
      failure.kind == Failure::Kind::TimedOut && std::chrono::steady_clock::now() - begun >= limit;
  return {error::Kind::Io,
          over ? fmt::format("it was not done within {} seconds", limit.count()) : failure.reason, EIO};
}

/// The body of a successful answer.
Result<std::string> fetch(const api::http::Client& http, const api::http::Request& request,
                          std::chrono::seconds limit) {
  const auto begun = std::chrono::steady_clock::now();
  api::http::Outcome outcome = http.send(request);
  if (const auto* failure = std::get_if<Failure>(&outcome)) return unanswered(*failure, limit, begun);
  auto& answer = std::get<api::http::Answer>(outcome);
  if (!answer.is_success()) return error::config("the answer is " + api::plain::status_text(answer.status));
  // 204 means No Content, so it must be handled before an empty body counts as an error. ask takes
  // the empty text as no offer.
  if (answer.status == 204) return std::string();
  std::string body = TRY(std::move(answer.body));
  if (body.empty()) return error::config("the answer is empty");  // some proxies answer so, whatever is asked
  return body;
}

}  // namespace

// The identity is taken once, so it is that of the file as it stood at this moment. Later checks
// measure against it.
SignedUpdater::SignedUpdater(Settings settings, const api::http::Client& http)
    : settings_(std::move(settings)),
      http_(http),
      running_file_(files::facts(settings_.program).value_or({}).identity) {}

std::string SignedUpdater::feed() const {
  std::string address = settings_.address;
  for (const auto& [name, value] : {std::pair<std::string_view, std::string>{"{{target}}", "darwin"},
                                    {"{{arch}}", "x86_64"},
                                    {"{{current_version}}", settings_.running_version},
                                    {"{{bundle_type}}", "executable"}}) {
    // Only the first occurrence of each placeholder is filled in, and an address may leave any of
    // them out.
    const std::size_t at = address.find(name);
    if (at != std::string::npos) address.replace(at, name.size(), api::http::query_value(value));
  }
  return address;
}

Result<std::optional<Release>> SignedUpdater::ask(const std::optional<std::string>& install_id,
                                                  std::chrono::seconds limit) const {
  api::http::Request request{.url = feed(),
                             .longest = limit,
                             .longest_connecting = kLongestConnecting,
                             .longest_silence = kLongestSilence,
                             .largest_answer = kLargestOffer};
  if (install_id) request.headers.emplace_back("X-Install-Id", *install_id);
  const std::string told = TRY(fetch(http_, request, limit));
  if (told.empty()) return std::optional<Release>();
  Release release = TRY(record::read<Release>(told));
  // An offer that is not newer is no error. With 1.3.0 running, both 1.3.0 and 1.2.9 give nothing.
  if (!is_newer(release.version, settings_.running_version)) return std::optional<Release>();
  return std::optional(std::move(release));
}

Result<> SignedUpdater::can_install() const { return can_be_replaced(settings_.program, running_file_); }

Result<Program> SignedUpdater::download(const Release& release, const Percent& percent) const {
  int last = 0;
  const auto tell = [&](uint64_t so_far, std::optional<uint64_t> of) {
    // Without a total there is no percentage to tell.
    if (!of) return;
    // Whole percents, rounded down: 50 of 201 bytes give 24. The cap holds when more arrives than
    // was announced.
    const int now = static_cast<int>(std::min<uint64_t>(so_far * 100 / *of, 100));
    // Told only when the number changes, not for each piece that arrives. As last starts at 0, a
    // first 0 is not told.
    if (now != last) percent(last = now);
  };
  auto program = std::make_shared<std::string>(TRY(fetch(http_,
                                                         {.url = release.url,
                                                          .longest = kLongestDownload,
                                                          .longest_connecting = kLongestConnecting,
                                                          .longest_silence = kLongestSilence,
                                                          .largest_answer = kLargestProgram,
                                                          .follow_redirects = true,
                                                          .arrived = tell},
                                                         kLongestDownload)));
  // Bytes that fail the check are never handed to the caller.
  TRY(check(release, *program));
  return Program(std::move(program));
}

Result<> SignedUpdater::install(const Release& release, const std::string& program) const {
  // The release and the bytes come from the caller and may not be the pair that download checked.
  TRY(check(release, program));
  // Asked before anything is written, so a person without the rights gets the sentence that says
  // who can update. put_in_place compares the identity once more right before its rename.
  TRY(can_install());
  return put_in_place(settings_.program, running_file_, program);
}

Result<> SignedUpdater::check(const Release& release, std::string_view program) const {
  if (!is_newer(release.version, settings_.running_version))
    return error::config("version " + release.version + " is not newer");
  // The signed comment must name the very version that the release claims. An older program with
  // its own valid signature, offered under a higher number, passes the test above but fails here.
  return check_signature(settings_.public_key, release.signature, program, "Quelvane " + release.version);
}

}  // namespace updates
