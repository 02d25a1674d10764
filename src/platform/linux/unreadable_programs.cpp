#include "platform/unreadable_programs.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/held_folder.h"

namespace platform {

/// An owner has the owner's rights alone, whatever everybody else may.
bool is_unreadable_program(const files::Facts& file) {
  return file.is_regular && file.owner == ::geteuid() && (file.mode & (S_IRUSR | S_IXUSR)) == S_IXUSR;
}

Result<OpenFile> open_unreadable_program(const std::filesystem::path& path) {
  const FilePlace place = TRY(find_place(path));
  const OpenFile held = TRY(files::opened(::open(place.path().c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC)));
  const files::Facts facts = TRY(files::facts(held));
  if (!is_unreadable_program(facts)) return error::io(EACCES);
  // The held file itself, whatever has its name by now. Should it run as a group that the person isn't in,
  // the system takes that right from it.
  const std::filesystem::path itself = path_of(held);
  if (::chmod(itself.c_str(), facts.mode | S_IRUSR) != 0) return error::io(errno);
  return files::open_regular(itself);
}

}  // namespace platform
