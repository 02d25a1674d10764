#include "platform/linux/disk_encryption.h"

#include <glib.h>

#include "base/files.h"
#include "base/folder_entries.h"
#include "platform/linux/mount_table.h"

namespace platform {

namespace {

namespace fs = std::filesystem;

/// The folder that tells of the device on which this path lies.
std::optional<fs::path> device_of(const fs::path& path, const std::vector<Mount>& mounts,
                                  const fs::path& root) {
  const Mount* mount = mount_of(mounts, path);
  if (mount == nullptr) return std::nullopt;
  std::error_code missing;
  fs::path found = fs::canonical(root / "sys/dev/block" / mount->device, missing);
  if (!missing) return found;
  // btrfs has a made-up number. Its device may go by another name: /dev/mapper/home is a link to /dev/dm-1.
  if (!mount->source.starts_with("/dev/")) return std::nullopt;
  const fs::path device = fs::canonical(root / mount->source.substr(1), missing);
  if (!missing) found = fs::canonical(root / "sys/class/block" / device.filename(), missing);
  return missing ? std::nullopt : std::optional(found);
}

/// Devices stand on others: a volume on the disks of its group, and those perhaps on encrypted ones.
bool is_encrypted(fs::path device, int depth = 0) {
  constexpr int kDeepest = 16;
  std::error_code none;
  if (fs::exists(device / "partition", none)) device = device.parent_path();
  if (files::read(device / "dm/uuid", 4096).value_or("").starts_with("CRYPT-")) return true;
  bool has_any = false;
  for (const auto& below : FolderEntries(device / "slaves")) {
    std::error_code missing;
    if (depth == kDeepest || !is_encrypted(fs::canonical(below.path(), missing), depth + 1)) return false;
    has_any = true;
  }
  return has_any;
}

}  // namespace

std::optional<bool> disks_are_encrypted(const fs::path& root) {
  const std::vector<Mount> mounts = read_mounts(root).value_or({});
  std::error_code unknown;
  const fs::path folder =
      fs::weakly_canonical(g_get_home_dir(), unknown);  // "/home" may lead to another disk
  const auto system = device_of("/", mounts, root);
  const auto home = device_of(folder, mounts, root);
  if (!system || !home) return std::nullopt;
  return is_encrypted(*system) && is_encrypted(*home);
}

}  // namespace platform
