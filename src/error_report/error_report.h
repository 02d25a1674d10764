#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/logging.h"
#include "base/panic.h"
#include "base/record.h"

/// Problem reports: what goes wrong becomes one small, scrubbed record and waits in a queue until it is sent.
namespace error_report {

enum class Level { Error, Warning };
constexpr std::array<std::pair<Level, std::string_view>, 2> names(Level) {
  return {{{Level::Error, "error"}, {Level::Warning, "warning"}}};
}

/// One problem, as it is stored and sent.
struct Problem {
  Level level = Level::Error;
  /// A short word of ASCII letters, digits and "_".
  std::string kind;
  std::string message;
  /// A stack or a chain of errors.
  std::optional<std::string> detail;
  /// The page on which it happened.
  std::optional<std::string> screen;
  /// The code under which a person was told of it.
  std::optional<std::string> reference;
  /// How many occurrences this problem stands for, and when the latest one was.
  uint32_t count = 1;
  std::string last_at;
  std::map<std::string, Json> context;
  /// The version of the program that wrote it.
  std::optional<std::string> written_by;
  /// The queue's own note of what the message has in common with others; neither stored nor sent.
  std::string shape;

  static constexpr auto fields = record::fields(
      record::field("level", &Problem::level), record::field("kind", &Problem::kind),
      record::field("message", &Problem::message), record::left_out("detail", &Problem::detail),
      record::left_out("screen", &Problem::screen), record::left_out("reference", &Problem::reference),
      record::field("count", &Problem::count), record::field("last_at", &Problem::last_at),
      record::left_out("context", &Problem::context), record::left_out("written_by", &Problem::written_by));

  /// A new problem of this moment. Every text put into a problem is scrubbed and cut to its length.
  static Problem make(Level level, std::string_view kind, std::string_view message);
  /// One more fact: a text, a number, a truth value or null. Dropped when it is anything else, when its name
  /// holds more than 40 characters or others than "a" to "z", "0" to "9" and "_", or when there are 20 facts
  /// already.
  Problem& with(std::string_view name, const Json& value);
  /// A blank text changes nothing.
  Problem& with_detail(std::string_view text);
  Problem& on_screen(std::string_view screen);
};

/// Queues a problem. Any thread may call it at any time, also before init() and while it holds a lock of its
/// own.
void record_problem(Problem problem);

/// Loads the queue that waits in the data folder and keeps it there from now on. Once, at start.
void init(const std::filesystem::path& data_folder);

/// The loop of a thread that writes the queue's file, so that who reports a problem never waits for the disk.
/// While no thread runs it, every change is written by the thread that made it; so start it before init().
void save_in_background(std::stop_token stop);

/// What one send takes out of the queue. Its problems were all written by one version of the program.
struct Batch {
  std::vector<Problem> problems;
  /// Occurrences that found the queue full.
  uint64_t suppressed = 0;
  std::optional<std::string> version;
};
/// Nothing when there is nothing to send.
std::optional<Batch> take();
/// Returns what could not be sent, also when the program ends meanwhile: nobody else remembers a taken batch.
void put_back(Batch batch);

/// An output of the logging facility: the program's own errors, and warnings with a reference code, become
/// problems.
void from_log(const logging::Record& record);

/// For the panic hook. Never waits for the queue: while it is in use the problem is lost.
void on_panic(const PanicInfo& info);

}  // namespace error_report
