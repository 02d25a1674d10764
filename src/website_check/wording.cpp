/*
 * Builds the small pieces of text that findings are put together from: quoted names, short lists,
 * a certificate's maker, and how far a clock is off. Names come from certificates and other
 * outside sources, so they pass through quoted, which cleans them before they stand in a sentence.
 */
#include "website_check/wording.h"

#include <fmt/format.h>

#include "base/shown_name.h"
#include "base/text.h"
#include "base/wall_clock.h"

namespace website_check {

namespace {

/// Also two apostrophes in a row look like a quotation mark.
std::string without_quotation_marks(std::string_view name) {
  constexpr std::u32string_view kMarks = U"\"«»“”„‟″‶❝❞⹂〝〞〟＂ʺ˝ˮ״";
  // Searched by whole characters and not by bytes, as most of these take several bytes in UTF-8.
  constexpr std::u32string_view kApostrophes = U"'`´‘’‚‛′‵ʹʼ＇";
  std::string clean;
  bool after_apostrophe = false;
  for (std::size_t at = 0; at < name.size();) {
    const std::size_t start = at;
    const char32_t character = text::next_character(name, at);
    const bool is_apostrophe = kApostrophes.find(character) != kApostrophes.npos;
    // The first apostrophe of a row stays and those right behind it go: "O'Neil" is unchanged, and
    // "''A" becomes "'A".
    const bool is_mark = kMarks.find(character) != kMarks.npos || (is_apostrophe && after_apostrophe);
    if (!is_mark) clean.append(name, start, at - start);
    after_apostrophe = is_apostrophe;
  }
  return clean;
}

}  // namespace

// The name's own marks are taken out before the pair around it is added, since a mark inside would
// seem to end the name early.
std::string quoted(std::string_view name) {
  return fmt::format("“{}”", text::shown_name(without_quotation_marks(name)));
}

std::string few(const std::vector<std::string>& names) {
  switch (names.size()) {
    case 0: return "another address";
    case 1: return quoted(names[0]);
    case 2: return fmt::format("{} and {}", quoted(names[0]), quoted(names[1]));
    // Three names give the first "and 2 more".
    default: return fmt::format("{} and {} more", quoted(names[0]), names.size() - 1);
  }
}

std::string made_by(std::string_view maker, std::string_view second_name,
                    std::optional<std::chrono::sys_seconds> until) {
  std::string who = maker.empty() ? "somebody who gives no name" : quoted(maker);
  // The second name is left out when it would only repeat the first.
  if (!second_name.empty() && second_name != maker) who += fmt::format(" ({})", quoted(second_name));
  return fmt::format("made by {}{}", who, until ? ", until " + wall_clock::day(*until) : "");
}

std::string how_wrong(std::chrono::seconds clock_offset) {
  using namespace std::chrono_literals;
  constexpr std::chrono::seconds kDay = 24h, kYear = 365 * kDay;
  const std::chrono::seconds size = std::chrono::abs(clock_offset);
  // The size has lost its sign, so the direction is taken from the offset itself.
  const auto say = [&](int64_t count, std::string_view unit) {
    return fmt::format("{} {}{} {}", count, unit, count == 1 ? "" : "s",
                       clock_offset > 0s ? "ahead" : "behind");
  };
  // Minutes are cut off and not rounded, so 59 minutes and 50 seconds don't become "60 minutes".
  if (size < 1h) return say(size / 1min, "minute");
  // From here on half a unit is added to round to the nearest: 90 minutes are "2 hours". Days and
  // years start at two of their unit, so 47 hours are still told in hours.
  if (size < 2 * kDay) return say((size + 30min) / 1h, "hour");
  if (size < 2 * kYear) return say((size + 12h) / kDay, "day");
  return say((size + kYear / 2) / kYear, "year");
}

}  // namespace website_check
