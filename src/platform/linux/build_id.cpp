/*
 * Finds the GNU build ID of a 64-bit ELF program and returns it in lowercase hex, or an empty
 * string when there is none or a read fails. The way leads from the file's header through its
 * table of parts to the notes, each piece read at its own offset.
 */
#include "platform/build_id.h"

#include <elf.h>
#include <span>

#include "base/files.h"
#include "base/hasher.h"

namespace platform {

std::string build_id_of(const std::filesystem::path& program) {
  constexpr std::size_t kMostParts = 100;
  constexpr std::size_t kMostNotes = 4096;
  const Result<OpenFile> file = files::open_regular(program);
  if (!file.ok()) return "";
  const auto read = [&](uint64_t at, void* into, std::size_t size) {
    const std::span<char> piece(static_cast<char*>(into), size);
    // A piece that is cut short counts as a failure, so no half-filled header is used.
    return files::read_piece_at(*file, at, piece).value_or(0) == size;
  };
  Elf64_Ehdr head;
  if (!read(0, &head, sizeof head) || head.e_phnum > kMostParts) return "";
  for (std::size_t i = 0; i < head.e_phnum; ++i) {
    Elf64_Phdr part;
    if (!read(head.e_phoff + i * sizeof part, &part, sizeof part)) return "";
    if (part.p_type != PT_NOTE || part.p_filesz > kMostNotes) continue;
    // Each note has a head, a name and a content, padded to 4 bytes.
    Elf64_Nhdr note;
    const auto padded = [](uint64_t size) { return (size + 3) / 4 * 4; };
    for (uint64_t at = 0; at + sizeof note <= part.p_filesz;) {
      if (!read(part.p_offset + at, &note, sizeof note)) return "";
      // With a name of 4 bytes, the content starts 12 + 4 = 16 bytes after the note's start.
      at += sizeof note + padded(note.n_namesz);
      // The size comes from the file, so it is bounded before memory is taken for it.
      if (note.n_type == NT_GNU_BUILD_ID && note.n_descsz <= kMostNotes) {
        std::string id(note.n_descsz, '\0');
        return read(part.p_offset + at, id.data(), id.size()) ? hasher::hex_lower(id) : "";
      }
      at += padded(note.n_descsz);
    }
  }
  return "";
}

std::string build_id() { return build_id_of("/proc/self/exe"); }

}  // namespace platform
