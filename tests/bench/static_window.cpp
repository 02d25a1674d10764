// The yardstick for our start: the same window with a page that only has to be drawn, and no services behind
// it.
#include <brotli/encode.h>

#include "app/context.h"
#include "app/page_visibility.h"
#include "shell/gtk/gtk_desktop.h"

namespace {

constexpr std::string_view kPage = R"html(<!doctype html>
<html><head><meta charset="utf-8"><title>Static</title><style>
body { margin: 0; background: #0a0e1a; color: #eef1f8; font: 13px sans-serif; display: flex }
nav { width: 216px; height: 100vh; border-right: 1px solid #1b2233 }
nav p { margin: 44px 8px 0; padding: 6px 36px; height: 18px; background: #1a2135 }
main { padding: 70px 46px }
</style></head><body><nav><p>Dashboard</p></nav><main><h1>Dashboard</h1></main></body></html>)html";

std::string packed(std::string_view content) {
  std::string packed(BrotliEncoderMaxCompressedSize(content.size()), '\0');
  std::size_t size = packed.size();
  BrotliEncoderCompress(BROTLI_DEFAULT_QUALITY, BROTLI_DEFAULT_WINDOW, BROTLI_MODE_TEXT, content.size(),
                        reinterpret_cast<const uint8_t*>(content.data()), &size,
                        reinterpret_cast<uint8_t*>(packed.data()));
  packed.resize(size);
  return packed;
}

void show_when_loaded(shell::App& app, shell::PageLoad load) {
  if (load == shell::PageLoad::Finished) page_visibility::show(app);
}

}  // namespace

int main() {
  const std::string page = packed(kPage);
  shell::App app(app::build_context({{"/index.html", page}}), {},
                 {.page_load = show_when_loaded,
                  .set_up = [](shell::App&) -> Result<> { return {}; },
                  .window_event = [](shell::App&, shell::WindowEvent) {}},
                 shell::make_gtk_desktop());
  return app.run();
}
