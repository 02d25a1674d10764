#include "website_check/wording.h"

#include <fmt/format.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/uspoof.h>

#include "base/shown_name.h"
#include "base/text.h"
#include "base/wall_clock.h"

namespace website_check {

namespace {

/// As how many apostrophes in a row a character reads, by Unicode's own table: a quotation mark as two.
int apostrophes_in(char32_t character, const USpoofChecker* lookalikes) {
  constexpr std::u32string_view kOne = U"❛❜",
                                kTwo = U"˵❝❞🙶🙷🙸";  // ornaments are not in the table
  if (kOne.find(character) != kOne.npos) return 1;
  if (kTwo.find(character) != kTwo.npos) return 2;
  const auto code = static_cast<UChar32>(character);
  if (u_charType(code) == U_OTHER_LETTER) return 0;  // the Hebrew yod
  icu::UnicodeString like;
  UErrorCode status = U_ZERO_ERROR;
  uspoof_getSkeletonUnicodeString(lookalikes, 0, icu::UnicodeString(code), like, &status);
  const int length = like.length();
  if (length > 0 && like == icu::UnicodeString(length, U'\'', length)) return length;
  return u_hasBinaryProperty(code, UCHAR_QUOTATION_MARK) ? 2 : 0;  // such as "»"
}

/// Nothing is seen of it, or next to nothing: what stands beside it seems to stand together.
bool is_gap(char32_t character) {
  const auto code = static_cast<UChar32>(character);
  return u_hasBinaryProperty(code, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) ||
         (u_isUWhiteSpace(code) && character != ' ');
}

/// Also two apostrophes in a row look like a quotation mark, and so may an accent on nothing.
std::string without_quotation_marks(std::string_view name) {
  UErrorCode status = U_ZERO_ERROR;
  const icu::LocalUSpoofCheckerPointer lookalikes(uspoof_open(&status));
  std::string clean;
  bool after_apostrophe = false, after_letter = false;
  for (std::size_t at = 0; at < name.size();) {
    const std::size_t start = at;
    const char32_t character = text::next_character(name, at);
    const int apostrophes = apostrophes_in(character, lookalikes.getAlias());
    const int8_t kind = u_charType(static_cast<UChar32>(character));
    const bool is_accent = kind == U_NON_SPACING_MARK;
    const bool is_mark = apostrophes > 1 || (apostrophes == 1 && after_apostrophe);
    if (!is_mark && (!is_accent || after_letter)) clean.append(name, start, at - start);
    after_apostrophe = apostrophes > 0 || (after_apostrophe && is_gap(character));
    if (!is_accent)
      after_letter = u_isalnum(static_cast<UChar32>(character)) != 0 || kind == U_COMBINING_SPACING_MARK;
  }
  return clean;
}

}  // namespace

std::string quoted(std::string_view name) {
  return fmt::format("“{}”", text::shown_name(without_quotation_marks(name)));
}

std::string few(const std::vector<std::string>& names) {
  switch (names.size()) {
    case 0: return "another address";
    case 1: return quoted(names[0]);
    case 2: return fmt::format("{} and {}", quoted(names[0]), quoted(names[1]));
    default: return fmt::format("{} and {} more", quoted(names[0]), names.size() - 1);
  }
}

std::string made_by(std::string_view maker, std::string_view second_name,
                    std::optional<std::chrono::sys_seconds> until) {
  std::string who = maker.empty() ? "somebody who gives no name" : quoted(maker);
  if (!second_name.empty() && second_name != maker) who += fmt::format(" ({})", quoted(second_name));
  return fmt::format("made by {}{}", who, until ? ", until " + wall_clock::day(*until) : "");
}

std::string how_wrong(std::chrono::seconds clock_offset) {
  using namespace std::chrono_literals;
  constexpr std::chrono::seconds kDay = 24h, kYear = 365 * kDay;
  const std::chrono::seconds size = std::chrono::abs(clock_offset);
  const auto say = [&](int64_t count, std::string_view unit) {
    return fmt::format("{} {}{} {}", count, unit, count == 1 ? "" : "s",
                       clock_offset > 0s ? "ahead" : "behind");
  };
  if (size < 1h) return say(size / 1min, "minute");
  if (size < 2 * kDay) return say((size + 30min) / 1h, "hour");
  if (size < 2 * kYear) return say((size + 12h) / kDay, "day");
  return say((size + kYear / 2) / kYear, "year");
}

}  // namespace website_check
