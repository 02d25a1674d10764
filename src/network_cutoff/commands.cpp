#include "network_cutoff/commands.h"

#include "db/database.h"
#include "platform/computer.h"
#include "protection_service/link.h"

namespace network_cutoff {

namespace {

using protection_service::ServiceLink;

/// What the service last told. It holds until the service tells something else: the network stays cut while
/// the service is silent, whether this program starts anew or not. Only the computer's own start opens it,
/// until the service comes.
class LastStatus {
 public:
  Json renewed(ServiceLink& link, db::Database& store) {
    if (link.delegated()) {
      if (Result<Json> status = link.call<Json>({"network_cutoff"}); status.ok()) keep(*status, store);
    }
    return known(*last_.lock_anyway(), store);
  }
  void given_back(db::Database& store) { keep(not_cut_off(), store); }

 private:
  static constexpr std::string_view kKey = "network_cutoff.last_status";

  struct Kept {
    std::optional<std::string> run;
    Json status;
    static constexpr auto fields =
        record::fields(record::field("run", &Kept::run), record::field("status", &Kept::status));
  };

  static Json not_cut_off() { return Json::Object{{"on", false}}; }

  static const Json& known(std::optional<Json>& last, db::Database& store) {
    if (!last) {
      const auto kept = record::read<Kept>(store.setting_or(kKey, ""));
      last = kept.ok() && kept->run && kept->run == platform::run_id() ? kept->status : not_cut_off();
    }
    return *last;
  }
  void keep(const Json& status, db::Database& store) {
    const auto last = last_.lock_anyway();
    if (known(*last, store) == status) return;
    *last = status;
    // What can't be written holds for this run of the program.
    store.set_setting(kKey, record::write(Kept{platform::run_id(), status})).ignore();
  }

  Locked<std::optional<Json>> last_;
};

Result<std::string> release(ServiceLink& link, db::Database& store, LastStatus& last,
                            const std::string& code) {
  constexpr std::size_t kLongestCode = 64;
  if (code.size() > kLongestCode) {
    return error::config("That is not a release code. It has 12 letters and numbers, like B3ZN-6YHF-2GLC.");
  }
  // It may just have come back, and nobody should restart the computer for that.
  if (!link.delegated()) link.refresh();
  TRY(link.require(
      "Quelvane's background service is not running, so the code cannot be checked here. Restart the "
      "computer, then try again."));
  const Json answer = TRY(link.call<Json>({"network_cutoff_release", {{"code", code}}}));
  last.given_back(store);
  const Json* said = answer.find("said");
  const auto* text = said != nullptr ? said->as<std::string>() : nullptr;
  return text != nullptr ? *text : std::string("Network given back.");
}

}  // namespace

void add_network_cutoff_commands(shell::Commands& commands) {
  const auto last = std::make_shared<LastStatus>();
  using Link = Shared<ServiceLink>;
  using Store = Shared<db::Database>;
  commands.add("network_cutoff_status",
               [last](Link link, Store store) { return last->renewed(*link, *store); });
  commands.add("release_network_cutoff", [last](Link link, Store store, Arg<"code", std::string> code) {
    return release(*link, *store, *last, code);
  });
}

}  // namespace network_cutoff
