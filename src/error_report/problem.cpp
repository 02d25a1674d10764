/*
 * Builds problems whose texts are scrubbed and cut as they are put in, before the queue sees them.
 * make fills what every problem has, with the present time and the running version; the other
 * methods change the problem in place and return it, so that calls can be chained.
 */
#include <algorithm>

#include "base/text.h"
#include "base/times.h"
#include "base/version.h"
#include "error_report/error_report.h"
#include "error_report/scrub.h"

namespace error_report {

namespace {

// In characters.
constexpr std::size_t kLongestWord = 40;
constexpr std::size_t kLongestMessage = 2000;
constexpr std::size_t kLongestDetail = 8000;
constexpr std::size_t kLongestFact = 200;
constexpr std::size_t kMostFacts = 20;

/// Cuts last: what scrubbing takes out makes room for what follows.
std::string scrub_and_cut(std::string_view text, std::size_t longest) {
  return text::cut(scrub(text), longest);
}

std::string clean_kind(std::string_view kind) {
  std::string clean;
  for (const char c : kind) {
    if (text::is_ascii_letter_or_digit(c) || c == '_') clean += c;
  }
  // Only ASCII is left here, so cutting by bytes splits no character.
  return clean.substr(0, kLongestWord);
}

bool is_fact_name(std::string_view name) {
  return !name.empty() && name.size() <= kLongestWord && std::all_of(name.begin(), name.end(), [](char c) {
    return (c >= 'a' && c <= 'z') || text::is_ascii_digit(c) || c == '_';
  });
}

}  // namespace

Problem Problem::make(Level level, std::string_view kind, std::string_view message) {
  Problem problem;
  problem.level = level;
  problem.kind = clean_kind(kind);
  problem.message = scrub_and_cut(message, kLongestMessage);
  problem.last_at = times::rfc3339_seconds(times::now());
  problem.written_by = kVersion;
  return problem;
}

Problem& Problem::with(std::string_view name, const Json& value) {
  const bool is_simple = value.as<Json::Array>() == nullptr && value.as<Json::Object>() == nullptr;
  // At the limit even a new value for a name already present is dropped.
  if (!is_simple || !is_fact_name(name) || context.size() >= kMostFacts) return *this;
  const auto* text = value.as<std::string>();
  // Numbers, truth values and null are kept as they are. A name given twice keeps its latest
  // value.
  context[std::string(name)] = text != nullptr ? Json(scrub_and_cut(*text, kLongestFact)) : value;
  return *this;
}

Problem& Problem::with_detail(std::string_view text) {
  if (!text::trim(text).empty()) detail = scrub_and_cut(text, kLongestDetail);
  return *this;
}

Problem& Problem::on_screen(std::string_view text) {
  // Unlike with_detail, this stores a blank text too and replaces an earlier screen.
  screen = scrub_and_cut(text, kLongestFact);
  return *this;
}

}  // namespace error_report
