#include "console/file_ref.h"

#include "base/hasher.h"
#include "base/text.h"

namespace console {

std::string file_ref(std::string_view name, std::string_view path) {
  constexpr std::size_t kDigits = 40;
  const std::string named = std::string(name) + "|" + text::lower(path);
  return "f" + hasher::sha256_bytes(named).substr(0, kDigits);
}

}  // namespace console
