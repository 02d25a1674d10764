/*
 * A Vault that keeps nothing itself and passes each operation on as calls over the service's link.
 */
#pragma once

#include "backups/protected_backups.h"
#include "protection_service/link.h"

namespace backups {

/// The protection service's own store.
class ServiceVault : public Vault {
 public:
  explicit ServiceVault(protection_service::ServiceLink& link) : link_(link) {}

  Result<Kept> keep_file(const std::string& original_path, const std::filesystem::path& file,
                         std::optional<uint32_t> keeping, std::optional<std::string> backed_up_at) override;
  // Writes while pieces arrive, so after a failure the target may hold a part.
  Result<> read_into(const KeptVersion& version, const OpenFile& target) override;
  Result<std::vector<KeptVersion>> list() override;
  Result<> remove(const std::string& id) override;

 private:
  // Not owned: the link has to outlive the vault.
  protection_service::ServiceLink& link_;
};

}  // namespace backups
