#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "protection/monitors/moment.h"

namespace monitors {

/// How many files folders have lost of late. It counts what comes and goes by kinds and keeps no names:
/// somebody may delete tens of thousands at once.
class LostFiles {
 public:
  /// Something comes into this folder, or is written there. After a pause that begins a new count: what was
  /// lost before has nothing to do with it.
  void changed(const std::string& folder, Moment now);
  void came(const std::string& folder, const std::string& kind) { count(folder, kind, 1); }
  void went(const std::string& folder, const std::string& kind, Moment now);
  void written(const std::string& folder, const std::string& kind);
  /// What went is still there, in another place or under another name. It is lost only if somebody wrote it
  /// before.
  void renamed(const std::string& folder, const std::string& old_kind);
  /// Forgets what was counted for two minutes, or is of no use any more, but for the folders that are
  /// `wanted`.
  void drop_old(Moment now, const std::function<bool(const std::string& folder)>& wanted);

  using Kinds = std::unordered_set<std::string>;
  struct Lost {
    std::size_t all = 0;
    std::size_t documents = 0;
    std::size_t documents_before = 0;  ///< in the count before this one
  };
  /// Of documents and texts, each that went and that no other has followed. Of anything else only what went
  /// beyond all that came: backups, clips and temporary files come and go.
  /// Of the kinds that are scrambled now, each document that went: what followed is none. But of anything
  /// else nothing: whoever keeps fewer backups has lost no other file.
  Lost in(const std::string& folder, const Kinds& scrambled = {}) const;
  /// Whoever puts copies into a folder may take the originals from one above it. This has the count before,
  /// too: what happens in a new folder is told after that.
  std::size_t documents_above(std::filesystem::path folder) const;
  /// How many files more there are of this kind.
  std::size_t more_of(const std::string& folder, const std::string& kind) const;

 private:
  struct Kind {
    bool is_document = false;
    int now = 0;   ///< against the beginning
    int most = 0;  ///< since then; stays 0 for what is no document
    int went = 0;
    int written = 0;
  };
  struct Folder {
    Moment since;
    std::optional<Moment> changed_at = {};
    std::size_t documents_before = 0;
    std::unordered_map<std::string, Kind> kinds = {};
  };
  /// Nothing where nobody counts, or once there are too many.
  Kind* kind_in(const std::string& folder, const std::string& kind);
  void count(const std::string& folder, const std::string& kind, int change);
  static bool has_paused(const Folder& folder, Moment now);
  static Lost lost_of(const Folder& folder, const Kinds& scrambled = {});

  std::unordered_map<std::string, Folder> folders_;
};

}  // namespace monitors
