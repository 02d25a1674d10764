#pragma once

#include <sys/mman.h>

#include "base/files.h"

/// The fuzzer's bytes as an open file, which is only in memory.
inline OpenFile input_file(const uint8_t* data, size_t size) {
  OpenFile file(memfd_create("input", MFD_CLOEXEC));
  files::write_all(file, {reinterpret_cast<const char*>(data), size}).value();
  return file;
}
