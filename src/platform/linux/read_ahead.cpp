/*
 * Has the system load parts of a file into memory before they are read. read_ahead() only gives
 * the advice, while fetch() also waits, for a limited time, until is_in_memory() finds the pages
 * there. Neither hands out any content.
 */
#include "platform/read_ahead.h"

#include <algorithm>
#include <chrono>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/uio.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace platform {

namespace {

/// Also where the system doesn't tell.
bool is_in_memory(const OpenFile& file, uint64_t offset, std::size_t size) {
  static const auto page = static_cast<std::size_t>(::sysconf(_SC_PAGESIZE));
  // A mapping must begin at a page's start. With pages of 4096 bytes, offset 5000 and size 4000,
  // it begins at 4096, is 904 + 4000 bytes long and touches 2 pages.
  const std::size_t before = offset % page;
  void* const view = ::mmap(nullptr, before + size, PROT_READ, MAP_SHARED, file.number(),
                            static_cast<off_t>(offset - before));
  if (view == MAP_FAILED) return true;
  std::vector<unsigned char> pages((before + size + page - 1) / page);
  const bool is_told = ::mincore(view, before + size, pages.data()) == 0;
  ::munmap(view, before + size);
  return !is_told || std::ranges::all_of(pages, [](unsigned char state) { return (state & 1) != 0; });
}

}  // namespace

bool read_ahead(const OpenFile& file) {
  char first = 0;
  const iovec piece = {&first, 1};
  // RWF_NOWAIT makes the read fail instead of waiting for the disk, so success means that the
  // beginning is already in memory.
  if (::preadv2(file.number(), &piece, 1, 0, RWF_NOWAIT) >= 0) return false;
  return ::posix_fadvise(file.number(), 0, 0, POSIX_FADV_WILLNEED) == 0;
}

void fetch(const OpenFile& file, uint64_t offset, std::size_t size) {
  using namespace std::chrono_literals;
  // To posix_fadvise a length of 0 means everything up to the file's end.
  if (size == 0) return;
  ::posix_fadvise(file.number(), static_cast<off_t>(offset), static_cast<off_t>(2 * size),
                  POSIX_FADV_WILLNEED);
  std::chrono::microseconds waited = 0us;
  // The naps grow from 100 to 200, 400, 800 and then 1000 microseconds. Their sum is what counts
  // against the 200 ms, so the real wait can be longer.
  for (auto nap = 100us; waited < 200ms && !is_in_memory(file, offset, size);
       nap = std::min(2 * nap, 1000us)) {
    std::this_thread::sleep_for(nap);
    waited += nap;
  }
}

std::size_t most_open_files() {
  rlimit limit{};
  return ::getrlimit(RLIMIT_NOFILE, &limit) == 0 ? limit.rlim_cur : 0;
}

}  // namespace platform
