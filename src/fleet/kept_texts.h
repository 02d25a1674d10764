#pragma once

#include "db/database.h"

namespace fleet {

/// Older versions kept whatever the company's console named or explained, however long it was, and every
/// start showed it. Cuts that to what is kept today. Fails only when the store does.
Result<> cut_kept_texts(db::Database& store);

}  // namespace fleet
