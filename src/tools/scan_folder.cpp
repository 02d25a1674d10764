/*
 * Scans a folder from the command line and prints one line per file. The files below the folder
 * are collected first, then handed to workers that share one rules engine and one classifier, both
 * read from the program's data folder. Finished batches are printed as they come back. The engines
 * are declared before the workers, which hold pointers to them, so they are destroyed after them.
 */
#include "tools/scan_folder.h"

#include <algorithm>
#include <fmt/format.h>

#include "app/context.h"
#include "base/text.h"
#include "engine/ai.h"
#include "engine/scan_workers.h"
#include "engine/yara.h"
#include "platform/folders.h"

namespace tools {

namespace {

// A threat outranks the note that something was not checked, so a file with both is shown with its
// threat.
std::string_view verdict(const engine::ScannedFile& file) {
  if (file.result.threat) return file.result.threat->verdict;
  if (file.result.not_checked) return "not checked";
  return engine::is_unseen_archive(file.path, file.result) ? "not looked inside" : "clean";
}

/// A file's name may hold line breaks and tabs, and must not pass for lines of its own.
std::string on_one_line(const std::filesystem::path& path) {
  std::string text = text::valid_utf8(path.native());
  // Where char is signed, the bytes of "é" (C3 A9) are negative and would count as below a space.
  // The cast keeps them, and only real control characters such as tab (9) become "?".
  std::ranges::replace_if(
      text, [](char c) { return static_cast<unsigned char>(c) < ' '; }, '?');
  return text;
}

}  // namespace

int scan_folder(const std::filesystem::path& folder) {
  const auto data = platform::data_folder(app::build_context({}).identifier);
  if (!std::filesystem::exists(folder) || !data.ok()) {
    fmt::print(stderr, "{} can't be scanned\n", folder.native());
    return 1;
  }
  const engine::YaraEngine rules(*data / "yara_rules");
  const engine::AiEngine classifier(*data / "models");

  engine::FoundFiles files;
  // canonical throws for a path that doesn't exist, so the check above has to come first.
  engine::walk(std::filesystem::canonical(folder), {}, files, [] { return std::stop_token(); });
  engine::ScanWorkers workers([&](auto together, uint64_t, std::stop_token stop) {
    return engine::scan_files(together, {.rules = &rules, .classifier = &classifier, .stop = std::move(stop)},
                              [](std::size_t) {});
  });
  if (const Result<> started = workers.start(); !started.ok()) {
    fmt::print(stderr, "{}\n", started.error().display());
    return 1;
  }
  workers.add(std::move(files));
  workers.end();
  // An empty batch ends the loop, so end() must be called before it.
  for (auto done = workers.next({}); !done.empty(); done = workers.next({})) {
    for (const engine::ScannedFile& file : done) {
      fmt::print("{}\t{}\t{}\n", verdict(file), file.result.threat ? file.result.threat->name : "",
                 on_one_line(file.path));
    }
  }
  return 0;
}

}  // namespace tools
