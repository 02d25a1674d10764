/*
 * Only compares the second argument with two switches; nothing is run here.
 */
#include "updates/update_service.h"

namespace update_service {

bool run_if_asked(const std::vector<std::string>& arguments) {
  return arguments.size() > 1 && (arguments[1] == "--update-service" || arguments[1] == "--update-runner");
}

}  // namespace update_service
