#pragma once

#include <cstdint>
#include <filesystem>
#include <limits>
#include <memory>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/cipher.h"
#include "base/files.h"
#include "base/locked.h"
#include "base/times.h"
#include "platform/file_rights.h"
#include "quarantine/restored_paths.h"
#include "quarantine/source_file.h"

namespace quarantine {

/// Why a file is in quarantine.
struct FoundThreat {
  std::string name, severity;
};

/// A file in quarantine, as it was in its place.
struct QuarantinedFile {
  /// Byte for byte, also when that is no valid text.
  std::filesystem::path path;
  uint64_t size = 0;
  /// Items of other editions may lack these. Older ones know nothing but the permission bits.
  std::optional<platform::FileRights> rights;
  std::optional<times::Time> modified;
  /// Of the content.
  std::optional<std::string> sha256;
  /// Where that was mounted on which it lay, as valid text.
  std::optional<std::string> mount;
  std::optional<FoundThreat> threat;
  times::Time sealed_at;
};

class VaultItem;

/// Keeps quarantined files encrypted, each under the id that its caller gives it. At every moment a file is
/// whole in its place or in here, also after a crash or a power cut.
///
/// Any thread may call, and none waits for a file that is on its way in. Every failure is a Quarantine error
/// made for the person.
class QuarantineVault : public std::enable_shared_from_this<QuarantineVault> {
 public:
  /// Touches no file.
  explicit QuarantineVault(const std::filesystem::path& data_folder);

  /// Removes what a crash left unfinished. Looks through the whole vault, so only each start does it.
  void tidy();

  /// Moves a regular file into the vault and gives its size; a symbolic link is refused. After a failure the
  /// file is untouched in its place, and the vault has nothing of it. Only where its disk breaks off as it
  /// leaves, nobody can tell where it is, and the vault keeps it. An id that is in use is refused, and its
  /// item stays.
  Result<uint64_t> quarantine_file(const std::filesystem::path& path, std::string_view id);
  /// The same, only while the file's content has this SHA-256; one that is larger than `largest` has not, and
  /// takes no room. The record beside the item tells the threat. Once it is given up, the file stays.
  Result<uint64_t> quarantine_verified(const SourceFile& file, std::string_view id, std::string_view sha256,
                                       const std::optional<FoundThreat>& threat = std::nullopt,
                                       uint64_t largest = std::numeric_limits<uint64_t>::max(),
                                       const std::stop_token& given_up = {});
  /// In bytes: what it holds in files of at most that size, and what is free for more.
  uint64_t size(uint64_t largest) const;
  uint64_t room() const;
  bool shares_disk_with(const std::filesystem::path& file) const;

  /// Whether the vault holds a whole item under this id. Fails when it can't tell; has_file() says no then,
  /// so nobody deletes anything on its word.
  Result<bool> holds(std::string_view id) const;
  bool has_file(std::string_view id) const { return holds(id).value_or(false); }
  /// Of all whole items.
  std::vector<std::string> ids() const;
  Result<QuarantinedFile> describe(std::string_view id) const;
  /// Writes the item's content into `target`, a new file that the caller flushes and puts in place when this
  /// has succeeded, and throws away otherwise. Gives the content's SHA-256. The item stays.
  Result<std::string> open_item(std::string_view id, const OpenFile& target) const;

  /// Keeps the file watcher away from a file on its way in or out, for 30 seconds at most. The path is the
  /// one that the watcher is told of, without links, and only for the way: in its place a file that came back
  /// is known by its trusted content. Say it before the file appears there.
  void note_restored(const std::filesystem::path& path);
  /// Takes that back at once, when nothing is to stand there any more: whoever sees the name could put
  /// something else there.
  void forget_restored(const std::filesystem::path& path);
  /// Whether the path was noted in the last 30 seconds. It stays noted, so any number may ask.
  bool take_restored(const std::filesystem::path& path);

  /// Removes the item, whose content stands at `path` by now, flushed.
  void finish_restore(std::string_view id, const std::filesystem::path& path);
  /// Removes the item and with it the content, for good. No item is no failure.
  Result<> delete_file(std::string_view id);

  /// What the protection service needs to take the items over. Makes the key when there is none.
  struct HandOver {
    std::string folder;
    /// 64 lower-case hexadecimal digits.
    std::string key;
  };
  Result<HandOver> hand_over();
  /// Removes folder and key when there is no item; true when both are gone.
  bool remove_if_empty();

 private:
  Result<uint64_t> take_in(const SourceFile& file, std::string_view id,
                           std::optional<std::string_view> sha256, const std::optional<FoundThreat>& threat,
                           uint64_t largest, const std::stop_token& given_up);
  /// Makes ready for a new item, which is `arriving_` from then on, and gives the key.
  Result<cipher::Key> expect(const VaultItem& item, std::string_view id);
  Result<> remove_item(std::string_view id);

  const std::filesystem::path folder_;
  const std::filesystem::path key_file_;
  /// The ids of what is on its way in. Held by whoever changes anything else in the vault.
  Locked<std::set<std::string, std::less<>>> arriving_;
  Locked<RestoredPaths> restored_;
};

}  // namespace quarantine
