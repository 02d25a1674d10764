/*
 * Decides on files that a scan reported: marks one safe, or excludes its folder. Deciding::on
 * takes the threat's entry out of reviewable_ids, so a second decision on the same id finds
 * nothing while the first is at work. If the decision breaks off, the destructor puts the entry
 * back, as long as the same scan run is still current. trust and exclude_folder return early
 * through TRY and count on this.
 */
#include "findings/reported_threats.h"

#include <cerrno>

#include "base/hasher.h"
#include "db/threat_log.h"
#include "engine/path_rules.h"
#include "platform/answering.h"

namespace reported_threats {

namespace {

Result<> refuse_malware(const types::Detection& found) {
  if (found.threat.verdict != "malicious") return {};
  return error::scan(
      "This file matches a known malware signature, so it cannot be marked safe. Quarantine it instead.");
}

/// Whether the file still has the content that was found. Fails when nobody can read it.
Result<bool> is_as_found(const types::Detection& found) {
  constexpr uint64_t kLargest = 100 * 1024 * 1024;  // no scan finds a larger one
  using Hashes = Result<hasher::FileHashes>;
  const auto read = [file = found.file](const std::stop_token&) -> Hashes {
    return hasher::hash_file(TRY(files::open_regular(file, files::Links::Refuse)), kLargest);
  };
  // An empty result becomes ETIMEDOUT, which ends as an error below and not as a changed file.
  const Hashes now = platform::look_anywhere<Hashes>(found.file, read, {}).value_or(error::io(ETIMEDOUT));
  if (now.ok()) return now->sha256 == found.sha256;
  // Over the limit means grown since it was found, so a file that now has 150 MB counts as changed
  // without a hash.
  if (now.error().system_error == EFBIG) return false;
  return error::scan(files::is_gone(now.error()) ? "The file is no longer there."
                                                 : "The file can't be read now: " + now.error().message);
}

/// Takes every threat that is excluded by now out of what is open to a decision.
std::vector<std::string> settle_excluded(state::AppState& state, const db::Database& store) {
  std::vector<std::string> settled;
  const auto scan = state.scan.lock_anyway();
  for (const types::ThreatInfo& threat : scan->threats) {
    const auto found = scan->reviewable_ids.find(threat.id);
    // Known malware stays open to a decision, even inside an excluded folder.
    if (found == scan->reviewable_ids.end() || !refuse_malware(found->second).ok()) continue;
    if (!store.is_excluded_path(found->second.file)) continue;
    settled.push_back(threat.id);
    scan->reviewable_ids.erase(found);
  }
  return settled;
}

}  // namespace

Result<Deciding> Deciding::on(state::AppState& state, db::Database& store, std::string_view id) {
  // Asked before the lock is taken, so the scan state isn't held during the store's query.
  const auto report = TRY(store.find_detection(id));
  auto scan = state.scan.lock();
  if (!scan.ok()) return error::scan(scan.error().message);
  auto taken = (*scan)->reviewable_ids.extract(std::string(id));
  if (!taken || (report && report->path != taken.mapped().threat.path)) {
    return error::scan("This result is no longer current. Run the scan again to act on this file.");
  }
  return Deciding(state, **scan, std::move(taken));
}

Deciding::Deciding(state::AppState& state, state::ScanState& scan, Reviewable::node_type taken)
    : state_(state), run_(scan.run), source_("scan:" + scan.scan_type), taken_(std::move(taken)) {}

// Moving empties the other's node, so its destructor returns at once and only one of the two puts
// the entry back.
Deciding::Deciding(Deciding&& other) noexcept = default;

Deciding::~Deciding() {
  if (!taken_) return;
  const auto scan = state_.scan.lock_anyway();
  // A newer run has its own results, and an entry of the old one must not turn up among them.
  if (scan->run == run_) scan->reviewable_ids.insert(std::move(taken_));
}

void Deciding::quarantined() {
  const auto scan = state_.scan.lock_anyway();
  if (scan->run == run_) scan->quarantined_ids.insert(taken_.key());
  settled();
}

void Deciding::has_changed(db::Database& store) {
  types::Detection found = detection();
  found.threat.detected_at = times::rfc3339(times::now());  // as one of before, it would count as gone
  store.renew_report(found.threat.id, found).ignore();
  settled();
}

Result<db::Exclusion> trust(std::string_view id, state::AppState& state, db::Database& store) {
  Deciding deciding = TRY(Deciding::on(state, store, id));
  const types::Detection& found = deciding.detection();
  TRY(refuse_malware(found));
  if (!TRY(is_as_found(found))) {
    deciding.has_changed(store);
    return error::scan("The file has changed since it was scanned. Scan it again before marking it safe.");
  }
  // Bound to the hash that was just confirmed. If this fails, the entry goes back and the person
  // can try again.
  db::Exclusion exclusion = TRY(store.add_exclusion("file", found.threat.path, found.sha256));
  store.mark_threat_allowed(id).ignore();
  deciding.settled();
  return exclusion;
}

Result<FolderExcluded> exclude_folder(std::string_view id, state::AppState& state, db::Database& store) {
  FolderExcluded done;
  {
    const Deciding deciding = TRY(Deciding::on(state, store, id));
    TRY(refuse_malware(deciding.detection()));
    const std::filesystem::path& file = deciding.detection().file;
    if (file.relative_path().empty()) return error::scan("That file has no folder to exclude.");
    const std::string folder = file.parent_path();
    if (engine::is_operating_system_path(folder + "/")) {
      return error::scan("The system's folders cannot be excluded.");
    }
    done.exclusion = TRY(store.exclude_folder(folder));
  }
  // The block has ended, so the destructor has put this threat back; settle_excluded looks only in
  // reviewable_ids and would miss it otherwise. Other open threats that the new exclusion covers
  // are cleared along with it.
  done.cleared = settle_excluded(state, store);
  for (const std::string& cleared : done.cleared) store.mark_threat_allowed(cleared).ignore();
  return done;
}

}  // namespace reported_threats
