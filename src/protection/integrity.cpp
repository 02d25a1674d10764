/*
 * Compares files with stored SHA-256 fingerprints and looks for inspection tools among the running
 * processes. The constructor loads the baseline, monitor_own_install and add_monitored_file fill
 * the list of files, and build_baseline fingerprints that list and writes the result.
 * verify_integrity goes by the baseline and not by the list, so a file added later is checked only
 * after build_baseline has run again.
 */
#include "protection/integrity.h"

#include <algorithm>

#include "base/files.h"
#include "base/hasher.h"
#include "base/locked.h"
#include "base/text.h"
#include "platform/processes.h"
#include "platform/program.h"

namespace integrity {

namespace {

// Entries have to be in lower case and without ".exe", the form that is_inspection_tool brings a
// process name to.
constexpr std::array<std::string_view, 11> kInspectionTools = {
    "ollydbg",       "x64dbg",      "x32dbg",       "ida64",   "ida",      "ghidra",
    "processhacker", "cheatengine", "httpdebugger", "fiddler", "wireshark"};

IntegrityCheck check(const std::string& file, const std::string& expected) {
  // Another account may have updated the program, which is no change of the one that runs.
  const bool is_program = file == platform::program_file().value_or({});
  // For the program itself the running build is hashed, while the report still names the path from
  // the baseline.
  const auto actual = hasher::sha256_file(is_program ? platform::file_of_running_build().native() : file);
  // Any failure to hash ends here, so Missing also covers a file that exists but can't be read.
  if (!actual.ok()) return {file, expected, "", IntegrityStatus::Missing};
  return {file, expected, *actual, *actual == expected ? IntegrityStatus::Ok : IntegrityStatus::Modified};
}

}  // namespace

// Matches a tool's name at the start, unless a letter follows. "IDA64.exe" becomes "ida64" and
// matches; "ida-7" matches "ida" because "-" is no letter; "idaho" doesn't, because of the "h".
bool is_inspection_tool(std::string_view process_name) {
  std::string name = text::lower(process_name);
  if (name.ends_with(".exe")) name.resize(name.size() - 4);
  return std::any_of(kInspectionTools.begin(), kInspectionTools.end(), [&](std::string_view tool) {
    if (!name.starts_with(tool)) return false;
    // The sizes are compared first, since a name as long as the tool's has no character at that
    // index.
    return name.size() == tool.size() || !text::is_ascii_letter(name[tool.size()]);
  });
}

SelfProtection::SelfProtection(const std::filesystem::path& data_folder)
    : baseline_path_(data_folder / "integrity_baseline.json") {
  constexpr uint64_t kLargest = 1024 * 1024;
  const auto stored = files::read(baseline_path_, kLargest);
  // A file that is too large, unreadable or malformed leaves the baseline empty, and has_baseline
  // then says no.
  if (stored.ok()) baseline_ = record::read<std::map<std::string, std::string>>(*stored).value_or({});
}

void SelfProtection::monitor_own_install() {
  if (auto program = platform::program_file(); program.ok()) add_monitored_file(std::move(program).value());
}

void SelfProtection::add_monitored_file(std::filesystem::path path) {
  // Paths are compared as written, without asking the disk, so two spellings of one file are two
  // entries.
  const bool is_known =
      std::find(monitored_files_.begin(), monitored_files_.end(), path) != monitored_files_.end();
  if (!is_known) monitored_files_.push_back(std::move(path));
}

bool SelfProtection::has_baseline() const {
  // The test for emptiness is needed because all_of is true for an empty list of files.
  return !baseline_.empty() && std::ranges::all_of(monitored_files_, [&](const auto& file) {
    return baseline_.contains(text::valid_utf8(file.native()));
  });
}

Result<> SelfProtection::build_baseline() {
  // Starts from nothing, so that loaded entries for paths no longer monitored drop out.
  baseline_.clear();
  for (const std::filesystem::path& path : monitored_files_) {
    // A file whose facts can't be had gets no fingerprint, and has_baseline stays false while it
    // is monitored. One that has facts but can't be hashed ends the build below, before anything
    // is written.
    if (!files::facts(path).ok()) continue;
    std::string digest = TRY(error::or_tell("Read " + path.string(), hasher::sha256_file(path)));
    baseline_[text::valid_utf8(path.native())] = std::move(digest);
  }
  return error::or_tell("Write baseline",
                        files::replace(baseline_path_, json::write_indented(record::to_json(baseline_))));
}

IntegrityReport SelfProtection::verify_integrity() const {
  IntegrityReport report;
  for (const auto& [file, expected] : baseline_) {
    report.checks.push_back(check(file, expected));
    // Missing counts as failed, too: of three files, one Ok, one Modified and one Missing give
    // passed 1 and failed 2.
    ++(report.checks.back().status == IntegrityStatus::Ok ? report.passed : report.failed);
  }
  report.total = report.checks.size();

  std::vector<std::string>& tools = report.suspicious_processes;
  for (platform::Process& process : platform::running_processes()) {
    if (!is_inspection_tool(process.name)) continue;
    // Several processes of the same name are listed once.
    if (std::find(tools.begin(), tools.end(), process.name) == tools.end()) {
      tools.push_back(std::move(process.name));
    }
  }
  // One running tool is enough, even when every file passed.
  report.tampered = report.failed > 0 || !tools.empty();
  return report;
}

void add_commands(shell::Commands& commands) {
  // Serves both command names below. The lock is held while the files are hashed, so other
  // commands on the same object wait.
  const auto verify = [](Shared<Locked<SelfProtection>> own) -> Result<IntegrityReport> {
    return TRY(own->lock())->verify_integrity();
  };
  commands.add("verify_integrity", verify);
  commands.add("get_integrity_status", verify);
  commands.add("add_monitored_file",
               [](Shared<Locked<SelfProtection>> own, Arg<"filePath", std::string> path) -> Result<> {
                 TRY(own->lock())->add_monitored_file(*path);
                 return {};
               });
}

}  // namespace integrity
