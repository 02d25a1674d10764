/*
 * Judges whether a found file may be deleted, by where it lies, what it is and when it last
 * changed. Protected holds the folders to keep, and deletable() asks it before it looks at the
 * file. A success only means that nothing speaks against it; deleting is left to
 * move_to_recycle_bin(), which refuses here.
 */
#include "shell/recycle.h"

#include <algorithm>
#include <cstdlib>

#include "base/files.h"
#include "base/text.h"
#include "platform/program.h"
#include "shell/reveal.h"

namespace recycle {

namespace {

// Brings paths to one form, so that case and the direction of slashes do not matter when they are
// compared.
std::string normalised(std::string_view path) {
  std::string text = text::lower(text::trim(path));
  std::ranges::replace(text, '/', '\\');
  return text;
}

}  // namespace

Protected::Protected(const std::vector<std::string>& locations) {
  constexpr std::size_t kShortest = 3;
  for (const std::string& location : locations) {
    std::string folder = normalised(location);
    // "C:/Windows/" is kept as "c:\windows\". The closing backslash stops it from matching
    // "c:\windows.old". A bare drive shrinks to "c:", which is under three characters and left
    // out, as it would protect the whole drive.
    folder.erase(folder.find_last_not_of('\\') + 1);
    if (folder.size() >= kShortest) locations_.push_back(folder + "\\");
  }
}

Protected Protected::this_computer() {
  std::vector<std::string> locations;
  for (const char* name : {"SystemRoot", "windir", "ProgramFiles", "ProgramFiles(x86)", "ProgramW6432"}) {
    // A variable that is not set gives null and is skipped.
    const char* folder = std::getenv(name);
    if (folder != nullptr && text::is_valid_utf8(folder)) locations.emplace_back(folder);
  }
  const auto program = platform::program_file();
  if (program.ok()) locations.push_back(text::valid_utf8(program->parent_path().native()));
  return Protected(locations);
}

bool Protected::holds(std::string_view path) const {
  // With a backslash at both ends, a protected folder matches its own path too, and the two names
  // below match only as whole folder names, at any depth.
  const std::string wanted = "\\" + normalised(path) + "\\";
  const std::string_view from_its_start = std::string_view(wanted).substr(1);
  const auto contains = [&](std::string_view name) { return wanted.find(name) != std::string::npos; };
  return std::ranges::any_of(locations_,
                             [&](const auto& folder) { return from_its_start.starts_with(folder); }) ||
         contains("\\quelvane.desktop\\") || contains("\\quelvane\\");
}

Result<> deletable(const std::string& path, std::string_view detected_at, const Protected& kept) {
  const auto refuse = [](const char* why) { return error::quarantine(why); };
  if (!reveal::is_local(path))
    return refuse("Only a file on this computer's own drives is deleted from here.");
  if (kept.holds(path)) {
    return refuse(
        "Files in the system's, the programs' and Quelvane's own folders are not deleted from here. "
        "Quarantine it instead.");
  }
  // Comes after the checks on the path, so a protected file is refused before its facts are read.
  const auto facts = files::facts(path, files::Links::Refuse);
  if (!facts.ok()) return refuse("It is no longer there.");
  if (!facts->is_regular) return refuse("Only a file is deleted from here: not a folder, and not a link.");
  const auto detected = times::parse_rfc3339(detected_at);
  if (!detected) return refuse("When it was found is not known, so it is not deleted from here.");
  // Allows two minutes: for a file found at 12:00:00, a change at 12:02:00 still passes and one at
  // 12:02:01 is refused.
  if (facts->modified > *detected + std::chrono::seconds(120)) {
    return refuse(
        "It changed after it was found, so it may not be the file that was found. Scan it again first.");
  }
  return {};
}

Result<> move_to_recycle_bin(const std::string&) {
  return error::quarantine("Deleting to the Recycle Bin is for Windows.");
}

}  // namespace recycle
