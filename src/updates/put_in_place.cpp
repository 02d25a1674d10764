#include "updates/put_in_place.h"

#include "base/clock.h"
#include "base/files.h"
#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/text.h"
#include "platform/hidden.h"
#include "platform/processes.h"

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

/// Each process has a name of its own: another account may run the same program, and update it at once.
std::filesystem::path unfinished_name(std::filesystem::path program) {
  program += fmt::format(".{}.new", platform::own_process_id());
  return program;
}

}  // namespace

Result<> put_in_place(const std::filesystem::path& program, const std::pair<uint64_t, uint64_t>& running,
                      std::string_view content) {
  remove_unfinished_updates(program);
  const std::filesystem::path fresh = unfinished_name(program);
  TRY(files::remove(fresh));  // of an earlier process with our number
  const auto put = [&]() -> Result<> {
    TRY(write(fresh, content, TRY(files::facts(program)).mode));
    TRY(try_out(fresh));
    // Another account, or the system's own packages, may have put in a version that is newer than this one.
    if (TRY(files::facts(program)).identity != running) {
      return error::config(
          "Another version of Quelvane was installed meanwhile. Quit Quelvane and open it again to use it.");
    }
    return files::rename(fresh, program);
  };
  const Result<> done = put();
  if (!done.ok()) {
    files::remove(fresh).ignore();  // the next start removes it
    return done;
  }
  // The new version is in place, whether or not this tells that it would survive a power cut.
  files::flush_folder(program.parent_path()).ignore();
  return {};
}

void remove_unfinished_updates(const std::filesystem::path& program) {
  std::vector<std::filesystem::path> unfinished;
  for (const auto& entry : FolderEntries(program.parent_path())) {
    const std::filesystem::path& path = entry.path();
    const std::filesystem::path number = path.stem().extension();
    if (path.extension() != ".new" || path.stem().stem() != program.filename() || number.empty()) continue;
    const auto process = text::parse_count(number.native().substr(1));
    if (process && !platform::is_running(static_cast<int>(*process))) unfinished.push_back(path);
  }
  for (const std::filesystem::path& path : unfinished) files::remove(path).ignore();
}

}  // namespace updates
