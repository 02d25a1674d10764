/*
 * Adds the password vault's commands to the shell and turns their arguments into calls on the
 * vault. Commands that read or change entries lock the shared vault, so they run one after
 * another, and a failed lock or vault call goes back as the command's failure. Strength, generator
 * and breach check use only their arguments and take no lock, so a breach check that waits for the
 * network holds up no other command.
 */
#include "password_vault/commands.h"

#include "base/ids.h"
#include "base/locked.h"
#include "base/text.h"
#include "base/times.h"
#include "password_vault/generator.h"
#include "password_vault/password_breach.h"
#include "password_vault/strength.h"
#include "password_vault/vault.h"
#include "shell/app.h"

namespace password_vault {

namespace {

using password_vault::PasswordEntry;
/// Every command holds the vault from its beginning to its end.
using Vault = Locked<password_vault::PasswordVault>;

struct VaultStats {
  uint64_t total_entries = 0;
  static constexpr auto fields = record::fields(record::field("total_entries", &VaultStats::total_entries));
};

/// Without an id it is a new entry.
Result<> save_entry(Vault& vault, PasswordEntry entry) {
  // Trimmed for the test only: a name of nothing but blanks is refused, while blanks around a name
  // are passed on as they came.
  if (text::trim(entry.view.site_name).empty()) return error::config("Site name is required");
  // Not trimmed, since blanks may belong to a password.
  if (entry.password.empty()) return error::config("Password is required");
  if (entry.view.id.empty()) entry.view.id = ids::uuid();
  entry.view.created_at = entry.view.updated_at = times::rfc3339(times::now());
  // Locked only after the checks, so a refused entry never waits for the vault.
  return TRY(vault.lock())->save_entry(entry);
}

}  // namespace

void add_password_commands(shell::Commands& commands) {
  commands.add("list_passwords",
               [](Shared<Vault> vault) -> Result<std::vector<password_vault::PasswordEntryView>> {
                 // Gives views, which carry no password; a page gets one by asking get_password
                 // for that entry.
                 return TRY(vault->lock())->list_entries();
               });
  commands.add("get_password", [](Shared<Vault> vault, Arg<"id", std::string> id) -> Result<std::string> {
    // The inner TRY leaves when the lock can't be had, the outer one when the entry can't be read.
    return TRY(TRY(vault->lock())->get_entry(*id)).password;
  });
  commands.add("save_password_entry",
               [](Shared<Vault> vault, Arg<"id", std::string> id, Arg<"siteName", std::string> site_name,
                  Arg<"siteUrl", std::string> site_url, Arg<"username", std::string> username,
                  Arg<"passwordValue", std::string> password, Arg<"notes", std::string> notes,
                  Arg<"category", std::string> category) {
                 // New and changed entries come the same way; an empty id makes save_entry give
                 // out a new one.
                 return save_entry(*vault, {.view = {.id = *id,
                                                     .site_name = *site_name,
                                                     .site_url = *site_url,
                                                     .username = *username,
                                                     .notes = *notes,
                                                     .category = *category},
                                            .password = *password});
               });
  commands.add("delete_password", [](Shared<Vault> vault, Arg<"id", std::string> id) -> Result<> {
    return TRY(vault->lock())->delete_entry(*id);
  });
  commands.add("get_password_vault_stats", [](Shared<Vault> vault) -> Result<VaultStats> {
    return VaultStats{TRY(vault->lock())->entry_count()};
  });
  commands.add("export_passwords_csv", [](Shared<Vault> vault) -> Result<std::string> {
    return TRY(vault->lock())->export_to_csv();
  });
  commands.add("import_passwords_csv",
               [](Shared<Vault> vault, Arg<"csvContent", std::string> text) -> Result<uint64_t> {
                 // The vault stays locked while the text is read and its entries are added. The
                 // answer counts the entries, not the rows, as rows without a name or password are
                 // skipped.
                 return TRY(vault->lock())->import_from_csv(*text);
               });
  commands.add("check_password_strength_cmd", [](Arg<"passwordValue", std::string> password) {
    return password_vault::check_password_strength(*password);
  });
  commands.add(
      "generate_secure_password", [](Arg<"length", uint64_t> length, Arg<"useUppercase", bool> uppercase,
                                     Arg<"useLowercase", bool> lowercase, Arg<"useDigits", bool> digits,
                                     Arg<"useSymbols", bool> symbols) {
        // Any length may come in: the generator brings it between 8 and 128.
        return password_vault::generate_password(
            *length,
            {.uppercase = *uppercase, .lowercase = *lowercase, .digits = *digits, .symbols = *symbols});
      });
  commands.add("check_password_breach", [](shell::App& app, Arg<"passwordValue", std::string> password) {
    // The stop token comes from the app's tasks, so that the request need not outlast them.
    return check_password_breach(*password, app.tasks().stopping());
  });
}

}  // namespace password_vault
