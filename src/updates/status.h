#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/record.h"

namespace updates {

/// Where the program stands with its own update.
enum class Phase {
  /// Nothing was checked since the start.
  Idle,
  Checking,
  UpToDate,
  /// A newer version is offered, and not fetched; also after a download that failed.
  Available,
  Downloading,
  /// Fetched and verified.
  Ready,
  /// The last check failed.
  Error,
  /// A shop's package, which the shop updates.
  ManagedByStore,
};
constexpr std::array<std::pair<Phase, std::string_view>, 8> names(Phase) {
  return {{{Phase::Idle, "idle"},
           {Phase::Checking, "checking"},
           {Phase::UpToDate, "up_to_date"},
           {Phase::Available, "available"},
           {Phase::Downloading, "downloading"},
           {Phase::Ready, "ready"},
           {Phase::Error, "error"},
           {Phase::ManagedByStore, "managed_by_store"}}};
}

struct AvailableUpdate {
  std::string version;
  std::optional<std::string> date;
  std::optional<std::string> notes;

  static constexpr auto fields = record::fields(record::field("version", &AvailableUpdate::version),
                                                record::field("date", &AvailableUpdate::date),
                                                record::field("notes", &AvailableUpdate::notes));
};

/// What the pages see.
struct UpdateStatus {
  Phase phase = Phase::Idle;
  std::string current_version;
  /// What the feed offers, also while it is fetched and once it is ready.
  std::optional<AvailableUpdate> available;
  /// Percent of the download.
  std::optional<uint32_t> progress;
  /// Why the last check or the last download failed.
  std::optional<std::string> error;
  /// Why this account can't install what is offered, and who can. Then it isn't fetched.
  std::optional<std::string> blocked;
  /// That an install was begun, and the old version came back.
  std::optional<std::string> not_installed;
  std::optional<std::string> last_checked_at;
  /// Look for updates, and fetch them, without being asked.
  bool auto_check = false;
  /// The background service installs updates while the program does not run; not on this edition.
  bool service_updates = false;
  /// The version before the last update, until the person has closed the notice of it.
  std::optional<std::string> whats_new_from;
  std::optional<std::string> whats_new_notes;

  static constexpr auto fields = record::fields(
      record::field("phase", &UpdateStatus::phase),
      record::field("current_version", &UpdateStatus::current_version),
      record::field("available", &UpdateStatus::available),
      record::field("progress", &UpdateStatus::progress), record::field("error", &UpdateStatus::error),
      record::field("blocked", &UpdateStatus::blocked),
      record::field("not_installed", &UpdateStatus::not_installed),
      record::field("last_checked_at", &UpdateStatus::last_checked_at),
      record::field("auto_check", &UpdateStatus::auto_check),
      record::field("service_updates", &UpdateStatus::service_updates),
      record::field("whats_new_from", &UpdateStatus::whats_new_from),
      record::field("whats_new_notes", &UpdateStatus::whats_new_notes));
};

}  // namespace updates
