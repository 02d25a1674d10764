/*
 * Sends files to the protection service and brings kept versions back, in base64 pieces over one
 * link. Keeping runs in a fixed order: backup_begin gives an upload, backup_piece fills it from
 * offset 0 upwards, and backup_keep closes it. Both directions hash the raw bytes, not their
 * base64 text, so one SHA-256 covers the whole content however it was cut.
 */
#include "backups/service_vault.h"

#include "backups/original_file.h"
#include "base/base64.h"
#include "base/hasher.h"

namespace backups {

Result<Kept> ServiceVault::keep_file(const std::string& original_path, const std::filesystem::path& file,
                                     std::optional<uint32_t> keeping,
                                     std::optional<std::string> backed_up_at) {
  constexpr std::string_view kReading = "The file could not be read";
  constexpr std::size_t kPiece = 128 * 1024;
  const Result<OpenFile> source = files::open_regular(file, files::Links::Refuse);
  if (!source.ok()) return explain(kReading, source.error());
  const Result<files::Facts> facts = files::facts(*source);
  if (!facts.ok()) return explain(kReading, facts.error());

  const auto upload = TRY(link_.call<std::string>({"backup_begin",
                                                   {{"original_path", original_path},
                                                    {"size", facts->size},
                                                    {"backed_up_at", record::to_json(backed_up_at)},
                                                    {"restoring", record::to_json(keeping)}}}));
  hasher::Sha256 digest;
  uint64_t offset = 0;
  // offset moves on only after the call succeeded: behind a first piece of 131072 bytes, the next
  // one is sent with offset 131072.
  const auto send = [&](std::string_view piece) -> Result<> {
    digest.update(piece);
    TRY(link_.call(
        {"backup_piece", {{"upload", upload}, {"offset", offset}, {"data", base64::encode(piece)}}}));
    offset += piece.size();
    return {};
  };
  const Result<> sent = read_unchanged(*source, *facts, kPiece, send);
  if (!sent.ok()) {
    // The upload is given up on a failed read as well as on a failed send. The person is told of
    // that first failure, so what this call answers does not matter.
    link_.call({"backup_abandon", {{"upload", upload}}}).ignore();
    return explain(kReading, sent.error());
  }
  return link_.call<Kept>({"backup_keep", {{"upload", upload}, {"sha256", digest.finish()}}});
}

Result<> ServiceVault::read_into(const KeptVersion& version, const OpenFile& target) {
  constexpr uint32_t kPiece = 1024 * 1024;
  hasher::Sha256 digest;
  // Goes on by what arrived, not by what was asked for, so shorter answers do no harm. With
  // 1500000 bytes and a full first answer, the second call asks from offset 1048576. A version of
  // 0 bytes needs no call, but its hash is still compared.
  for (uint64_t received = 0; received < version.size_bytes;) {
    const auto answer = TRY(link_.call<std::string>(
        {"backup_read", {{"id", version.id}, {"offset", received}, {"len", kPiece}}}));
    const std::optional<std::string> piece = base64::decode(answer);
    if (!piece) return error::config("The backup could not be read.");
    // Without this, an answer with no bytes would ask for the same offset forever. The hash below
    // then tells whether the content was complete.
    if (piece->empty()) break;
    digest.update(*piece);
    TRY(files::write_all(target, *piece));
    received += piece->size();
  }
  if (digest.finish() == version.sha256) return {};
  return error::config("The backup's bytes are not what was kept, so nothing was restored.");
}

Result<std::vector<KeptVersion>> ServiceVault::list() {
  return link_.call<std::vector<KeptVersion>>({"backup_list"});
}

Result<> ServiceVault::remove(const std::string& id) {
  TRY(link_.call<KeptVersion>({"backup_delete", {{"id", id}}}));
  return {};
}

}  // namespace backups
