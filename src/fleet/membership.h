#pragma once

#include "db/database.h"

/// The computer's membership in a company's fleet.
namespace fleet {

/// Whether a company's console watches this computer: it is enrolled, and not as the user's own. False when
/// the store can't tell.
bool company_watches(db::Database& store);

}  // namespace fleet
