#include "website_check/commands.h"

#include <condition_variable>
#include <mutex>

#include "shell/app.h"
#include "website_check/check.h"
#include "website_check/connectivity.h"

namespace website_check {

namespace {

/// Lets one check run at a time, in the order in which they came.
class Turns {
 public:
  /// False when the program ends before it is this one's turn.
  bool wait(const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    const uint64_t mine = next_++;
    return ended_.wait(lock, stop, [&] { return running_ == mine; });
  }
  void end() {
    const std::lock_guard lock(mutex_);
    ++running_;
    ended_.notify_all();
  }

 private:
  std::mutex mutex_;
  std::condition_variable_any ended_;
  uint64_t next_ = 0;
  uint64_t running_ = 0;
};

Result<Verdict> check_website(Turns& turns, const api::ApiClient& service, const std::string& address,
                              const std::stop_token& stop) {
  const Site site = TRY(read_site_address(address));
  if (!turns.wait(stop)) return error::config("Quelvane is closing.");
  const std::shared_ptr<void> turn(nullptr, [&](auto) { turns.end(); });
  return check(site, service, stop);
}

Result<> open_for_website(shell::Desktop& desktop, Place place) {
  if (place != Place::SignIn) return error::config("These settings are on Windows only.");
  const Result<> opened = desktop.open(sign_in_address());
  return opened.ok() ? opened : error::config("The browser did not open: " + opened.error().message);
}

}  // namespace

void add_website_check_commands(shell::Commands& commands) {
  commands.add("check_website",
               [turns = std::make_shared<Turns>()](shell::App& app, Service<api::ApiClient> service,
                                                   Arg<"address", std::string> address) {
                 return check_website(*turns, *service, address, app.tasks().stopping());
               });
  commands.add("open_for_website", [](shell::App& app, Arg<"place", Place> place) {
    return open_for_website(app.desktop(), place);
  });
}

}  // namespace website_check
