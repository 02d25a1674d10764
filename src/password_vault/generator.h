#pragma once

#include <cstdint>
#include <string>

namespace password_vault {

struct CharacterClasses {
  bool uppercase = false;
  bool lowercase = false;
  bool digits = false;
  bool symbols = false;
};

/// A random password of 8 to 128 characters, none of which looks like another. Each is drawn from all classes
/// chosen (from a common mix when there is none), so that one class may be missing.
std::string generate_password(uint64_t length, const CharacterClasses& classes);

}  // namespace password_vault
