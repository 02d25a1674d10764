#pragma once

#include <filesystem>
#include <string_view>
#include <utility>

#include "base/result.h"

namespace updates {

/// Replaces a program's file, also while it runs. The new one is first started once to see whether this
/// computer has all that it needs. At any moment, even when the computer stops, the file is whole, the old
/// one or the new one. After a failure it is the old one, and nothing is left beside it. `running` is the
/// identity of the old one: whatever else stands there by now stays.
Result<> put_in_place(const std::filesystem::path& program, const std::pair<uint64_t, uint64_t>& running,
                      std::string_view content);

/// Whether put_in_place may do so, as far as can be told before there is a new version. Fails with a sentence
/// for the person, which says who can.
Result<> can_be_replaced(const std::filesystem::path& program, const std::pair<uint64_t, uint64_t>& running);

/// Removes what processes left beside the program that ended in the middle of it.
void remove_unfinished_updates(const std::filesystem::path& program);

}  // namespace updates
