/*
 * Finds the files that a scan will look at and keeps their paths packed in one string. walk()
 * takes folders from two stacks, lists each one completely before it acts on what is in it, drops
 * what the rules, the mounts and the other roots exclude, and hands the rest to FoundFiles as a
 * folder followed by its names. Listings, the root's type and first bytes are asked for through
 * one helper, which repeats a look when files had to be let go of and gives up when nobody answers
 * or the scan has ended. enter() has to come before the add() calls for its folder.
 */
#include "engine/found_files.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <functional>
#include <thread>
#include <unordered_set>
#include <utility>

#include "engine/path_rules.h"
#include "platform/accounts.h"
#include "platform/answering.h"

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

// What is taken keeps its reading position and folder, so a batch that was partly read goes on
// where it stood. Entering the folder again marks it as not yet written, so the next name in the
// emptied object gets its folder in front of it.
FoundFiles FoundFiles::take_all() {
  FoundFiles taken = std::exchange(*this, {});
  enter(taken.entered_);
  return taken;
}

// Moves past one text and its zero at a time, without shortening texts_. A last slash marks a
// folder, which is remembered and not returned: "/a/", "x", "y" give "/a/x" and then "/a/y".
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

/// What this root's walk leaves out, as it will meet it: other roots, what is mounted from elsewhere, and
/// what is `silent`, which it counts.
std::unordered_set<std::string> left_out_below(const std::filesystem::path& root, const WalkRules& rules,
                                               uint64_t& silent) {
  std::unordered_set<std::string> below;
  const std::filesystem::path place = platform::real_place(root);
  // Compares name by name. Only a path that goes on after all of the root's names lies below it;
  // the root itself doesn't count. The rest is put behind the root as it was given, since the walk
  // builds its paths that way: when /l leads to /data/a, the place /data/a/b becomes /l/b. True
  // only for what wasn't in the set yet.
  const auto leave_out = [&](const std::filesystem::path& other) {
    const auto [rest, other_rest] = std::ranges::mismatch(place, other);
    if (rest != place.end() || other_rest == other.end()) return false;
    std::filesystem::path met = root;
    for (auto name = other_rest; name != other.end(); ++name) met /= *name;
    return below.insert(met.native()).second;
  };
  for (const auto& other : rules.other_roots) leave_out(platform::real_place(other));
  const auto mounts = platform::mount_points();
  for (const auto& mount : mounts.elsewhere) leave_out(mount);
  for (const auto& mount : mounts.here) platform::is_silent(mount, platform::kPatience);  // asks all at once
  for (const auto& mount : mounts.here) {
    // Counted only when it lies below this root and isn't left out already, for example as another
    // root.
    if (!platform::answers(mount) && leave_out(mount)) ++silent;
  }
  return below;
}

/// The names of what lies in a folder, but for links.
struct Listing {
  std::vector<std::string> files;
  std::vector<std::string> folders;
};

/// Of a folder whose path ends with a slash. Nothing when it has to be listed anew: files had to be let go
/// of, or the program has too many open.
std::optional<Listing> list(const std::string& folder, const std::stop_token& let_go) {
  namespace fs = std::filesystem;
  const auto name_of = [&](const fs::directory_entry& entry) {
    return entry.path().native().substr(folder.size());
  };
  Listing found;
  std::error_code failure;
  for (fs::directory_iterator entry(folder, failure), end; !failure && entry != end;
       entry.increment(failure)) {
    if (let_go.stop_requested()) return std::nullopt;
    std::error_code vanished;
    // In this order the folder itself tells what each entry is, without a question to the disk.
    if (entry->is_symlink(vanished)) continue;
    // Both questions follow links, so links have to be sorted out before them. What has vanished
    // meanwhile is neither and drops out.
    if (entry->is_regular_file(vanished)) found.files.push_back(name_of(*entry));
    else if (entry->is_directory(vanished)) found.folders.push_back(name_of(*entry));
  }
  // A folder that can't be opened, or breaks off, gives what was found until then, perhaps
  // nothing. Only a lack of file handles leads to another try, after a short wait in which some
  // may be closed.
  if (failure.value() != EMFILE && failure.value() != ENFILE) return found;
  std::this_thread::sleep_for(std::chrono::milliseconds(10));
  return std::nullopt;
}

// Follows links, so a root that is one is walked where it leads. A failure is an answer too, a
// type that is neither file nor folder, so it isn't asked again.
std::optional<std::filesystem::file_type> type_of(const std::string& path, const std::stop_token&) {
  std::error_code unreadable;
  return std::filesystem::status(path, unreadable).type();
}

std::optional<bool> is_wanted(const std::string& file, const std::stop_token&) {
  return quick_scan_wants(std::filesystem::path(file));
}

}  // namespace

Walked walk(const std::filesystem::path& given, const WalkRules& rules, FoundFiles& files,
            const GoOn& go_on) {
  namespace fs = std::filesystem;
  std::error_code unreadable;
  const fs::path root = fs::absolute(given, unreadable);
  const bool is_distant = platform::leads_elsewhere(root);
  Walked walked;
  if (!platform::answers(root)) return {.silent = 1};
  // Nothing when nobody answers, or the scan has ended.
  const auto ask = [&]<class T>(std::optional<T> (*what)(const std::string&, const std::stop_token&),
                                const std::string& path) -> std::optional<T> {
    for (std::stop_token let_go = go_on(); !let_go.stop_requested(); let_go = go_on()) {
      // The outer optional tells whether there was an answer, the inner one whether it can be
      // used. An empty inner one, or a token that was requested during the look, leads to another
      // round with a new token.
      std::optional<std::optional<T>> answer;
      if (is_distant)
        answer = platform::look_anywhere<std::optional<T>>(path, std::bind_front(what, path), let_go);
      else answer = what(path, let_go);
      if (answer && *answer) return std::move(*answer);
      if (answer || let_go.stop_requested()) continue;
      ++walked.silent;
      break;
    }
    return std::nullopt;
  };
  const auto wanted = [&](const std::string& file) {
    if (!rules.only_what_a_quick_scan_wants) return true;
    return name_decides(file) ? quick_scan_wants(file, "") : ask(is_wanted, file).value_or(false);
  };
  const auto type = ask(type_of, root.native());
  if (type == fs::file_type::regular && wanted(root.native())) {
    // The parent gets a last slash, by which take() tells a folder from a name.
    files.enter((root.parent_path() / "").native());
    files.add(root.filename().native());
  }
  if (type != fs::file_type::directory) return walked;

  struct Folder {
    std::string path;  // with its last slash
    int depth;
  };
  const std::unordered_set<std::string> left_out = left_out_below(root, rules, walked.silent);
  // The last ones are open to other accounts, who may have put there what takes days.
  std::vector<Folder> waiting = {{(root / "").native(), 0}}, last;
  while (!waiting.empty() || !last.empty()) {
    // Taken from the back, so the walk goes deep first. A folder from `last` may put others into
    // `waiting`, and these then come before the rest of `last`.
    std::vector<Folder>& next = waiting.empty() ? last : waiting;
    const Folder folder = std::move(next.back());
    next.pop_back();
    const std::optional<Listing> listing = ask(list, folder.path);
    if (!listing) continue;
    files.enter(folder.path);
    for (const std::string& name : listing->files) {
      const std::string path = folder.path + name;
      if (left_out.contains(path) || !wanted(path)) continue;
      files.add(name);
      if (go_on().stop_requested()) return walked;
    }
    const int depth = folder.depth + 1;
    for (const std::string& name : listing->folders) {
      const std::string path = folder.path + name;
      // With a depth of 20, a folder at 19 is still entered and its files are at 20.
      if (left_out.contains(path) || depth >= rules.depth) continue;
      if (!is_distant && platform::is_real_place_distant(path)) continue;  // mounted since
      const FolderRule rule = folder_rule(path, root.native());
      if (rule == FolderRule::LeaveOutAndCount) ++walked.skipped;
      if (rule != FolderRule::Enter) continue;
      const bool comes_last = !is_distant && platform::is_open_to_others(path);
      (comes_last ? last : waiting).push_back({path + '/', depth});
    }
  }
  return walked;
}

}  // namespace engine
