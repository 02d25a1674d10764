#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/logging.h"
#include "base/panic.h"
#include "base/record.h"
#include "base/times.h"

/// Problem reports: what goes wrong becomes one small, scrubbed record and waits in a queue until it is sent.
namespace error_report {

enum class Level { Error, Warning };
constexpr std::array<std::pair<Level, std::string_view>, 2> names(Level) {
  return {{{Level::Error, "error"}, {Level::Warning, "warning"}}};
}

struct Problem {
  Level level = Level::Error;
  std::string kind;
  std::string message;
  std::optional<std::string> detail;
  std::optional<std::string> screen;
  std::optional<std::string> reference;
  uint32_t count = 1;
  std::string last_at;
  std::map<std::string, Json> context;
  std::optional<std::string> written_by;

  static constexpr auto fields =
      record::fields(record::field("level", &Problem::level), record::field("kind", &Problem::kind),
                     record::field("message", &Problem::message), record::left_out("detail", &Problem::detail),
                     record::left_out("screen", &Problem::screen), record::left_out("reference", &Problem::reference),
                     record::field("count", &Problem::count), record::field("last_at", &Problem::last_at),
                     record::left_out("context", &Problem::context),
                     record::left_out("written_by", &Problem::written_by));

  /// A new problem of this moment. Every text put into a problem is scrubbed and cut to its length.
  static Problem make(Level level, std::string_view kind, std::string_view message);
  /// One more fact; dropped when its name or value breaks the rules or there are 20 already.
  Problem& with(std::string_view name, const Json& value);
  Problem& with_detail(std::string_view text);
  Problem& on_screen(std::string_view screen);
};

/// Queues a problem from any thread, also before init().
void record_problem(Problem problem);

/// Loads the queue that waits in the data folder and keeps it there from now on. Once, at start.
void init(const std::filesystem::path& data_folder);

/// What one send takes out of the queue. Its problems were all written by one version of the program.
struct Batch {
  std::vector<Problem> problems;
  uint64_t suppressed = 0;
  std::optional<std::string> version;
};
std::optional<Batch> take();
/// Returns what could not be sent.
void put_back(Batch batch);

/// An output of the logging facility: the program's own errors, and warnings with a reference code, become problems.
void from_log(const logging::Record& record);

/// For the panic hook. Never waits: while the queue is in use the problem is lost.
void on_panic(const PanicInfo& info);

}  // namespace error_report
