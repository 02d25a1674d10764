// How long the scan page waits for an answer while a scan is running, against the same without one: poll TREE
#include <algorithm>
#include <fmt/format.h>
#include <future>

#include "app/run.h"
#include "app/startup.h"
#include "base/clock.h"
#include "db/database.h"
#include "engine/cache.h"
#include "scan_tree.h"
#include "scans/scans.h"
#include "shell/windowless/windowless_desktop.h"

namespace {

using namespace std::chrono_literals;

/// The page asks every 250 ms. This gives more answers to judge by and still lets threads and processors fall
/// asleep in between, from where they answer the page too. At 5 ms they never do, and idle looks twice as
/// fast.
constexpr auto kRhythm = 50ms;

/// Asks like the page and gives the time in milliseconds that only one answer of 20 exceeds. Ends after
/// `most` answers, or once no scan is running.
double slowest_of_most_answers(shell::App& app, std::size_t most, bool needs_scan) {
  std::vector<double> times;
  while (times.size() < most) {
    system_clock().wait({}, kRhythm);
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
    // The fastest round counts, since others on this computer only slow it down.
    double idle = 1e9;
    double scanning = 1e9;
    for (int round = 0; round < 3; ++round) {
      idle = std::min(idle, slowest_of_most_answers(app, 100, false));
      // So that every scan reads all files, and lasts.
      app.find<engine::FileHashCache>()->clear(*app.find<db::Database>());
      if (!scans::launch_scan(app, "custom", {{tree_}}).ok()) return app.exit(1);
      scanning = std::min(scanning, slowest_of_most_answers(app, 100'000, true));
    }
    fmt::print("answers to the scan page during a scan: {:.2f} ({:.3f} ms, {:.3f} ms)\n", scanning / idle,
               scanning, idle);
    app.exit(0);
  }

  const std::string tree_;
};

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return 1;
  const std::string tree = arguments[1];
  ScanTree::make(tree);
  return app::run({.make_desktop = [&] { return std::make_unique<Bench>(tree); }});
}
