#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

/// What a scan decides from a path alone. Paths are compared exactly, since letter case counts on a disk;
/// extensions and the names of folders that programs make are compared without it.
namespace engine {

/// Whether a walk enters a folder that it meets below its root.
enum class FolderRule {
  Enter,
  LeaveOut,
  /// Left out and told to the person: what developers' tools keep there, such as "node_modules".
  LeaveOutAndCount,
};
/// A root that itself lies in a left-out place, such as a USB stick, is walked whole.
FolderRule folder_rule(std::string_view folder, std::string_view root);

/// Whether a quick scan looks at a file of this name: by its extension, or without one by its first four
/// bytes. A name inside an archive may hold folders.
bool quick_scan_wants(std::string_view file_name, std::string_view first_bytes);
/// Whether the name alone tells.
bool name_decides(std::string_view file_name);
/// The same for a file on the disk, which is read only when its name doesn't decide. True when it can't be:
/// it may be a program all the same, and a scan has to tell that it was not checked.
bool quick_scan_wants(const std::filesystem::path& file);

/// Whether the file belongs to the system: never quarantined, and not matched against rules.
bool is_operating_system_path(std::string_view path);

/// Without its dot; empty when there is none, as in ".profile".
std::string_view extension_of(std::string_view path);
/// Whether the extension is one of an archive, looked into or not.
bool is_archive(std::string_view path);

/// Each as the place where its links lead, so that a file has the same name whoever finds it; every place
/// once, in order.
std::vector<std::filesystem::path> unique_roots(const std::vector<std::filesystem::path>& roots);

}  // namespace engine
