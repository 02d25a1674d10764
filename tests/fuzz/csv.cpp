#include "password_vault/csv.h"

#include <cstdint>
#include <cstdlib>

using namespace password_vault;

/// Whatever rows a text has, written again they read the same.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  std::string_view text(reinterpret_cast<const char*>(data), size);
  while (const auto row = csv::take_row(text)) {
    std::string written;
    for (const std::string& cell : *row) written += csv::csv_escape(cell) + ',';
    written.back() = '\n';
    std::string_view again = written;
    if (csv::take_row(again) != row || !again.empty()) std::abort();
  }
  return 0;
}
