#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

namespace platform {

/// The number of the account that this program runs under.
uint32_t own_account();

/// Whether what has this owner belongs to neither this person nor root: to an account that may want to harm
/// the person. The account's number, as files::Facts has it.
bool is_another_accounts(uint32_t owner);

/// Whether another account can fill this folder: it is its own, or everybody may write there. Only for one on
/// this computer.
bool is_open_to_others(const std::filesystem::path& folder);

/// Whether another account owns this file or can have put it there, also when it is gone by now. Whoever
/// wants to harm the person can make such files by the million. Not for one on another computer, where the
/// person's own may lie, and nobody may answer.
bool may_be_another_accounts(const std::filesystem::path& file);

/// What people call the account. Empty where the system doesn't know it. It may ask another computer first,
/// so never on the main thread.
std::string name_of_account(uint32_t number);

}  // namespace platform
