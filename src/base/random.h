#pragma once

#include <chrono>
#include <cstddef>
#include <span>

/// Fills `bytes` from the system's random source. A system without one is a panic: no key may be guessable.
void fill_random(std::span<std::byte> bytes);

/// How long to wait before a first question, so that computers which start together don't all ask at once.
/// Both ends are possible.
std::chrono::seconds random_wait(std::chrono::seconds shortest, std::chrono::seconds longest);
