/*
 * Turns the problems that pages report into entries of the error report. The command hands its
 * list to report_problems, which passes the first of them through from_window and records what
 * comes back. What from_window refuses is dropped without an error.
 */
#include "error_report/window_problems.h"

#include <algorithm>

#include "base/text.h"

namespace error_report {

namespace {

constexpr std::size_t kMostInOneCall = 20;
constexpr uint32_t kHighestCount = 10'000;
constexpr std::string_view kKinds[] = {"screen", "script", "promise", "scan_answer_back",
                                       "scan_not_answering"};

void report_problems(const std::vector<WindowProblem>& problems) {
  // Refused entries use up the limit too: of 25 sent, the last 5 are not looked at.
  for (std::size_t i = 0; i < std::min(problems.size(), kMostInOneCall); ++i) {
    if (auto problem = from_window(problems[i])) error_report::record_problem(std::move(*problem));
  }
}

}  // namespace

std::optional<error_report::Problem> from_window(const WindowProblem& sent) {
  using error_report::Level;
  using error_report::Problem;
  const bool is_known = std::find(std::begin(kKinds), std::end(kKinds), sent.kind) != std::end(kKinds);
  if (!is_known || text::trim(sent.message).empty()) return std::nullopt;

  // A missing level is not equal to "warning", so it becomes an Error, as does any other word.
  Problem problem =
      Problem::make(sent.level == "warning" ? Level::Warning : Level::Error, sent.kind, sent.message);
  if (sent.detail) problem.with_detail(*sent.detail);
  if (sent.screen) problem.on_screen(*sent.screen);
  // A missing count or 0 becomes 1, and 25,000 becomes 10,000.
  problem.count = std::clamp(sent.count.value_or(1), 1u, kHighestCount);
  if (sent.context) {
    for (const auto& [name, value] : *sent.context) problem.with(name, value);
  }
  return problem;
}

void add_problem_commands(shell::Commands& commands) {
  commands.add("report_problems",
               [](Arg<"problems", std::vector<WindowProblem>> problems) { report_problems(*problems); });
}

}  // namespace error_report
