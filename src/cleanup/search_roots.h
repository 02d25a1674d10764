#pragma once

#include <filesystem>
#include <vector>

/// Where duplicates are looked for.
namespace cleanup {

/// The person's own folders, such as the one for documents, as far as they are there.
std::vector<std::filesystem::path> own_folders();

/// Without folders that are named twice or lie in another one, whatever their letters' case.
std::vector<std::filesystem::path> outermost(const std::vector<std::filesystem::path>& folders);

}  // namespace cleanup
