#pragma once

#include <filesystem>

#include "api/http.h"
#include "updates/updater.h"

namespace updates {

/// Takes no version that the maker did not sign as this very version, nor one that isn't newer than the
/// running one: an old signature stays valid for ever, and its program may have faults that are known by now.
class SignedUpdater : public Updater {
 public:
  struct Settings {
    /// The feed's address, with {{target}}, {{arch}}, {{current_version}} and {{bundle_type}} to be filled
    /// in.
    std::string address;
    /// As check_signature takes it.
    std::string public_key;
    std::string running_version;
    /// The file that an update replaces.
    std::filesystem::path program;
  };
  SignedUpdater(Settings settings, const api::http::Client& http);

  Result<std::optional<Release>> ask(const std::optional<std::string>& install_id,
                                     std::chrono::seconds limit) const override;
  Result<> can_install() const override;
  Result<Program> download(const Release& release, const Percent& percent) const override;
  Result<> install(const Release& release, const std::string& program) const override;

 private:
  std::string feed() const;
  Result<> check(const Release& release, std::string_view program) const;

  Settings settings_;
  const api::http::Client& http_;
  /// Which file the program was at the start.
  std::pair<uint64_t, uint64_t> running_file_;
};

}  // namespace updates
