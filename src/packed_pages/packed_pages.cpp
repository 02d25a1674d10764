/*
 * Maps each page's path to its stretch of one packed block, found by offset and size from the
 * block's start.
 */
#include "packed_pages/packed_pages.h"

extern "C" const char quelvane_pages_start[];

shell::Assets packed_pages() {
  struct Entry {
    const char* path;
    std::size_t offset;
    std::size_t size;
  };
  static constexpr Entry kEntries[] = {
#include "pages.inc"
  };
  shell::Assets assets;
  for (const auto& [path, offset, size] : kEntries) assets[path] = {quelvane_pages_start + offset, size};
  return assets;
}
