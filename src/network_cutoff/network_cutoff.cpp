/*
 * Cuts the computer off the network except for the way to the console, and gives the network back.
 * The order lies in a state file, beside the keys of the filters that carry it out; the file
 * decides, and ensure() brings the filters into line with it. cut_off() therefore saves the order
 * before it installs filters, and release() removes the filters before the file. Each of the three
 * works under hold(), which keeps out other threads and other processes. The console's pins are
 * set when the filters are in place and cleared on release.
 */
#include "network_cutoff/network_cutoff.h"

#include <algorithm>

#include "base/logging.h"
#include "network_cutoff/rules.h"
#include "platform/file_lock.h"

namespace network_cutoff {

namespace {

constexpr uint64_t kLargestState = 4 * 1024 * 1024;

/// Two listings of the same filters.
bool are_same(std::vector<std::string> a, std::vector<std::string> b) {
  // Both lists are copies, sorted so that order doesn't matter: {a, b} equals {b, a}, but not {a}.
  std::ranges::sort(a);
  std::ranges::sort(b);
  return a == b;
}

/// Why nothing could be done, told as a sentence. A lock that refuses has one of its own.
AppError in_words(const AppError& failure, const char* sentence) {
  // The sentence is chosen at run time, so it needs fmt::runtime, and it must have one place for
  // the reason: "Not given back: {}" with "disk full" becomes "Not given back: disk full".
  return failure.kind == error::Kind::Io ? error::config(fmt::format(fmt::runtime(sentence), failure.message))
                                         : failure;
}

constexpr const char* kNotSaved = "Not cut off: its state could not be saved ({})";

template <class T>
Result<> write(const std::filesystem::path& file, const T& content) {
  TRY(files::create_private_folder(file.parent_path()));
  return files::replace(file, json::write_indented(record::to_json(content)));
}

}  // namespace

Result<std::string> NetworkCutoff::cut_off(const Order& order, times::Time now) {
  const Result<Hold> held = hold();
  if (!held.ok()) return in_words(held.error(), kNotSaved);
  if (std::optional<State> state = this->state()) {
    const bool is_repeated = state->order.action == order.action;
    if (!is_repeated) {
      // Only the order is replaced. The time, the keys and the console's addresses stay, as names
      // can't be looked up once the network is cut.
      state->order = order;
      TRY(save(*state));
      files::remove(tries_file()).ignore();
    }
    // A repeated order is also a repair: filters that have gone are put in place again.
    TRY(put_back(*state));
    return std::string(is_repeated ? "It was already cut off."
                                   : "It was already cut off. Its new reason and release code are in place.");
  }

  State state{.order = order, .since = times::rfc3339_seconds(now)};
  // Has to come before the filters, which block the lookup, and before rules(), which are made
  // from these addresses.
  look_up_way_to_console(state);
  // Saved before the filters exist: if the program ends in between, ensure() finds the order and
  // installs them. The other way round, it would find filters without an order and remove them.
  TRY(save(state));
  const Allowed allowed = state.allowed();
  Result<std::vector<std::string>> keys = here_.filter->install(rules(allowed), here_.own_program);
  if (!keys.ok()) {
    // They may be in place all the same: the system was only too slow to say so.
    here_.filter->remove_all().ignore();
    // With the order gone, ensure() removes whatever filters are still left.
    files::remove(state_file()).ignore();
    return error::config("Not cut off: " + keys.error().message);
  }
  state.keys = std::move(*keys);
  // The keys are known only now, hence the second save. If it fails, the file still has the order
  // with no keys, and the next ensure() finds filters that don't match and installs them anew.
  if (const Result<> saved = save(state); !saved.ok()) {
    logging::warn("network cut-off: the filters' keys were not saved: {}", saved.error().message);
  }
  files::remove(tries_file()).ignore();
  set_problem(std::nullopt);
  here_.set_pins(state.pins());
  logging::warn("network cut-off: ON for {} ({} console addresses allowed)", order.action,
                allowed.addresses.size());
  return std::string("Cut off from the network. Only Quelvane can reach the console.");
}

Result<std::string> NetworkCutoff::release(const std::string& how, times::Time now) {
  const Result<Hold> held = hold();
  if (!held.ok()) return in_words(held.error(), "Not given back: {}");
  // Read before anything is removed: it is needed to put the filters back, and for the record
  // afterwards.
  std::optional<State> state = this->state();
  Result<> released = here_.filter->remove_all();
  if (released.ok()) {
    released = files::remove(state_file());
    // What is still saved would cut the network again sooner or later; so it stays cut.
    if (!released.ok() && state) put_back(*state).ignore();
  }
  // Up to here a failure leaves the tries, the problem and the pins as they were.
  TRY(error::or_tell("Not given back", released));
  files::remove(tries_file()).ignore();
  set_problem(std::nullopt);
  here_.set_pins(std::nullopt);
  // Releasing what was not cut off is a success, and has still cleared away stray filters and
  // pins.
  if (!state) return std::string("It was not cut off.");

  logging::warn("network cut-off: OFF ({})", how);
  // A trial leaves no record for the console. For other orders, a record that can't be written is
  // only logged: the network is back already.
  if (state->order.action != "trial") {
    const Released record{state->order.action, how, times::rfc3339_seconds(now)};
    if (const Result<> kept = write(here_.folder / "released.json", record); !kept.ok()) {
      logging::warn("network cut-off: the release was not kept for the console: {}", kept.error().message);
    }
  }
  return std::string("Network given back.");
}

void NetworkCutoff::ensure() {
  const Result<Hold> held = hold();
  if (!held.ok()) return set_problem(held.error().message);
  Result<State> state = read();
  if (state.ok()) {
    // Pins are set only with the filters in place; when put_back() fails, it has noted the problem
    // itself.
    if (put_back(*state).ok()) here_.set_pins(state->pins());
  } else if (!files::is_gone(state.error())) {
    // A file that is there but can't be read is no release: filters and pins stay as they are.
    // Only a missing file means that no order is in force.
    logging::warn("network cut-off: its state can't be read: {}", state.error().message);
  } else {
    // A listing that fails counts as empty, so nothing is removed until a later look succeeds.
    if (!here_.filter->installed_keys().value_or({}).empty()) {
      logging::warn("network cut-off: there were filters without an order");
      here_.filter->remove_all().ignore();
    }
    // Another process may have released it: what this one still knows of the cut-off ends with it.
    set_problem(std::nullopt);
    here_.set_pins(std::nullopt);
  }
}

/// Looks at the filters, and puts them in place when they are not as saved.
Result<> NetworkCutoff::put_back(State& state) {
  const std::vector<std::string> found = here_.filter->installed_keys().value_or({});
  // Two empty lists would be equal, too: an order saved just before the program ended has no keys
  // and no filters, and must not pass as in place.
  if (!found.empty() && are_same(found, state.keys)) {
    set_problem(std::nullopt);
    return {};
  }
  Result<std::vector<std::string>> keys = here_.filter->install(rules(state.allowed()), here_.own_program);
  if (!keys.ok()) {
    logging::warn("network cut-off: the filters could not be put back: {}", keys.error().message);
    const std::string problem = "The block is not in place: " + keys.error().message;
    set_problem(problem);
    return error::config(problem);
  }
  // Silent when nothing was found and nothing saved: then the filters are installed for the first
  // time, not repaired.
  if (!found.empty() || !state.keys.empty()) {
    logging::warn("network cut-off: the filters were not as saved ({} found, {} saved): put back",
                  found.size(), state.keys.size());
  }
  state.keys = std::move(*keys);
  save(state).ignore();  // the next look puts them in place once more
  set_problem(std::nullopt);
  return {};
}

/// Once the network is cut, no name can be looked up.
void NetworkCutoff::look_up_way_to_console(State& state) const {
  for (const std::string& name : here_.console_names) {
    std::vector<std::string>& addresses = state.console[name];
    // A name that can't be resolved keeps its entry, with no addresses.
    addresses.clear();
    for (const IpAddress& address : here_.resolve_name(name)) addresses.push_back(address.text());
    // Set as soon as one name has an address; it stays unset when none has.
    if (!addresses.empty()) state.resolved_at = state.since;
  }
  if (!here_.proxy_host) return;
  std::optional<IpAddress> proxy = IpAddress::parse(*here_.proxy_host);
  // The proxy may be given as an address or as a name; of a name's addresses the first is taken.
  // Without any, the state has no proxy.
  if (!proxy) {
    const std::vector<IpAddress> found = here_.resolve_name(*here_.proxy_host);
    if (!found.empty()) proxy = found.front();
  }
  if (proxy) state.proxy = {*here_.proxy_host, SocketAddress{*proxy, here_.proxy_port}.text()};
}

Result<NetworkCutoff::Hold> NetworkCutoff::hold() {
  // The lock in memory keeps out this process's other threads, the lock file other processes. The
  // folder comes before the file that lies in it. put_back() and save() take neither, so whoever
  // calls them must hold both.
  auto in_this_process = TRY(lock_.lock());
  TRY(files::create_private_folder(here_.folder));
  OpenFile in_all_processes = TRY(platform::lock_file(here_.folder / "lock"));
  return Hold{std::move(in_this_process), std::move(in_all_processes)};
}

Result<State> NetworkCutoff::read() const {
  return record::read<State>(TRY(files::read(state_file(), kLargestState)));
}

Result<> NetworkCutoff::save(const State& state) const {
  const Result<> saved = write(state_file(), state);
  return saved.ok() ? saved : in_words(saved.error(), kNotSaved);
}

}  // namespace network_cutoff
