#pragma once

#include <filesystem>
#include <unistd.h>

/// Makes a symbolic link that belongs to another account. False where the system refuses: only a true root
/// can give a link away.
inline bool put_anothers_link(const std::filesystem::path& target, const std::filesystem::path& link) {
  constexpr uid_t kAnother = 4321;
  std::filesystem::create_symlink(target, link);
  return ::lchown(link.c_str(), kAnother, kAnother) == 0;
}
