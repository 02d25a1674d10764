/*
 * Makes a reference from "f" and the first 40 characters of a SHA-256 over name and lowered path,
 * and recognises one by that shape alone.
 */
#include "console/file_ref.h"

#include "base/hasher.h"
#include "base/text.h"

namespace console {

namespace {

constexpr std::size_t kDigits = 40;

}  // namespace

std::string file_ref(std::string_view name, std::string_view path) {
  const std::string named = std::string(name) + "|" + text::lower(path);
  return "f" + hasher::sha256_bytes(named).substr(0, kDigits);
}

bool is_file_ref(std::string_view ref) { return ref.size() == 1 + kDigits && ref.starts_with('f'); }

}  // namespace console
