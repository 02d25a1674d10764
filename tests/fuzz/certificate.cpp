#include "website_check/certificate.h"

#include <cstdint>
#include <cstdlib>

#include "base/text.h"

using namespace website_check;

/// Whatever a website sends, what is told of it is short and can be shown.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  const auto certificate = read_certificate({reinterpret_cast<const char*>(data), size});
  if (!certificate) return 0;
  std::vector<std::string> shown = certificate->names;
  shown.push_back(certificate->issuer_org);
  shown.push_back(certificate->issuer_cn);
  if (shown.size() > 22) std::abort();
  for (const std::string& name : shown) {
    if (text::count_characters(name) > 80 || clean_name(name) != name) std::abort();
  }
  return 0;
}
