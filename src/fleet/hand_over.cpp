#include "fleet/hand_over.h"

namespace fleet {

// No computer can join a company yet.
Result<std::optional<FleetHandOver>> hand_over(db::Database&) { return std::optional<FleetHandOver>(); }
Result<> forget_enrollment(db::Database&) { return {}; }

}  // namespace fleet
