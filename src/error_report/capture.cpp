/*
 * Turns log records and panics into problems for the queue. A log record must have one of the
 * program's own targets; its paths, line prefix and leading reference code are taken out of the
 * text, and level and code decide whether it is reported and as what. It goes on through
 * record_problem, while a panic takes a shorter way that gives up when the queue is in use. Both
 * replace the paths listed with the text before Problem::make scrubs the rest.
 */
#include <algorithm>
#include <functional>

#include "base/text.h"
#include "error_report/reporter.h"
#include "platform/thread_name.h"

namespace error_report {

namespace {

// With its colons, so that "app_lib::a::b" is shown as "a::b" while a bare "app_lib" stays.
constexpr std::string_view kRoot = "app_lib::";
/// The ransomware shield's alarm is logged as an error, but nothing went wrong.
constexpr std::string_view kAlarm = "RANSOMWARE ALERT";

/// Log lines may begin with "[date][time][target][level] ".
std::string_view without_line_prefix(std::string_view line) {
  constexpr std::size_t kDate = 10;
  constexpr int kGroups = 4;
  // For an empty line, a start of 1 would make substr throw.
  const std::string_view date = line.substr(std::min<std::size_t>(1, line.size()), kDate);
  if (date.size() < kDate || date.find_first_not_of("0123456789-") != std::string_view::npos) return line;
  std::string_view rest = line;
  for (int group = 0; group < kGroups; ++group) {
    const std::size_t end = rest.find(']');
    if (!rest.starts_with('[') || end == std::string_view::npos) return line;
    rest.remove_prefix(end + 1);
  }
  if (rest.starts_with(' ')) rest.remove_prefix(1);
  return rest;
}

/// The code at the head of a text such as "QV-1A2B3C fleet report: timed out"; empty when there is none.
std::string_view reference_of(std::string_view text) {
  constexpr std::string_view kHead = "QV-";
  constexpr std::size_t kLength = 9;
  // A blank must follow the nine characters, so a text that ends with its code has none.
  if (!text.starts_with(kHead) || text.size() <= kLength || text[kLength] != ' ') return "";
  const std::string_view code = text.substr(0, kLength);
  return code.find_first_not_of("0123456789ABCDEF", kHead.size()) == std::string_view::npos ? code : "";
}

/// Where a path ends can't be told from a text: names hold brackets, colons and line breaks.
std::string without_paths(std::string_view text, std::vector<std::string> paths) {
  // An empty path would match everywhere and remove nothing, so the loop below would not end.
  std::erase(paths, "");
  // With "/a" tried first, "/a/b" would come out as "[path]/b".
  std::ranges::sort(paths, std::greater(), &std::string::size);  // one may begin with another
  std::string shown;
  while (!text.empty()) {
    const auto path = std::ranges::find_if(paths, [&](const auto& one) { return text.starts_with(one); });
    shown += path == paths.end() ? text.substr(0, 1) : "[path]";
    text.remove_prefix(path == paths.end() ? 1 : path->size());
  }
  return shown;
}

std::string_view without_leading_blanks(std::string_view text) {
  return text.substr(static_cast<std::size_t>(text::trim(text).data() - text.data()));
}

}  // namespace

void from_log(const logging::Record& record) {
  std::string_view target = record.target;
  if (!target.starts_with("app_lib")) return;
  // Must stay unchanged to the end, since text and reference point into it.
  const std::string message = without_paths(record.message, record.paths);
  std::string_view text = without_line_prefix(message);
  const std::string_view reference = reference_of(text);
  const bool is_error = record.level == logging::Level::Error && !text.starts_with(kAlarm);
  const bool has_been_told = record.level == logging::Level::Warn && !reference.empty();
  if (!is_error && !has_been_told) return;

  if (!reference.empty()) text = without_leading_blanks(text.substr(reference.size()));
  Problem problem = is_error ? Problem::make(Level::Error, target == "app_lib::panic" ? "panic" : "log", text)
                             : Problem::make(Level::Warning, "reference", text);
  // Needs no scrubbing: reference_of lets through only "QV-" and six hexadecimal digits.
  if (!reference.empty()) problem.reference = reference;
  while (target.starts_with(kRoot)) target.remove_prefix(kRoot.size());
  record_problem(std::move(problem.with("where", target)));
}

void on_panic(const PanicInfo& info) {
  Problem problem = Problem::make(Level::Error, "panic", without_paths(info.text, info.paths));
  reporter().record_unless_busy(
      std::move(problem.with_detail(info.backtrace).with("thread", platform::thread_name())));
}

}  // namespace error_report
