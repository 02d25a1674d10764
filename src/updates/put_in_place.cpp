#include "updates/put_in_place.h"

#include "base/clock.h"
#include "base/files.h"
#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/shown_name.h"
#include "base/text.h"
#include "platform/accounts.h"
#include "platform/file_rights.h"
#include "platform/held_folder.h"
#include "platform/hidden.h"
#include "platform/processes.h"

namespace updates {

namespace {

using namespace std::chrono_literals;
using platform::HeldFolder;

/// Other accounts may be able to write there, too, and to give a program of theirs any name. So the folder is
/// held, and the new version is known by its open file.
Result<HeldFolder> folder_of(const std::filesystem::path& program) {
  return HeldFolder::open(program.parent_path(), platform::LinksOf::PersonAndRoot);
}

/// For now only its owner may change it. Gives it open for reading, as none runs that is open for writing.
Result<OpenFile> write(const std::filesystem::path& path, std::string_view content) {
  const OpenFile file = TRY(files::create_new(path));
  TRY(files::write_all(file, content));
  TRY(files::set_mode(file, 0700));
  return files::open_regular(platform::path_of(file));
}

/// The update service ends at once, but only where the system finds every library of the program. A file just
/// written may be busy for a moment: a child of another thread holds it open until it runs its own program.
Result<> try_out(const OpenFile& program) {
  constexpr auto kLongestRun = 30s;
  constexpr auto kLongestBusy = 3s;
  const auto begun = std::chrono::steady_clock::now();
  const hidden::Command command{platform::path_of(program), {"--update-service"}};
  auto run = hidden::output_within(command, kLongestRun);
  while (!run && std::chrono::steady_clock::now() - begun < kLongestBusy) {
    system_clock().wait({}, 50ms);
    run = hidden::output_within(command, kLongestRun);
  }
  if (run && run->exit_status == 0) return {};
  logging::warn("The new version did not run: {}",
                run ? fmt::format("status {}", run->exit_status) : "it did not start or did not end");
  return error::config("The new version does not run on this computer, so it was not installed.");
}

AppError another_is_there() {
  return error::config(
      "Another version of Quelvane was installed meanwhile. Quit Quelvane and open it again to use it.");
}

/// Each process has a name of its own: another account may run the same program, and update it at once.
std::string unfinished_name(const std::filesystem::path& program) {
  return fmt::format("{}.{}.new", program.filename().native(), platform::own_process_id());
}

}  // namespace

Result<> put_in_place(const std::filesystem::path& program, const std::pair<uint64_t, uint64_t>& running,
                      std::string_view content) {
  remove_unfinished_updates(program);
  const HeldFolder folder = TRY(folder_of(program));
  const std::filesystem::path place = folder.at(program.filename());
  const std::filesystem::path fresh = folder.at(unfinished_name(program));
  TRY(files::remove(fresh));  // of an earlier process with our number
  const auto put = [&]() -> Result<> {
    const platform::FileRights rights = TRY(platform::rights_of(TRY(folder.find(program.filename()))));
    const OpenFile written = TRY(write(fresh, content));
    TRY(try_out(written));
    platform::give_rights(rights, written);
    TRY(files::flush(written));
    // Another account, or the system's own packages, may have put in a version that is newer than this one.
    if (TRY(files::facts(place, files::Links::Refuse)).identity != running) return another_is_there();
    if (TRY(files::facts(fresh, files::Links::Refuse)).identity != TRY(files::facts(written)).identity)
      return error::config("Another file took the new version's place, so it was not installed.");
    return files::rename(fresh, place);
  };
  const Result<> done = put();
  if (!done.ok()) {
    files::remove(fresh).ignore();  // the next start removes it
    return done;
  }
  // The new version is in place, whether or not this tells that it would survive a power cut.
  files::flush_folder(folder.itself()).ignore();
  return {};
}

Result<> can_be_replaced(const std::filesystem::path& program, const std::pair<uint64_t, uint64_t>& running) {
  if (TRY(files::facts(program)).identity != running) return another_is_there();
  if (platform::may_replace(program).ok()) return {};
  const std::filesystem::path folder = program.parent_path();
  const uint32_t owner = TRY(files::facts(folder)).owner;
  if (owner == platform::own_account()) {
    return error::config("Quelvane can't be updated, as nothing can be written to its folder: " +
                         text::shown_name(folder.native()));
  }
  const std::string name = text::shown_name(platform::name_of_account(owner));
  return error::config(fmt::format("This account may not change Quelvane's program. {} can update it.",
                                   owner == 0     ? "An administrator"
                                   : name.empty() ? "Another account"
                                                  : "The account " + name));
}

void remove_unfinished_updates(const std::filesystem::path& program) {
  const Result<HeldFolder> folder = folder_of(program);
  if (!folder.ok()) return;
  std::vector<std::filesystem::path> unfinished;
  for (const auto& entry : FolderEntries(folder->itself())) {
    const std::filesystem::path& path = entry.path();
    const std::filesystem::path number = path.stem().extension();
    if (path.extension() != ".new" || path.stem().stem() != program.filename() || number.empty()) continue;
    const auto process = text::parse_count(number.native().substr(1));
    if (process && !platform::is_running(static_cast<int>(*process))) unfinished.push_back(path);
  }
  for (const std::filesystem::path& path : unfinished) files::remove(path).ignore();
}

}  // namespace updates
