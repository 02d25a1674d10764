/*
 * Places one shared SoftwareState in the app, and can't fail.
 */
#include "software/start.h"

#include "software/check_now.h"

namespace software {

Result<> prepare_software_checks(shell::App& app) {
  app.place(std::make_shared<SoftwareState>());
  return {};
}

}  // namespace software
