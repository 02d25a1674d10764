// How long the scan page waits for an answer while a scan is running, against the same without one: poll TREE
#include <algorithm>
#include <fmt/format.h>
#include <future>

#include "base/clock.h"
#include "lib/run.h"
#include "scan_tree.h"
#include "scans/scans.h"
#include "shell/windowless/windowless_desktop.h"
#include "startup.h"

namespace {

using namespace std::chrono_literals;

/// Asks like the page, but more often, and gives the time in milliseconds that only one answer of 20 exceeds.
/// Ends after `most` answers, or once no scan is running.
double slowest_of_most_answers(shell::App& app, std::size_t most, bool needs_scan) {
  std::vector<double> times;
  while (times.size() < most) {
    system_clock().wait({}, 5ms);
    std::promise<Result<Json>> answer;
    const auto start = std::chrono::steady_clock::now();
    app.invoke({.command = "get_scan_progress", .arguments = Json::Object()},
               [&](Result<Json> given) { answer.set_value(std::move(given)); });
    const Json progress = answer.get_future().get().value();
    times.push_back(
        std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    if (needs_scan && *progress.find("status") != Json("scanning")) break;
  }
  const auto at = times.begin() + static_cast<std::ptrdiff_t>(times.size() * 95 / 100);
  std::ranges::nth_element(times, at);
  return *at;
}

class Bench : public shell::WindowlessDesktop {
 public:
  explicit Bench(std::string tree) : tree_(std::move(tree)) {}
  int run(shell::App& app) override {
    const Result<> measuring = app.tasks().start("", [&](const auto&) { measure(app); });
    return measuring.ok() ? WindowlessDesktop::run(app) : 1;
  }

 private:
  void measure(shell::App& app) {
    while (!app.find<startup::Startup>()->status.lock_anyway()->ready) system_clock().wait({}, 5ms);
    const double idle = slowest_of_most_answers(app, 2000, false);
    const Result<> started = scans::launch_scan(app, "custom", {{tree_}});
    const double scanning = started.ok() ? slowest_of_most_answers(app, 100'000, true) : 0;
    fmt::print("answers to the scan page during a scan: {:.2f} ({:.3f} ms, {:.3f} ms)\n", scanning / idle,
               scanning, idle);
    app.exit(started.ok() ? 0 : 1);
  }

  const std::string tree_;
};

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return 1;
  const std::string tree = arguments[1];
  ScanTree::make(tree);
  return lib::run({.make_desktop = [&] { return std::make_unique<Bench>(tree); }});
}
