/*
 * Keeps one table of host addresses for the whole process behind a lock; setting replaces it
 * whole, reading copies it.
 */
#include "api/pins.h"

#include "base/locked.h"
#include "base/text.h"

namespace api {

namespace {

Locked<Pins>& known() {
  static Locked<Pins> pins;
  return pins;
}

}  // namespace

void set_pins(const std::optional<Pins>& pins) {
  Pins lower;
  // Without pins the new table is empty. Names that differ only in letter case become one key, and
  // the last in the map's order wins.
  for (const auto& [name, addresses] : pins.value_or(Pins())) lower[text::ascii_lower(name)] = addresses;
  *known().lock_anyway() = std::move(lower);
}

Pins current_pins() { return *known().lock_anyway(); }

}  // namespace api
