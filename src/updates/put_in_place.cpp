#include "updates/put_in_place.h"

#include "base/clock.h"
#include "base/files.h"
#include "base/logging.h"
#include "platform/hidden.h"

namespace updates {

namespace {

using namespace std::chrono_literals;

Result<> write(const std::filesystem::path& path, std::string_view content, uint32_t mode) {
  const OpenFile file = TRY(files::create_new(path));
  TRY(files::write_all(file, content));
  TRY(files::set_mode(file, mode));
  return files::flush(file);
}

/// The update service ends at once, but only where the system finds every library of the program. A file just
/// written may be busy for a moment: a child of another thread holds it open until it runs its own program.
Result<> try_out(const std::filesystem::path& program) {
  constexpr auto kLongestRun = 30s;
  constexpr auto kLongestBusy = 3s;
  const auto begun = std::chrono::steady_clock::now();
  auto run = hidden::output_within({program, {"--update-service"}}, kLongestRun);
  while (!run && std::chrono::steady_clock::now() - begun < kLongestBusy) {
    system_clock().wait({}, 50ms);
    run = hidden::output_within({program, {"--update-service"}}, kLongestRun);
  }
  if (run && run->exit_status == 0) return {};
  logging::warn("The new version did not run: {}",
                run ? fmt::format("status {}", run->exit_status) : "it did not start or did not end");
  return error::config("The new version does not run on this computer, so it was not installed.");
}

}  // namespace

Result<> put_in_place(const std::filesystem::path& program, std::string_view content) {
  const std::filesystem::path folder = program.parent_path();
  // Another account may run the same program, and update it too.
  const OpenFile lock = TRY(files::lock_folder(folder));
  const files::Facts old = TRY(files::facts(program));
  std::filesystem::path fresh = program;
  fresh += ".new";
  TRY(files::remove(fresh));  // of a try that was cut off
  const auto put = [&]() -> Result<> {
    TRY(write(fresh, content, old.mode));
    TRY(try_out(fresh));
    return files::rename(fresh, program);
  };
  const Result<> done = put();
  if (!done.ok()) {
    files::remove(fresh).ignore();  // the next try removes it
    return done;
  }
  // The new version is in place, whether or not this tells that it would survive a power cut.
  files::flush_folder(folder).ignore();
  return {};
}

}  // namespace updates
