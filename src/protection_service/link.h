#pragma once

#include <atomic>
#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/locked.h"
#include "protection_service/transport.h"

namespace protection_service {

/// The application's one link to the protection service. A feature that the service can serve asks
/// delegated() first: when it is true the work goes to the service through call(), otherwise the application
/// does it itself.
class ServiceLink {
 public:
  /// A link that is not wanted never delegates and never asks for the status.
  ServiceLink(std::shared_ptr<Ipc> ipc, bool wanted) : ipc_(std::move(ipc)), wanted_(wanted) {}

  bool is_wanted() const { return wanted_; }
  /// As if it had never been wanted: for when nobody keeps the status current.
  void switch_off() { wanted_ = false; }

  /// Whether the service carries the protection work. Does not talk to it.
  bool delegated();
  /// For what only the service can do: fails with this sentence for the person while delegated() is false.
  Result<> require(std::string_view otherwise) {
    return delegated() ? Result<>() : error::config(std::string(otherwise));
  }

  /// Asks the service for its status and keeps the answer. Waits for the service.
  void refresh();
  /// For a page that asks every few seconds: renews the status that is kept, at most once in two seconds.
  /// Does not change who carries the work. Waits for the service.
  void freshen();

  /// What the service's last status tells; nothing while it doesn't carry the work.
  std::optional<ModuleRun> module(std::string_view id);
  std::optional<types::FindingSummary> findings();
  /// Those that the service watches.
  std::optional<std::vector<std::string>> folders();

  /// Has the service switch one of its modules. Waits for it, and fails like call().
  Result<> switch_module(const std::string& id, bool on) {
    return call({"module", {{"id", id}, {"enabled", on}}});
  }

  /// Sends one request and reads the reply as a T; `void` needs no data. Waits for the service, so never on
  /// the main thread. Fails with kind Config and a sentence for the person.
  template <class T = void>
  Result<T> call(const Request& request) {
    const Json data = TRY(exchange(request));
    if constexpr (std::is_void_v<T>) {
      return {};
    } else {
      return error::or_tell("The protection service's answer could not be read", record::from_json<T>(data));
    }
  }

 private:
  std::optional<Status> status();
  /// The reply's data; null for a reply without any.
  Result<Json> exchange(const Request& request);

  std::shared_ptr<Ipc> ipc_;
  std::atomic<bool> wanted_;
  Locked<std::optional<Status>> status_;
  /// How often the status was asked for, and which time `status_` comes from: an older answer may come later.
  std::atomic<uint64_t> asked_ = 0;
  std::atomic<uint64_t> answered_ = 0;
  Locked<std::optional<std::chrono::steady_clock::time_point>> freshened_at_;
};

}  // namespace protection_service
