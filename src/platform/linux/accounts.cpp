#include "platform/accounts.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/mounts.h"

namespace platform {

namespace {

std::filesystem::path nearest_there(std::filesystem::path folder) {
  while (folder.has_relative_path() && !files::exists(folder)) folder = folder.parent_path();
  return folder;
}

}  // namespace

uint32_t own_account() { return ::geteuid(); }

bool is_another_accounts(uint32_t owner) { return owner != 0 && owner != own_account(); }

bool is_open_to_others(const std::filesystem::path& folder) {
  const Result<files::Facts> facts = files::facts(folder);
  return !facts.ok() || is_another_accounts(facts->owner) || (facts->mode & S_IWOTH) != 0;
}

bool may_be_another_accounts(const std::filesystem::path& file) {
  // Not of the file itself: another account could have a link there, and pass for somebody distant.
  const std::filesystem::path folder = file.parent_path();
  if (leads_elsewhere(folder)) return false;
  const Result<files::Facts> facts = files::facts(file, files::Links::Refuse);
  if (!facts.ok()) return is_open_to_others(nearest_there(folder));
  if (is_another_accounts(facts->owner)) return true;
  // Others may have moved a file of the person's into the place of their own, but not in a folder like /tmp.
  const Result<files::Facts> place = files::facts(folder);
  return !place.ok() || is_another_accounts(place->owner) || (place->mode & (S_IWOTH | S_ISVTX)) == S_IWOTH;
}

std::string name_of_account(uint32_t number) {
  char texts[16 * 1024];
  passwd account{};
  passwd* found = nullptr;
  ::getpwuid_r(number, &account, texts, sizeof texts, &found);
  return found == nullptr ? "" : found->pw_name;
}

}  // namespace platform
