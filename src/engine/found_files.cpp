#include "engine/found_files.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <thread>
#include <unordered_set>
#include <utility>

#include "engine/path_rules.h"
#include "platform/mounts.h"

namespace engine {

void FoundFiles::enter(std::string_view folder) {
  entered_ = folder;
  is_entered_written_ = false;
}

void FoundFiles::add(std::string_view name) {
  if (!std::exchange(is_entered_written_, true)) texts_.append(entered_) += '\0';
  texts_.append(name) += '\0';
  ++count_;
}

FoundFiles FoundFiles::take_all() {
  FoundFiles taken = std::exchange(*this, {});
  enter(taken.entered_);
  return taken;
}

std::optional<std::filesystem::path> FoundFiles::take() {
  while (at_ < texts_.size()) {
    const std::string_view text = texts_.c_str() + at_;
    at_ += text.size() + 1;
    if (text.ends_with('/')) {
      folder_ = text;
      continue;
    }
    --count_;
    return folder_ + std::string(text);
  }
  return std::nullopt;
}

namespace {

/// The other roots that lie below this one, as its walk will meet them.
std::unordered_set<std::string> roots_below(const std::filesystem::path& root, const WalkRules& rules) {
  std::unordered_set<std::string> below;
  std::error_code missing;
  const std::filesystem::path place = std::filesystem::canonical(root, missing);
  if (missing) return below;
  for (const auto& other : rules.other_roots) {
    const std::filesystem::path other_place = std::filesystem::canonical(other, missing);
    const auto [rest, other_rest] = std::ranges::mismatch(place, other_place);
    if (missing || rest != place.end() || other_rest == other_place.end()) continue;
    std::filesystem::path met = root;
    for (auto name = other_rest; name != other_place.end(); ++name) met /= *name;
    below.insert(met.native());
  }
  return below;
}

/// While the program has too many files open, this waits until some are closed.
std::filesystem::directory_iterator open_folder(const std::string& folder, std::error_code& failure,
                                                const std::function<bool()>& go_on) {
  for (;;) {
    std::filesystem::directory_iterator entries(folder, failure);
    const bool no_room = failure.value() == EMFILE || failure.value() == ENFILE;
    if (!no_room || !go_on()) return entries;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}

}  // namespace

uint64_t walk(const std::filesystem::path& given, const WalkRules& rules, FoundFiles& files,
              const std::function<bool()>& go_on) {
  namespace fs = std::filesystem;
  std::error_code unreadable;
  const fs::path root = fs::absolute(given, unreadable);
  const fs::file_type type = fs::status(root, unreadable).type();
  const auto wanted = [&](const fs::path& file) {
    return !rules.only_what_a_quick_scan_wants || quick_scan_wants(file);
  };
  if (type == fs::file_type::regular && wanted(root)) {
    files.enter((root.parent_path() / "").native());
    files.add(root.filename().native());
  }
  if (type != fs::file_type::directory) return 0;

  struct Folder {
    std::string path;  // with its last slash
    int depth;
  };
  const std::set<std::string> elsewhere = platform::mount_points().value_or({}).without_disk;
  const std::unordered_set<std::string> walked_apart = roots_below(root, rules);
  uint64_t skipped = 0;
  std::vector<Folder> waiting = {{(root / "").native(), 0}};
  while (!waiting.empty() && go_on()) {
    const Folder folder = std::move(waiting.back());
    waiting.pop_back();
    files.enter(folder.path);
    const int depth = folder.depth + 1;
    for (fs::directory_iterator entry = open_folder(folder.path, unreadable, go_on), end;
         !unreadable && entry != end; entry.increment(unreadable)) {
      const fs::path& path = entry->path();
      std::error_code vanished;
      // In this order the folder itself tells what each entry is, without a question to the disk.
      if (entry->is_symlink(vanished) || walked_apart.contains(path.native())) continue;
      if (entry->is_regular_file(vanished)) {
        if (!wanted(path)) continue;
        files.add(path.filename().native());
        if (!go_on()) return skipped;
      } else if (entry->is_directory(vanished) && depth < rules.depth && !elsewhere.contains(path.native())) {
        const FolderRule rule = folder_rule(path.native(), root.native());
        if (rule == FolderRule::Enter) waiting.push_back({path.native() + '/', depth});
        if (rule == FolderRule::LeaveOutAndCount) ++skipped;
      }
    }
  }
  return skipped;
}

}  // namespace engine
