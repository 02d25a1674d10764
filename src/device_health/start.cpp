/*
 * Gives the app a newly made HeldCheck, then returns success whatever happened.
 */
#include "device_health/start.h"

#include "device_health/held_check.h"

namespace device_health {

Result<> place_held_check(shell::App& app) {
  app.place(std::make_shared<HeldCheck>());
  return {};
}

}  // namespace device_health
