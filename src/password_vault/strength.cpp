/*
 * Scores a password from 0 to 100 and says what would improve it. Length, kinds of characters and
 * variety each add points, and the sum picks the label. "password" gets 15 for its length, 10 for
 * lowercase and 10 for 7 distinct characters out of 8: 35, "Fair".
 */
#include "password_vault/strength.h"

#include <algorithm>
#include <unicode/uchar.h>
#include <unordered_set>

#include "base/text.h"

namespace password_vault {

namespace {

/// Letters and digits of any script are not special.
bool is_special(char32_t character) {
  const auto point = static_cast<UChar32>(character);
  // Blanks, punctuation and emoji are special; "é" is not.
  return !u_isUAlphabetic(point) && (U_GET_GC_MASK(point) & U_GC_N_MASK) == 0;
}

std::string_view label_of(uint32_t score) {
  if (score <= 20) return "Weak";
  if (score <= 40) return "Fair";
  if (score <= 60) return "Good";
  if (score <= 80) return "Strong";
  return "Very Strong";
}

}  // namespace

PasswordStrength check_password_strength(std::string_view password) {
  std::u32string characters;
  // Counted in characters, so that a letter of several bytes does not make a password longer.
  for (std::size_t at = 0; at < password.size();) characters += text::next_character(password, at);
  const std::size_t length = characters.size();
  const std::size_t distinct = std::unordered_set<char32_t>(characters.begin(), characters.end()).size();

  PasswordStrength strength;
  // Only what is expected leaves a suggestion when missing; the other points are a silent bonus.
  const auto expect = [&](bool met, uint32_t points, const char* suggestion) {
    if (met) strength.score += points;
    else strength.suggestions.push_back(suggestion);
  };
  const auto has_from = [&](char32_t first, char32_t last) {
    return std::any_of(characters.begin(), characters.end(),
                       [=](char32_t character) { return first <= character && character <= last; });
  };
  expect(length >= 8, 15, "Use at least 8 characters");
  if (length >= 12) strength.score += 10;
  if (length >= 16) strength.score += 10;
  expect(has_from('a', 'z'), 10, "Add lowercase letters");
  expect(has_from('A', 'Z'), 10, "Add uppercase letters");
  expect(has_from('0', '9'), 10, "Add numbers");
  expect(std::any_of(characters.begin(), characters.end(), is_special), 15, "Add special characters");
  // More than 70% distinct, then more than 90%, in whole numbers. An empty password compares 0
  // with 0 and gets nothing.
  if (distinct * 10 > length * 7) strength.score += 10;
  if (distinct * 10 > length * 9) strength.score += 10;
  strength.label = label_of(strength.score);
  return strength;
}

}  // namespace password_vault
