// The whole core without a window, driven by lines of JSON: what arrives on standard input is a call or the
// answer to a dialog, what leaves on standard output is an answer or what a person would have seen. It reads
// its input once the start has ended, or failed, and ends with it. With "--scan FOLDER" it only examines the
// files there, with "--types" it says in TypeScript what it can be asked.
#include <iostream>
#include <mutex>
#include <poll.h>
#include <unistd.h>

#include "app/all_commands.h"
#include "app/run.h"
#include "app/startup.h"
#include "base/clock.h"
#include "db/sqlite.h"
#include "platform/arguments.h"
#include "platform/folders.h"
#include "shell/windowless/windowless_desktop.h"
#include "tools/scan_folder.h"
#include "tools/service_stand_in.h"
#include "website_check/site_address.h"

namespace {

void write_line(const Json& line) {
  static std::mutex mutex;
  const std::lock_guard lock(mutex);
  std::cout << json::write(line) << std::endl;
}

class DriverDesktop : public shell::WindowlessDesktop {
 public:
  DriverDesktop() : WindowlessDesktop(write_line) {}

  int run(shell::App& app) override {
    const Result<> reading = app.tasks().start("input", [&](std::stop_token stop) {
      tell_start(app, stop);
      read_lines(app, stop);
    });
    if (!reading.ok()) return 1;
    return WindowlessDesktop::run(app);
  }

 private:
  void read_lines(shell::App& app, const std::stop_token& stop) {
    std::string waiting;
    while (!stop.stop_requested()) {
      pollfd input{STDIN_FILENO, POLLIN, 0};
      constexpr int kLookForStop = 50;  // milliseconds
      if (::poll(&input, 1, kLookForStop) <= 0) continue;
      char piece[4096];
      const ssize_t count = ::read(STDIN_FILENO, piece, sizeof piece);
      if (count <= 0) {
        if (!waiting.empty()) take_line(app, waiting);
        break;
      }
      waiting.append(piece, static_cast<std::size_t>(count));
      for (std::size_t end; (end = waiting.find('\n')) != std::string::npos; waiting.erase(0, end + 1)) {
        take_line(app, waiting.substr(0, end));
      }
    }
    if (!stop.stop_requested()) app.exit(0);  // or a restart would be called off
  }

  void take_line(shell::App& app, const std::string& text) {
    const Result<Json> line = json::parse(text);
    if (!line.ok()) return write_line(Json::Object{{"error", line.error().message}});
    if (const Json* answer = line->find("answer")) return answer_next_dialog(*answer);
    const Json* command = line->find("command");
    const Json* arguments = line->find("args");
    const Json id = line->find("id") != nullptr ? *line->find("id") : Json();
    app.invoke(
        {.command = command != nullptr && command->as<std::string>() ? *command->as<std::string>() : "",
         .arguments = arguments != nullptr ? *arguments : Json(Json::Object())},
        [id](Result<Json> answer) {
          write_line(answer.ok() ? Json::Object{{"id", id}, {"ok", *answer}}
                                 : Json::Object{{"id", id}, {"error", answer.error().for_person()}});
        });
  }

  static void tell_start(shell::App& app, const std::stop_token& stop) {
    using namespace std::chrono_literals;
    while (system_clock().wait(stop, 5ms)) {
      const startup::StartupStatus status = *app.find<startup::Startup>()->status.lock_anyway();
      if (status.failed) return write_line(Json::Object{{"failed", *status.failed}});
      if (status.ready) return write_line(Json::Object{{"ready", true}});
    }
  }
};

/// What a website's address is read as.
struct ReadAddress {
  std::string host;
  uint16_t port = 0;
  static constexpr auto fields =
      record::fields(record::field("host", &ReadAddress::host), record::field("port", &ReadAddress::port));
};

/// No other process gets at the store while the program runs.
Result<> change_store(shell::App& app, const std::string& statements) {
  const auto folder = TRY(platform::data_folder(app.context().identifier));
  db::Sqlite store = TRY(db::Sqlite::open(folder / "quelvane.db", std::chrono::seconds(5)));
  return store.run(statements.c_str());
}

/// One takes as long as it is told, to try what happens beside it; one only reads an address; one damages the
/// store, or fills it.
void add_commands_for_tests(shell::Commands& commands) {
  commands.add("read_site_address", [](Arg<"address", std::string> address) -> Result<ReadAddress> {
    const website_check::Site site = TRY(website_check::read_site_address(*address));
    return ReadAddress{site.host, site.port};
  });
  commands.add("change_store", [](shell::App& app, Arg<"statements", std::string> statements) {
    return change_store(app, statements);
  });
  commands.add("wait", [](shell::App& app, Arg<"milliseconds", uint32_t> duration) -> bool {
    return system_clock().wait(app.tasks().stopping(), std::chrono::milliseconds(*duration));
  });
}

int print_types() {
  const shell::Commands commands = app::all_commands();
  std::cout << "export interface CoreCommands {\n";
  for (const auto& [name, command] : commands.all()) std::cout << name << command.types() << ";\n";
  std::cout << "}\n";
  return std::cout.flush() ? 0 : 1;
}

}  // namespace

int main() {
  const auto& arguments = platform::arguments();
  if (arguments.size() == 3 && arguments[1] == "--scan") return tools::scan_folder(arguments[2]);
  if (kForDevelopment && arguments.size() == 2 && arguments[1] == "--types") return print_types();
  return app::run({.make_desktop = [] { return std::make_unique<DriverDesktop>(); },
                   .reach_service = tools::reach_stand_in,
                   .add_commands = add_commands_for_tests});
}
