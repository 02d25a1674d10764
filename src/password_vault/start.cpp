/*
 * Opens the password vault in the app's data folder and places it in the app behind a lock, the
 * form in which its commands ask for it.
 */
#include "password_vault/start.h"

#include "base/locked.h"
#include "password_vault/vault.h"
#include "platform/folders.h"

namespace password_vault {

Result<> open_password_vault(shell::App& app) {
  auto vault = PasswordVault::open(TRY(platform::data_folder(app.context().identifier)));
  if (!vault.ok()) return error::config("Failed to init password vault: " + vault.error().display());
  app.place(std::make_shared<Locked<PasswordVault>>(std::move(vault).value()));
  return {};
}

}  // namespace password_vault
