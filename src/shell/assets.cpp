/*
 * Looks up a Brotli-packed file by its path, unpacks it in memory on every call, and hands it out
 * with a content type chosen by the path's ending.
 */
#include "shell/assets.h"

#include <brotli/decode.h>
#include <memory>

namespace shell {

namespace {

constexpr std::string_view kIndexPage = "/index.html";

std::string_view type_of(std::string_view path) {
  static constexpr std::pair<std::string_view, std::string_view> kTypes[] = {
      {".html", "text/html; charset=utf-8"},
      {".js", "text/javascript; charset=utf-8"},
      {".css", "text/css; charset=utf-8"},
      {".json", "application/json"},
      {".svg", "image/svg+xml"},
      {".png", "image/png"},
      {".woff2", "font/woff2"},
  };
  for (const auto& [ending, type] : kTypes) {
    if (path.ends_with(ending)) return type;
  }
  return "application/octet-stream";
}

Result<std::string> unpack(std::string_view packed) {
  const std::unique_ptr<BrotliDecoderState, decltype(&BrotliDecoderDestroyInstance)> decoder(
      BrotliDecoderCreateInstance(nullptr, nullptr, nullptr), BrotliDecoderDestroyInstance);
  if (decoder == nullptr) return error::io(ENOMEM);

  std::string content;
  auto* next_in = reinterpret_cast<const uint8_t*>(packed.data());
  std::size_t left_in = packed.size();
  BrotliDecoderResult state = BROTLI_DECODER_RESULT_NEEDS_MORE_OUTPUT;
  // Each round writes at most 64 KiB and appends it, while the decoder moves next_in and left_in
  // along. A wish for more input ends the loop as well, since all of it was given at the start.
  while (state == BROTLI_DECODER_RESULT_NEEDS_MORE_OUTPUT) {
    uint8_t buffer[64 * 1024];
    uint8_t* next_out = buffer;
    std::size_t left_out = sizeof buffer;
    state = BrotliDecoderDecompressStream(decoder.get(), &left_in, &next_in, &left_out, &next_out, nullptr);
    content.append(buffer, next_out);
  }
  // A wish for more input means the data was cut short; bytes left after a success mean that
  // something follows the packed content.
  if (state != BROTLI_DECODER_RESULT_SUCCESS || left_in != 0)
    return error::config("a packed page is damaged");
  return content;
}

}  // namespace

Result<ServedFile> serve(const Assets& assets, std::string_view path) {
  auto file = assets.find(path);
  if (file == assets.end()) file = assets.find(kIndexPage);
  if (file == assets.end()) return error::config("the program has no index page");
  // The type comes from the path that was found, not the one asked for: "/settings" answered by
  // the index page is text/html.
  return ServedFile{type_of(file->first), TRY(unpack(file->second))};
}

}  // namespace shell
