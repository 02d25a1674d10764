#include "network_cutoff/commands.h"

#include "protection_service/link.h"

namespace network_cutoff {

namespace {

using protection_service::ServiceLink;

/// What the service last told. It holds until the service tells something else: the network stays cut while
/// the service is silent.
class LastStatus {
 public:
  Json renewed(ServiceLink& link) {
    if (link.delegated()) {
      if (Result<Json> status = link.call<Json>({"network_cutoff"}); status.ok()) {
        *last_.lock_anyway() = std::move(*status);
      }
    }
    return *last_.lock_anyway();
  }
  void given_back() { *last_.lock_anyway() = not_cut_off(); }

 private:
  static Json not_cut_off() { return Json::Object{{"on", false}}; }

  Locked<Json> last_ = Locked<Json>(not_cut_off());
};

Result<std::string> release(ServiceLink& link, LastStatus& last, const std::string& code) {
  constexpr std::size_t kLongestCode = 64;
  if (code.size() > kLongestCode) {
    return error::config("That is not a release code. It has 12 letters and numbers, like B3ZN-6YHF-2GLC.");
  }
  // It may just have come back, and nobody should restart the computer for that.
  if (!link.delegated()) link.refresh();
  if (!link.delegated()) {
    return error::config(
        "Quelvane's background service is not running, so the code cannot be checked here. "
        "Restart the computer, then try again.");
  }
  const Json answer = TRY(link.call<Json>({"network_cutoff_release", {{"code", code}}}));
  last.given_back();
  const Json* said = answer.find("said");
  const auto* text = said != nullptr ? said->as<std::string>() : nullptr;
  return text != nullptr ? *text : std::string("Network given back.");
}

}  // namespace

void add_network_cutoff_commands(shell::Commands& commands) {
  const auto last = std::make_shared<LastStatus>();
  commands.add("network_cutoff_status", [last](Service<ServiceLink> link) { return last->renewed(*link); });
  commands.add("release_network_cutoff", [last](Service<ServiceLink> link, Arg<"code", std::string> code) {
    return release(*link, *last, code);
  });
}

}  // namespace network_cutoff
