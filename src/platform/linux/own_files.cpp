#include "platform/own_files.h"

#include <fts.h>
#include <memory>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

OwnFiles count_own_files(const std::filesystem::path& folder, const std::function<bool()>& go_on) {
  std::string top = folder;
  char* const roots[] = {top.data(), nullptr};
  // The folder itself may be a link.
  const std::unique_ptr<FTS, int (*)(FTS*)> tree(
      ::fts_open(roots, FTS_PHYSICAL | FTS_COMFOLLOW | FTS_XDEV | FTS_NOCHDIR, nullptr), ::fts_close);
  OwnFiles found;
  if (tree == nullptr) return found;
  while (const FTSENT* entry = ::fts_read(tree.get())) {
    if (entry->fts_info == FTS_DP) continue;  // the end of a folder
    if (!go_on()) {
      found.is_complete = false;
      break;
    }
    if (entry->fts_info != FTS_F || entry->fts_statp->st_uid != ::geteuid()) continue;
    ++found.count;
    found.size += static_cast<uint64_t>(entry->fts_statp->st_size);
  }
  return found;
}

}  // namespace platform
