/*
 * Holds the result of a check in the form that is handed on: the cause, the status, the sentences,
 * and where to go to mend it. Both enums have a names function that pairs their values with fixed
 * words, and Verdict lists its members in fields under the names they have in a record. Whoever
 * reads such a record depends on these words, so changing one changes the format.
 */
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "state/health_status.h"

namespace website_check {

/// Why a browser warns about a website.
enum class Cause {
  Fine,
  Offline,
  Clock,
  SignIn,
  OwnDevice,
  HostsFile,
  Blocked,
  Opened,
  OpenedTrusted,
  Elsewhere,
  MakersOld,
  Website,
  Proxy,
  OnTheWay,
  NoSuchSite,
  NotFoundHere,
  Down,
  NotKnown,
};

// The unnamed parameter only picks the overload for the enum. A new cause needs a row here and a
// higher count: with too low a count this doesn't compile, and with too high a one the spare rows
// pair Fine with an empty word.
constexpr std::array<std::pair<Cause, std::string_view>, 18> names(Cause) {
  return {{{Cause::Fine, "fine"},
           {Cause::Offline, "offline"},
           {Cause::Clock, "clock"},
           {Cause::SignIn, "sign_in"},
           {Cause::OwnDevice, "own_device"},
           {Cause::HostsFile, "hosts_file"},
           {Cause::Blocked, "blocked"},
           {Cause::Opened, "opened"},
           {Cause::OpenedTrusted, "opened_trusted"},
           {Cause::Elsewhere, "elsewhere"},
           {Cause::MakersOld, "makers_old"},
           {Cause::Website, "website"},
           {Cause::Proxy, "proxy"},
           {Cause::OnTheWay, "on_the_way"},
           {Cause::NoSuchSite, "no_such_site"},
           {Cause::NotFoundHere, "not_found_here"},
           {Cause::Down, "down"},
           {Cause::NotKnown, "not_known"}}};
}

/// Where a person goes to mend it.
enum class Place { DateTime, Proxy, WindowsUpdate, SignIn };

// Count and rows must grow together here too; a spare row would stand for DateTime.
constexpr std::array<std::pair<Place, std::string_view>, 4> names(Place) {
  return {{{Place::DateTime, "date_time"},
           {Place::Proxy, "proxy"},
           {Place::WindowsUpdate, "windows_update"},
           {Place::SignIn, "sign_in"}}};
}

/// What the page shows, in sentences for a person.
struct Verdict {
  std::string site;
  Cause cause = Cause::Fine;
  HealthStatus status = HealthStatus::Ok;
  std::string title;
  std::string why;
  // In the order in which to try them.
  std::vector<std::string> steps;
  /// What was seen, each with its label.
  std::vector<std::pair<std::string, std::string>> facts;
  // Empty when no such place helps.
  std::optional<Place> place;

  // A member that isn't listed here is not part of the record.
  static constexpr auto fields =
      record::fields(record::field("site", &Verdict::site), record::field("cause", &Verdict::cause),
                     record::field("status", &Verdict::status), record::field("title", &Verdict::title),
                     record::field("why", &Verdict::why), record::field("steps", &Verdict::steps),
                     record::field("facts", &Verdict::facts), record::field("place", &Verdict::place));
};

}  // namespace website_check
