#pragma once

#include <filesystem>
#include <optional>

namespace platform {

/// Whether this file of rules, for nftables or iptables, drops or rejects anything, itself or in what it
/// includes. Nothing when it can't be read. What it includes is looked for below `root`.
std::optional<bool> blocks_anything(const std::filesystem::path& file, const std::filesystem::path& root);

}  // namespace platform
