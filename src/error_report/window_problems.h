#pragma once

#include "error_report/error_report.h"
#include "shell/commands.h"

namespace error_report {

/// A problem as the pages send it.
struct WindowProblem {
  std::string kind;
  std::optional<std::string> level;
  std::string message;
  std::optional<std::string> detail;
  std::optional<std::string> screen;
  std::optional<uint32_t> count;
  std::optional<std::map<std::string, Json>> context;

  static constexpr auto fields = record::fields(
      record::field("kind", &WindowProblem::kind), record::field("level", &WindowProblem::level),
      record::field("message", &WindowProblem::message), record::field("detail", &WindowProblem::detail),
      record::field("screen", &WindowProblem::screen), record::field("count", &WindowProblem::count),
      record::field("context", &WindowProblem::context));
};

/// Nothing for a kind that pages don't send, and for a blank message.
std::optional<error_report::Problem> from_window(const WindowProblem& sent);

/// "report_problems"
void add_problem_commands(shell::Commands& commands);

}  // namespace error_report
