#pragma once

#include <map>
#include <string>
#include <unordered_map>
#include <vector>

namespace platform {

/// Which folder each watch of the system stands for. The system tells of a watch's number alone, and a folder
/// that is renamed keeps its watch.
class WatchedFolders {
 public:
  /// False when this watch stood for this very folder already. Those of others' folders are counted apart.
  bool add(int watch, const std::string& folder, bool is_others);
  /// nullptr for a watch that is unknown by now.
  const std::string* folder_of(int watch) const;
  bool has(const std::string& folder) const { return by_folder_.contains(folder); }
  std::size_t count() const { return by_watch_.size(); }
  std::size_t count_of_others() const { return count_of_others_; }
  void forget(int watch);

  /// With everything below it.
  void rename(const std::string& from, const std::string& to);
  /// The watches of the folder and of everything below it.
  std::vector<int> within(const std::string& folder) const;

 private:
  using ByFolder = std::map<std::string, int>;
  struct Watched {
    ByFolder::iterator place;
    bool is_others = false;
  };

  /// In the order of their paths, so that everything below one folder stands together.
  ByFolder by_folder_;
  std::unordered_map<int, Watched> by_watch_;
  std::size_t count_of_others_ = 0;
};

}  // namespace platform
