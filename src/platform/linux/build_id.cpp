#include "platform/build_id.h"

#include <link.h>

#include "base/hasher.h"

namespace platform {

namespace {

/// Looks through notes, which each have a head, a name and a content.
std::string find_build_id(const char* at, const char* end) {
  const auto padded = [](std::size_t size) { return (size + 3) / 4 * 4; };
  while (at < end) {
    const auto& head = *reinterpret_cast<const ElfW(Nhdr)*>(at);
    const char* content = at + sizeof head + padded(head.n_namesz);
    if (head.n_type == NT_GNU_BUILD_ID) return hasher::hex_lower({content, head.n_descsz});
    at = content + padded(head.n_descsz);
  }
  return "";
}

}  // namespace

std::string build_id() {
  std::string id;
  const auto look = [](dl_phdr_info* program, std::size_t, void* found) {
    for (int i = 0; i < program->dlpi_phnum && static_cast<std::string*>(found)->empty(); ++i) {
      const ElfW(Phdr)& part = program->dlpi_phdr[i];
      // Notes padded otherwise are about the processor.
      if (part.p_type != PT_NOTE || part.p_align != 4) continue;
      const char* notes = reinterpret_cast<const char*>(program->dlpi_addr + part.p_vaddr);
      *static_cast<std::string*>(found) = find_build_id(notes, notes + part.p_memsz);
    }
    return 1;  // its libraries, which come next, have ids of their own
  };
  dl_iterate_phdr(look, &id);
  return id;
}

}  // namespace platform
