#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/record.h"
#include "watching/place.h"

/// What on this computer can see what is done online, or steer the computer.
namespace watching {

enum class Area { Management, Traffic, Certificates, Browsers, RemoteAccess, ThisApp };
constexpr std::array<std::pair<Area, std::string_view>, 6> names(Area) {
  return {{{Area::Management, "management"},
           {Area::Traffic, "traffic"},
           {Area::Certificates, "certificates"},
           {Area::Browsers, "browsers"},
           {Area::RemoteAccess, "remote_access"},
           {Area::ThisApp, "this_app"}}};
}

enum class Verdict { NotSafe, Check, Safe };
constexpr std::array<std::pair<Verdict, std::string_view>, 3> names(Verdict) {
  return {{{Verdict::NotSafe, "not_safe"}, {Verdict::Check, "check"}, {Verdict::Safe, "safe"}}};
}

/// Leftovers are listed in this order.
enum class LeftoverKind {
  Startup,
  Task,
  Service,
  Proxy,
  Environment,
  BrowserPolicy,
  InstalledEntry,
  Certificate,
};
constexpr std::array<std::pair<LeftoverKind, std::string_view>, 8> names(LeftoverKind) {
  return {{{LeftoverKind::Startup, "startup"},
           {LeftoverKind::Task, "task"},
           {LeftoverKind::Service, "service"},
           {LeftoverKind::Proxy, "proxy"},
           {LeftoverKind::Environment, "environment"},
           {LeftoverKind::BrowserPolicy, "browser_policy"},
           {LeftoverKind::InstalledEntry, "installed_entry"},
           {LeftoverKind::Certificate, "certificate"}}};
}

/// Removed by the program itself; can be undone.
struct Here {
  static constexpr record::Tag tag = {"by", "here"};
  static constexpr auto fields = record::fields();
};
/// Removed by the protection service, for an administrator; can be undone.
struct Admin {
  static constexpr record::Tag tag = {"by", "admin"};
  static constexpr auto fields = record::fields();
};
/// A running program that is not installed: closing ends it, and deletes nothing.
struct Close {
  static constexpr record::Tag tag = {"by", "close"};
  static constexpr auto fields = record::fields();
};
/// Can't be removed from here.
struct No {
  /// A sentence for the person.
  std::string why;

  static constexpr record::Tag tag = {"by", "no"};
  static constexpr auto fields = record::fields(record::field("why", &No::why));
};
/// How something can be taken away.
using Removal = std::variant<Here, Admin, Close, No>;

struct Watcher {
  /// Stays the same for the same thing: what the person knows and what is removed go by it.
  std::string id;
  Area area = Area::ThisApp;
  Verdict verdict = Verdict::Check;
  std::string title;
  /// A key, a path, an address or a state.
  std::string detail;
  /// What it can do.
  std::string can;
  /// Why it is there, or has this verdict.
  std::string why;
  /// The person said so.
  bool known = false;
  /// A file or folder that belongs to it.
  std::optional<std::string> path;
  std::optional<Removal> removal;
  /// Stays in the core.
  std::optional<Place> place;

  static constexpr auto fields = record::fields(
      record::field("id", &Watcher::id), record::field("area", &Watcher::area),
      record::field("verdict", &Watcher::verdict), record::field("title", &Watcher::title),
      record::field("detail", &Watcher::detail), record::field("can", &Watcher::can),
      record::field("why", &Watcher::why), record::field("known", &Watcher::known),
      record::left_out("path", &Watcher::path), record::left_out("removal", &Watcher::removal));
};

/// A setting that still points at a program which is gone.
struct Leftover {
  std::string id;
  LeftoverKind kind = LeftoverKind::Startup;
  std::string title;
  std::string detail;
  /// What keeping it costs.
  std::string effect;
  Scope scope = Scope::User;
  Removal removal;
  std::optional<std::string> path;
  /// Stays in the core.
  std::optional<Place> place;

  static constexpr auto fields =
      record::fields(record::field("id", &Leftover::id), record::field("kind", &Leftover::kind),
                     record::field("title", &Leftover::title), record::field("detail", &Leftover::detail),
                     record::field("effect", &Leftover::effect), record::field("scope", &Leftover::scope),
                     record::field("removal", &Leftover::removal), record::left_out("path", &Leftover::path));
};

struct WatchReport {
  /// When the look began.
  std::string checked_at;
  std::vector<Watcher> watchers;
  std::vector<Leftover> leftovers;
  /// The sources that could not be read this time.
  std::vector<std::string> not_read;
  /// Whether this system's settings can be read at all.
  bool supported = false;

  static constexpr auto fields = record::fields(
      record::field("checked_at", &WatchReport::checked_at),
      record::field("watchers", &WatchReport::watchers), record::field("leftovers", &WatchReport::leftovers),
      record::field("not_read", &WatchReport::not_read), record::field("supported", &WatchReport::supported));
};

/// How this program itself stands, for its own line in the report.
struct ThisApp {
  /// What the company's console gets to see; empty without a company.
  std::vector<std::string> shared;
  std::optional<std::string> organization;
  bool signed_in = false;
};

}  // namespace watching
