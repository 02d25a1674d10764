#pragma once

#include <cstddef>
#include <span>

/// Fills `bytes` from the system's random source. A system without one is a panic: no key may be guessable.
void fill_random(std::span<std::byte> bytes);
