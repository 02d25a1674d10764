/*
 * Runs the loop that carries waiting problems to the cloud service. A round waits, takes what is
 * queued, wraps it in a Body and posts it. A batch that was not dealt with goes back into the
 * queue and makes the next wait longer. The loop ends once the clock's wait gives false.
 */
#include "error_report/sender.h"

#include "api/this_computer.h"
#include "base/text.h"
#include "error_report/error_report.h"

namespace error_report {

namespace {

using std::chrono::seconds;

constexpr seconds kAfterStart{30};
constexpr seconds kBetweenSends{60};
constexpr seconds kAfterFailure{300};

struct Body {
  std::string source = "desktop_app";
  std::optional<std::string> app_version;
  std::optional<std::string> os_version;
  std::vector<Problem> errors;
  uint64_t suppressed = 0;

  static constexpr auto fields = record::fields(
      record::field("source", &Body::source), record::left_out("app_version", &Body::app_version),
      record::left_out("os_version", &Body::os_version), record::field("errors", &Body::errors),
      record::field("suppressed", &Body::suppressed));
};

/// "Debian GNU/Linux 12 (build 6.1.0)", or the part that is known.
std::optional<std::string> os_version() {
  constexpr std::size_t kLongest = 80;
  const auto [name, version] = api::os_name_and_version();
  // With only one of the two known, that one is returned alone; with neither, the result is empty.
  if (!name || !version) return name ? name : version;
  return text::cut(*name + " (" + *version + ")", kLongest);
}

/// Whether the service has dealt with the batch: it took it, or it never will.
bool send(const api::ApiClient& client, const Batch& batch) {
  const Body body{.app_version = batch.version,
                  .os_version = os_version(),
                  .errors = batch.problems,
                  .suppressed = batch.suppressed};
  const api::http::Outcome outcome =
      client.send(client.post("/api/v1/desktop/errors", body).with_bearer(client.get_token()));
  const auto* answer = std::get_if<api::http::Answer>(&outcome);
  // 413 and 422 refuse this very batch, so sending it again would not help. A 500, or no answer at
  // all, gives false, and the batch is kept for later.
  return answer != nullptr && (answer->is_success() || answer->status == 413 || answer->status == 422);
}

}  // namespace

void send_waiting(const api::ApiClient& client, const Clock& clock, std::stop_token stop) {
  for (seconds next = kAfterStart; clock.wait(stop, next);) {
    // Set anew in each round, so the 300 seconds hold for one wait after a failure.
    next = kBetweenSends;
    std::optional<Batch> batch = take();
    if (!batch || send(client, *batch)) continue;
    put_back(std::move(*batch));
    next = kAfterFailure;
  }
}

}  // namespace error_report
