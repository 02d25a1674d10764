#include "protection/monitors/waiting_files.h"

#include <set>
#include <utility>
#include <vector>

namespace monitors {

namespace {

std::string each_once(const std::string& names) {
  std::set<std::string_view> known;
  for (std::size_t at = 0; at < names.size();) {
    const std::string_view name = names.c_str() + at;
    known.insert(name);
    at += name.size() + 1;
  }
  std::string kept;
  for (const std::string_view name : known) kept.append(name) += '\0';
  return kept;
}

}  // namespace

bool follow_folder(std::string& path, const std::string& from, const std::string& to) {
  if (!path.starts_with(from) || path[from.size()] != '/') return false;
  path.replace(0, from.size(), to);
  return true;
}

void WaitingFiles::add(std::string_view path) {
  const std::size_t name = path.rfind('/') + 1;
  const auto [known, is_new] = folders_.try_emplace(std::string(path.substr(0, name)));
  Folder& folder = known->second;
  if (is_new) turns_.emplace(folder.turn = ++last_turn_, known);
  folder.names.append(path.substr(name)) += '\0';
  if (folder.names.size() < folder.longest) return;
  folder.names = each_once(folder.names);
  folder.longest = 2 * folder.names.size() + 4096;
}

std::optional<std::string> WaitingFiles::take() {
  if (in_turn_.names.empty()) {
    if (turns_.empty()) return std::nullopt;
    const auto next = turns_.extract(turns_.begin()).mapped();
    in_turn_ = {next->first, each_once(next->second.names)};
    folders_.erase(next);
  }
  const std::string_view name = in_turn_.names.c_str() + in_turn_.at;
  std::string path = in_turn_.folder + std::string(name);
  in_turn_.at += name.size() + 1;
  if (in_turn_.at == in_turn_.names.size()) in_turn_ = {};
  return path;
}

void WaitingFiles::folder_renamed(const std::string& from, const std::string& to) {
  const std::string before = from + '/';
  follow_folder(in_turn_.folder, from, to);
  std::vector<Folders::node_type> moved;
  for (auto next = folders_.lower_bound(before); next != folders_.end() && next->first.starts_with(before);) {
    moved.push_back(folders_.extract(next++));
  }
  for (Folders::node_type& folder : moved) {
    follow_folder(folder.key(), from, to);
    auto [place, is_moved, left_over] = folders_.insert(std::move(folder));
    if (is_moved) {
      turns_[place->second.turn] = place;
    } else {
      place->second.names += left_over.mapped().names;
      turns_.erase(left_over.mapped().turn);
    }
  }
}

}  // namespace monitors
