#include "platform/accounts.h"

#include <pwd.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/mounts.h"

namespace platform {

uint32_t own_account() { return ::geteuid(); }

bool is_another_accounts(uint32_t owner) { return owner != 0 && owner != own_account(); }

bool may_be_another_accounts(const std::filesystem::path& file) {
  // Not of the file itself: another account could have a link there, and pass for somebody distant.
  if (leads_elsewhere(file.parent_path())) return false;
  const Result<files::Facts> facts = files::facts(file, files::Links::Refuse);
  return !facts.ok() || is_another_accounts(facts->owner);
}

std::string name_of_account(uint32_t number) {
  char texts[16 * 1024];
  passwd account{};
  passwd* found = nullptr;
  ::getpwuid_r(number, &account, texts, sizeof texts, &found);
  return found == nullptr ? "" : found->pw_name;
}

}  // namespace platform
