#include <cerrno>

#include "base/logging.h"
#include "db/threat_log.h"
#include "engine/path_rules.h"
#include "findings/reported_threats.h"
#include "platform/accounts.h"
#include "platform/answering.h"
#include "quarantine/places.h"
#include "quarantine/quarantine.h"
#include "quarantine/under_way.h"
#include "quarantine/vault_failure.h"

namespace quarantine {

namespace {

/// Also refuses a file that only its folders' links lead to: they may be another account's.
Result<> refuse_spared_file(const SourceFile& file, const db::Database& store) {
  constexpr const char* kRefused = "System files are never quarantined.";
  if (engine::is_operating_system_path(file.path.native())) return error::quarantine(kRefused);
  const auto real = file.real_path();
  if (!real.ok()) return error::quarantine(real.error().message);
  if (engine::is_operating_system_path(real->native())) return error::quarantine(kRefused);
  if (store.is_excluded_path(*real)) return error::quarantine("Excluded files are never quarantined.");
  return {};
}

/// With what is known of it. Only an ordinary file is taken.
Result<std::pair<SourceFile, files::Facts>> hold(const std::filesystem::path& path) {
  auto file = SourceFile::hold(path);
  const auto facts = file.ok() ? files::facts(file->place(), files::Links::Refuse) : file.error();
  if (!facts.ok()) return error::quarantine("The file is no longer there.");
  if (!facts->is_regular) return error::quarantine("Only an ordinary file can be quarantined.");
  return std::pair(std::move(file).value(), *facts);
}

enum class WantedBy { Person, Quarantine };

/// Whether the vault's disk has hardly more room once it has left its place. One that is mostly holes took
/// none there, nor did one on another disk; one with several names is still there, and another account may
/// share its blocks with copies.
bool gives_no_room_back(const SourceFile& file, const files::Facts& facts, const QuarantineVault& vault) {
  return facts.on_disk.bytes < facts.size / 2 || !vault.shares_disk_with(file.way_back) || facts.names > 1 ||
         platform::is_another_accounts(facts.owner);
}

/// By itself, quarantine never takes more than half of the room that is left. So that many files which give
/// none back don't fill the disk together, what is in quarantine already counts with them. Not with others:
/// once it held more than is free, every harmful file would stay in its place. For the same reason only small
/// ones count with a small one.
Result<> refuse_without_room(const SourceFile& file, const files::Facts& facts, WantedBy whom,
                             const QuarantineVault& vault) {
  constexpr uint64_t kSmall = 1024 * 1024;
  const uint64_t room = vault.room();
  if (facts.size > room) return or_tell("Failed to write vault file", Result<>(error::io(ENOSPC)));
  const uint64_t largest = facts.size <= kSmall ? 2 * kSmall : std::numeric_limits<uint64_t>::max();
  const uint64_t taken = gives_no_room_back(file, facts, vault) ? vault.size(largest) : 0;
  if (whom == WantedBy::Quarantine && taken + facts.size > (room + taken) / 2)
    return error::quarantine("It would take more than half of the room that is left on the disk.");
  return {};
}

using Undo = Result<> (db::Database::*)(std::string_view id);

/// Lists the file first, then moves it: the list may for a moment hold a file that is still in its place,
/// never miss one that has left it. `undo` is what the store does when the file could not be moved. Once it
/// was, it is in quarantine, whatever the store can still note. What it can't is settled later.
Result<db::QuarantineItem> take_in(const types::Detection& found, std::string_view source, WantedBy whom,
                                   db::Database& store, QuarantineVault& vault, Undo undo,
                                   const std::stop_token& given_up) {
  const auto [file, facts] = TRY(hold(found.file));
  TRY(refuse_spared_file(file, store));
  TRY(file.may_be_removed());
  // Since it was found, it may have been taken by somebody else, and have come back.
  if (whom == WantedBy::Quarantine && store.is_trusted(found.sha256))
    return error::quarantine("It was marked safe.");
  TRY(refuse_without_room(file, facts, whom, vault));
  const types::ThreatInfo& threat = found.threat;
  if (TRY(vault.holds(threat.id))) return error::quarantine("Another file is in quarantine under this id.");
  if (given_up.stop_requested()) return does_not_answer();
  db::QuarantineItem item{.id = threat.id,
                          .file_name = found.file.filename(),
                          .original_path = threat.path,
                          .threat_name = threat.name,
                          .severity = threat.severity,
                          .quarantined_at = times::rfc3339(times::now()),
                          .size = facts.size};
  TRY(store.insert_quarantine_item(item));
  Result<> moved = store.insert_threat(threat, std::string(source), db::actions::kQuarantined);
  if (moved.ok()) {
    const auto taken = vault.quarantine_verified(
        file, threat.id, found.sha256, FoundThreat{threat.name, threat.severity}, facts.size, given_up);
    if (!taken.ok()) moved = taken.error();
  }
  if (moved.ok()) {
    item.quarantined_at = times::rfc3339(times::now());
    const Result<> noted = store.finish_quarantine(item.id, item.quarantined_at);
    if (!noted.ok()) {
      logging::warn("{} is in quarantine: {}", item.original_path, noted.error().display());
      (*taken_at.lock_anyway())[item.id] = item.quarantined_at;
      left_under_way.raise();
    }
    return item;
  }
  // By then it is reported.
  if (given_up.stop_requested()) undo = &db::Database::take_back_quarantine;
  const bool may_have_left = vault.holds(threat.id).value_or(true);
  if (const Result<> undone = may_have_left ? moved : (store.*undo)(threat.id); !undone.ok()) {
    logging::warn("{} may still be in its place: {}", item.original_path, undone.error().display());
    left_under_way.raise();
    // Meanwhile nobody must read that it is in quarantine.
    store.insert_threat(threat, std::string(source), db::actions::kReported, found.sha256).ignore();
  }
  return moved.error();
}

/// The same for one file at a time. Who waits for a folder that doesn't answer gives up, and the file stays
/// there unless it was leaving already: whoever hangs there still notes how that ends.
Result<db::QuarantineItem> take(const types::Detection& found, std::string_view source, WantedBy whom,
                                db::Database& store, QuarantineVault& vault, Undo undo) {
  const std::string mount = platform::mount_elsewhere(found.file);
  if (mount.empty()) {
    const std::lock_guard one_at_a_time(one_taking);
    return take_in(found, source, whom, store, vault, undo, {});
  }
  const auto work = [=, &store, &vault, source = std::string(source),
                     owners = std::pair(store.weak_from_this().lock(), vault.weak_from_this().lock())](
                        const std::stop_token& given_up) {
    const std::lock_guard one_at_a_time(one_taking_from.of(mount));
    in_hand_elsewhere.lock_anyway()->insert(found.threat.id);
    auto taken = take_in(found, source, whom, store, vault, undo, given_up);
    in_hand_elsewhere.lock_anyway()->erase(found.threat.id);
    left_under_way.raise();  // nothing there could be settled meanwhile
    return taken;
  };
  auto taken = platform::look_anywhere<Result<db::QuarantineItem>>(found.file, work, {});
  if (taken) return *std::move(taken);
  // Nobody must read that it is in quarantine.
  store.insert_threat(found.threat, std::string(source), db::actions::kReported, found.sha256).ignore();
  return does_not_answer();
}

}  // namespace

bool quarantine_threat(const types::Detection& found, std::string_view source, db::Database& store,
                       QuarantineVault& vault) {
  // Whoever found the file reports it, if that is due. What is reported already stays so.
  const auto known = store.find_detection(found.threat.id);
  const bool is_new = known.ok() && !*known;
  const auto undo = is_new ? &db::Database::forget_quarantine : &db::Database::take_back_quarantine;
  const auto item = take(found, source, WantedBy::Quarantine, store, vault, undo);
  // Or somebody who found the same file at the same time was faster.
  if (item.ok() || store.has_taken(found.threat.path, found.threat.detected_at)) return true;
  if (!store.allows(found))
    logging::error("Failed to quarantine {}: {}", logging::Path{found.threat.path}, item.error().display());
  return false;
}

Result<db::QuarantineItem> quarantine_reported(std::string_view id, state::AppState& state,
                                               db::Database& store, QuarantineVault& vault) {
  auto deciding = TRY(reported_threats::Deciding::on(state, store, id));
  auto taken = take(deciding.detection(), deciding.source(), WantedBy::Person, store, vault,
                    &db::Database::take_back_quarantine);
  if (!taken.ok() && was_changed(taken.error())) deciding.has_changed(store);
  const db::QuarantineItem item = TRY(std::move(taken));
  deciding.quarantined();
  store.add_to_stats(state.stats, {.threats_blocked = 1});
  logging::info("Quarantined at the owner's request: {} ({})", item.original_path, item.threat_name);
  return item;
}

}  // namespace quarantine
