#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/cipher.h"
#include "base/record.h"

namespace password_vault {

/// What lists show of a site's login: all but the password.
struct PasswordEntryView {
  std::string id;
  std::string site_name;
  std::string site_url;
  std::string username;
  std::string notes;
  std::string category;
  std::string created_at;
  std::string updated_at;

  static constexpr auto fields = record::fields(record::field("id", &PasswordEntryView::id),
                                                record::field("site_name", &PasswordEntryView::site_name),
                                                record::field("site_url", &PasswordEntryView::site_url),
                                                record::field("username", &PasswordEntryView::username),
                                                record::field("notes", &PasswordEntryView::notes),
                                                record::field("category", &PasswordEntryView::category),
                                                record::field("created_at", &PasswordEntryView::created_at),
                                                record::field("updated_at", &PasswordEntryView::updated_at));
};

struct PasswordEntry {
  PasswordEntryView view;
  /// In the clear. It leaves the core only for a page that asked for it.
  std::string password;
};

/// The person's site logins: a file each in the folder "password_vault", with the password sealed. It takes
/// no lock; whoever shares it does. Without its key it is locked until the next start: listing, counting and
/// deleting work all the same. Failures are Config errors, but for a damaged entry (Serialization).
class PasswordVault {
 public:
  /// Fails only without a folder. May wait for the keychain.
  static Result<PasswordVault> open(const std::filesystem::path& data_folder);

  /// Replaces the entry of the same id whole, or leaves it as it was.
  Result<> save_entry(const PasswordEntry& entry);
  Result<PasswordEntry> get_entry(std::string_view id) const;
  /// By site name, whatever its case. Damaged entries are left out.
  Result<std::vector<PasswordEntryView>> list_entries() const;
  /// An unknown id is no error.
  Result<> delete_entry(std::string_view id);
  /// With the damaged ones; 0 when the folder can't be read.
  uint64_t entry_count() const;

  // import_export.cpp: the text that other password managers read and write
  /// Every password in the clear, or a failure when one of them doesn't open.
  Result<std::string> export_to_csv() const;
  /// Adds an entry for every row with a name and a password, and returns how many. After a failure none was
  /// added, so that trying again doubles no login.
  Result<uint64_t> import_from_csv(std::string_view text);

 private:
  PasswordVault(std::filesystem::path folder, Result<cipher::Key> key)
      : folder_(std::move(folder)), key_(std::move(key)) {}

  /// All of them or none. Their ids are new.
  Result<> add_entries(const std::vector<PasswordEntry>& entries);
  Result<std::string> sealed_content(const PasswordEntry& entry) const;
  Result<cipher::Key> key() const;
  std::optional<std::filesystem::path> file_of(std::string_view id) const;
  Result<std::vector<std::filesystem::path>> entry_files() const;

  std::filesystem::path folder_;
  /// Or why there is none.
  Result<cipher::Key> key_;
};

}  // namespace password_vault
