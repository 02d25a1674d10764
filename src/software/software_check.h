#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/record.h"
#include "db/database.h"

namespace software {

/// How a program stands, the most pressing first.
enum class AppStatus {
  SecurityUpdate,
  /// The publisher no longer mends this version.
  EndOfLife,
  UpdateAvailable,
  /// There is a newer version, but the package manager can't put it in place of this one.
  NewerFromPublisher,
  UpToDate,
  NotKnown,
};
constexpr std::array<std::pair<AppStatus, std::string_view>, 6> names(AppStatus) {
  return {{{AppStatus::SecurityUpdate, "security_update"},
           {AppStatus::EndOfLife, "end_of_life"},
           {AppStatus::UpdateAvailable, "update_available"},
           {AppStatus::NewerFromPublisher, "newer_from_publisher"},
           {AppStatus::UpToDate, "up_to_date"},
           {AppStatus::NotKnown, "not_known"}}};
}

/// What is known to be wrong with the installed version.
struct AppAdvisory {
  uint64_t id = 0;
  std::string title;
  std::vector<std::string> cves;
  /// Attackers make use of it.
  bool exploited = false;
  std::optional<std::string> url;

  /// In one line: "CVE-2025-1, CVE-2025-2, being exploited". The title, where there is nothing of the kind.
  std::string reason() const;

  static constexpr auto fields = record::fields(
      record::field("id", &AppAdvisory::id), record::field("title", &AppAdvisory::title),
      record::field("cves", &AppAdvisory::cves), record::field("exploited", &AppAdvisory::exploited),
      record::field("url", &AppAdvisory::url));
};

struct UpdateOffer {
  std::string to;
  /// A new major version can change how the program works.
  bool new_major = false;

  static constexpr auto fields = record::fields(record::field("to", &UpdateOffer::to),
                                                record::field("new_major", &UpdateOffer::new_major));
};

/// One program, as the package manager knows it. `id` without regard to case, together with `for_this_user`,
/// tells it from others.
struct App {
  std::string id;
  std::string name;
  std::optional<std::string> publisher;
  std::optional<std::string> installed;
  std::optional<std::string> available;
  AppStatus status = AppStatus::NotKnown;
  bool for_this_user = false;
  /// The InstalledProgram::key of each installed program that this one stands for.
  std::vector<std::string> keys;
  std::optional<AppAdvisory> advisory;
  std::optional<UpdateOffer> offer;
  /// The person wants to hear no more of the offered version.
  bool ignored = false;

  static constexpr auto fields =
      record::fields(record::field("id", &App::id), record::field("name", &App::name),
                     record::field("publisher", &App::publisher), record::field("installed", &App::installed),
                     record::field("available", &App::available), record::field("status", &App::status),
                     record::field("for_this_user", &App::for_this_user), record::field("keys", &App::keys),
                     record::left_out("advisory", &App::advisory), record::left_out("offer", &App::offer),
                     record::left_out("ignored", &App::ignored));
};

/// Why a check could not read the programs.
struct NoWinget {
  static constexpr record::Tag tag = {"kind", "no_winget"};
  static constexpr auto fields = record::fields();
};
struct Failed {
  std::string message;

  static constexpr record::Tag tag = {"kind", "failed"};
  static constexpr auto fields = record::fields(record::field("message", &Failed::message));
};
struct NotWindows {
  static constexpr record::Tag tag = {"kind", "not_windows"};
  static constexpr auto fields = record::fields();
};
using Unavailable = std::variant<NoWinget, Failed, NotWindows>;

/// What one look at the installed programs found.
struct SoftwareCheck {
  std::string checked_at;
  /// The version of the package manager that read the list.
  std::optional<std::string> winget;
  std::vector<App> apps;
  /// How many were left out because Windows itself updates them.
  uint64_t store_apps = 0;
  std::optional<Unavailable> unavailable;

  static constexpr auto fields = record::fields(record::field("checked_at", &SoftwareCheck::checked_at),
                                                record::field("winget", &SoftwareCheck::winget),
                                                record::field("apps", &SoftwareCheck::apps),
                                                record::field("store_apps", &SoftwareCheck::store_apps),
                                                record::field("unavailable", &SoftwareCheck::unavailable));
};

/// The check that a setting keeps: "software_check" the last one that could run, "software_check_failed" the
/// one that failed since. Nothing when there is none, or none that can be read.
std::optional<SoftwareCheck> read(db::Database& store, std::string_view setting);

}  // namespace software
