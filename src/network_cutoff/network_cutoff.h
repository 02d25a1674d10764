#pragma once

#include <filesystem>
#include <functional>
#include <variant>

#include "base/files.h"
#include "base/locked.h"
#include "network_cutoff/state.h"
#include "platform/packet_filter.h"

namespace network_cutoff {

/// Cuts this computer off the network on its company's order, and gives it back. What holds is saved, so that
/// it outlives restarts. It belongs to the protection service's process; several processes may have one for
/// the same folder.
///
/// Results and failures are sentences for the console or the person. Calls wait for the system, and for each
/// other.
class NetworkCutoff {
 public:
  struct Surroundings {
    /// For "state.json" and what else is kept.
    std::filesystem::path folder;
    /// Who may still reach the console; see PacketFilter::install.
    std::string own_program;
    std::vector<std::string> console_names;
    /// This computer's proxy: a name or an address.
    std::optional<std::string> proxy_host;
    uint16_t proxy_port = 0;
    std::unique_ptr<platform::PacketFilter> filter;
    /// None for a name that can't be found.
    std::function<std::vector<IpAddress>(const std::string& name)> resolve_name;
    /// Leads whoever speaks to the console; see api::set_pins.
    std::function<void(const std::optional<api::Pins>&)> set_pins;
  };

  explicit NetworkCutoff(Surroundings surroundings) : here_(std::move(surroundings)) {}

  Result<std::string> cut_off(const Order& order, times::Time now);
  /// `how` goes to the console: "console" when it gave the order itself.
  Result<std::string> release(const std::string& how, times::Time now);

  /// Makes the network what was saved, whoever changed it meanwhile: to be called when the service starts,
  /// and every now and then. A failure becomes the problem.
  void ensure();

  /// Nothing while the network is not cut off, and when that can't be read.
  std::optional<State> state() const { return read().optional(); }
  std::optional<std::string> problem() { return *problem_.lock_anyway(); }

 private:
  struct Hold {
    Locked<std::monostate>::Held in_this_process;
    OpenFile in_all_processes;
  };
  Result<Hold> hold();

  std::filesystem::path state_file() const { return here_.folder / "state.json"; }
  std::filesystem::path tries_file() const { return here_.folder / "tries.json"; }
  Result<State> read() const;
  Result<> save(const State& state) const;
  void look_up_way_to_console(State& state) const;
  Result<> put_back(State& state);
  void set_problem(std::optional<std::string> problem) { *problem_.lock_anyway() = std::move(problem); }

  Surroundings here_;
  Locked<std::monostate> lock_;
  Locked<std::optional<std::string>> problem_;
};

}  // namespace network_cutoff
