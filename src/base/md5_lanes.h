#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace hasher {

/// The processor's vector registers: the wider they are, the more contents are digested side by side.
enum class Registers { None, Avx2, Avx512 };
/// The widest that this computer has.
Registers widest_registers();

/// The MD5 of each content, in their order. Many short contents take a fraction of the time that they take
/// one after the other.
std::vector<std::string> md5_of_each(std::span<const std::string_view> contents,
                                     Registers registers = widest_registers());

}  // namespace hasher
