/*
 * Carries requests for the protection service over HTTP instead of its usual transport.
 * reach_stand_in chooses the way: an empty address gives NoService, any other a StandIn. StandIn
 * posts each request as JSON to that one address and read_reply turns the JSON that comes back
 * into a Reply.
 */
#include "tools/service_stand_in.h"

#include "api/http.h"
#include "base/hasher.h"

namespace tools {

namespace {

using namespace protection_service;
using namespace std::chrono_literals;

/// A reply stands under its kind's name.
Result<Reply> read_reply(const Json& json) {
  // The keys are tried in order and the first one present decides, so a reply with both "status"
  // and "refused" is read as a status. With none of them it is an error that describes the JSON.
  const auto reason = [](const Json& text) { return record::from_json<std::string>(text); };
  if (const Json* status = json.find("status")) return Reply(TRY(record::from_json<Status>(*status)));
  if (json.find("done") != nullptr) return Reply(Done());
  if (const Json* data = json.find("data")) return Reply(Data{*data});
  if (const Json* refused = json.find("refused")) return Reply(Refused{TRY(reason(*refused))});
  if (const Json* needs_admin = json.find("needs_admin")) return Reply(NeedsAdmin{TRY(reason(*needs_admin))});
  return error::serialization("no reply: " + json.describe());
}

class StandIn : public Ipc {
 public:
  StandIn(std::string address, std::stop_token stop)
      : address_(std::move(address)), client_("quelvane", std::move(stop)) {}

  Result<Reply> ask(const Request& request) override {
    // A status request gives up after 3 seconds, while anything else may take 30.
    const api::http::Outcome outcome = client_.send({.method = "POST",
                                                     .url = address_,
                                                     .body = json::write(request.to_json()),
                                                     .longest = request.op == "status" ? 3s : 30s});
    // Only a failure of the exchange itself ends here. An answer that isn't JSON fails in read,
    // and one of no known kind in read_reply.
    if (const auto* failure = std::get_if<api::http::Failure>(&outcome))
      return error::config(failure->reason);
    return read_reply(TRY(std::get<api::http::Answer>(outcome).read<Json>()));
  }

  /// Whoever runs the stand-in is its administrator.
  Result<> approve_as_admin(const Request& request) override {
    // The digest is taken over the same text that ask sends as the body, so the approval names
    // exactly this request. Another way of writing the JSON here would give a digest that doesn't
    // match.
    const std::string digest = hasher::sha256_bytes(json::write(request.to_json()));
    const Reply reply = TRY(ask({"approve", {{"digest", digest}}}));
    if (std::holds_alternative<Done>(reply)) return {};
    return error::config("Not approved: " + describe(reply));
  }

 private:
  std::string address_;
  api::http::Client client_;
};

}  // namespace

// The address is read once, when the link is made, so a later change of the variable has no effect
// on it.
std::shared_ptr<Ipc> reach_stand_in(std::stop_token stop) {
  std::string address = api::http::configured_address("QUELVANE_PROTECTION_SERVICE", "");
  if (address.empty()) return std::make_shared<NoService>();
  return std::make_shared<StandIn>(std::move(address), std::move(stop));
}

}  // namespace tools
