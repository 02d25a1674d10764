#pragma once

#include <optional>

#include "platform/held_folder.h"
#include "quarantine/vault.h"

/// The names under which a restored file can stand in its folder.
namespace quarantine {

/// This name or, where something has it by now, the first free one of "name (restored).ext",
/// "name (restored 2).ext" and so on.
std::string free_name(const platform::HeldFolder& folder, const std::string& name);

/// Whether the file's content stands at this path. Then it is on the disk, and needs no other copy. Fails
/// where the disk breaks off.
Result<bool> stands_at(const std::filesystem::path& path, const QuarantinedFile& file);

/// The first of these names that has the file's content; nothing when none has it. Fails in the same way.
Result<std::optional<std::string>> name_of_restored(const platform::HeldFolder& folder,
                                                    const QuarantinedFile& file);

/// Makes the names in the folder last. Not every disk can do that, so this fails only where one breaks off.
Result<> flush_names(const platform::HeldFolder& folder);

/// How many bytes are free where this lies, or would lie. No limit when the system doesn't tell.
uint64_t room_at(std::filesystem::path place);

AppError does_not_answer();
/// For what others wait for.
Result<> refuse_silent_folder(const std::filesystem::path& file);

/// Whether what the file lay on is mounted in its place.
bool is_connected(const QuarantinedFile& file);
/// Whether anybody can look into that place, too: it answers soon.
bool is_in_sight(const QuarantinedFile& file);

/// What the file is called in its folder until it is whole.
std::string unfinished_name(std::string_view id);

}  // namespace quarantine
