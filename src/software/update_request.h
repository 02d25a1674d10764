/*
 * Defines what is kept of people's decisions on updates: the requests they made and the versions
 * they want to skip. UpdateRequest and Ignored share the same key, a package with for_this_user,
 * by which update_requests.cpp matches them to a listed App. A request moves on through
 * RequestState, while its Outcome holds the result of a try as one of four tagged alternatives.
 * Reason and RequestState both have a names() table that pairs their values with texts.
 */
#pragma once

#include "software/software_check.h"

/// What people decided on the updates of other programs.
namespace software {

/// Why an update did not go in.
enum class Reason {
  NotReviewed,
  BadRequest,
  NotInstalled,
  NoSuchVersion,
  NoWinget,
  Download,
  Agreements,
  NoInstaller,
  Mismatch,
  InstallerKind,
  NeedsAdmin,
  RemovesFirst,
  HashMismatch,
  Unsigned,
  WrongSigner,
  InstallerFailed,
  AppInUse,
  RestartFirst,
  TimedOut,
  StillOld,
  Busy,
  NoService,
  Other,
};
// The parameter's value is not used; its type alone picks this overload. The size is written by
// hand and has to grow with the enum: too many entries don't compile, but with too few the array
// is filled up with pairs of NotReviewed and an empty text.
constexpr std::array<std::pair<Reason, std::string_view>, 23> names(Reason) {
  return {{{Reason::NotReviewed, "not_reviewed"},
           {Reason::BadRequest, "bad_request"},
           {Reason::NotInstalled, "not_installed"},
           {Reason::NoSuchVersion, "no_such_version"},
           {Reason::NoWinget, "no_winget"},
           {Reason::Download, "download"},
           {Reason::Agreements, "agreements"},
           {Reason::NoInstaller, "no_installer"},
           {Reason::Mismatch, "mismatch"},
           {Reason::InstallerKind, "installer_kind"},
           {Reason::NeedsAdmin, "needs_admin"},
           {Reason::RemovesFirst, "removes_first"},
           {Reason::HashMismatch, "hash_mismatch"},
           {Reason::Unsigned, "unsigned"},
           {Reason::WrongSigner, "wrong_signer"},
           {Reason::InstallerFailed, "installer_failed"},
           {Reason::AppInUse, "app_in_use"},
           {Reason::RestartFirst, "restart_first"},
           {Reason::TimedOut, "timed_out"},
           {Reason::StillOld, "still_old"},
           {Reason::Busy, "busy"},
           {Reason::NoService, "no_service"},
           {Reason::Other, "other"}}};
}

/// What came of a try to update. Nothing on this edition tries; stored ones are shown and kept.
struct Updated {
  std::optional<std::string> from;
  std::string to;
  /// A restart of the computer finishes it.
  bool restart = false;

  static constexpr record::Tag tag = {"kind", "updated"};
  static constexpr auto fields =
      record::fields(record::field("from", &Updated::from), record::field("to", &Updated::to),
                     record::field("restart", &Updated::restart));
};
struct AlreadyCurrent {
  std::optional<std::string> version;

  static constexpr record::Tag tag = {"kind", "already_current"};
  static constexpr auto fields = record::fields(record::field("version", &AlreadyCurrent::version));
};
struct NeedsClose {
  std::vector<std::string> programs;

  static constexpr record::Tag tag = {"kind", "needs_close"};
  static constexpr auto fields = record::fields(record::field("programs", &NeedsClose::programs));
};
struct NotUpdated {
  // A NotUpdated that is made without a reason counts as Other, not as the first value of the
  // enum.
  Reason reason = Reason::Other;
  /// A whole sentence for the person.
  std::string message;
  std::optional<std::string> detail;
  bool retry = false;

  // The kind is "failed" and not the type's name. It must differ from the kinds of the other three
  // alternatives of Outcome; Failed in software_check.h may have the same one, since it belongs to
  // another variant.
  static constexpr record::Tag tag = {"kind", "failed"};
  static constexpr auto fields = record::fields(
      record::field("reason", &NotUpdated::reason), record::field("message", &NotUpdated::message),
      record::left_out("detail", &NotUpdated::detail), record::field("retry", &NotUpdated::retry));
};
using Outcome = std::variant<Updated, AlreadyCurrent, NeedsClose, NotUpdated>;

// Running is the one state that asking again and cancelling both leave alone. A request in one of
// the other six, finished ones included, can be begun anew or dropped.
enum class RequestState { Waiting, Running, WaitingToClose, RetryLater, GaveUp, Refused, Updated };
constexpr std::array<std::pair<RequestState, std::string_view>, 7> names(RequestState) {
  return {{{RequestState::Waiting, "waiting"},
           {RequestState::Running, "running"},
           {RequestState::WaitingToClose, "waiting_to_close"},
           {RequestState::RetryLater, "retry_later"},
           {RequestState::GaveUp, "gave_up"},
           {RequestState::Refused, "refused"},
           {RequestState::Updated, "updated"}}};
}

/// An update that a person asked for.
struct UpdateRequest {
  // The App::id as it was spelled when the request was first made. Asking again keeps this
  // spelling, and comparisons ignore case.
  std::string package;
  bool for_this_user = false;
  std::string name;
  // Taken from App::installed, so it is empty where the check didn't know the installed version.
  std::optional<std::string> from;
  // The version offered at the moment of asking. A later check that finds a newer one doesn't
  // change it; asking again does.
  std::string to;
  RequestState state = RequestState::Waiting;
  // Back to 0 when the person asks again, together with the state and the last outcome.
  uint32_t attempts = 0;
  std::string at;
  std::optional<Outcome> last;

  static constexpr auto fields =
      record::fields(record::field("package", &UpdateRequest::package),
                     record::field("for_this_user", &UpdateRequest::for_this_user),
                     record::field("name", &UpdateRequest::name), record::field("from", &UpdateRequest::from),
                     record::field("to", &UpdateRequest::to), record::field("state", &UpdateRequest::state),
                     record::field("attempts", &UpdateRequest::attempts),
                     record::field("at", &UpdateRequest::at), record::field("last", &UpdateRequest::last));
};

/// One version of one program that a person wants to hear no more of.
struct Ignored {
  // There is one entry for a program at most, because set_ignored removes the earlier one before
  // it adds another.
  std::string package;
  bool for_this_user = false;
  // Compared as exact text, not as a version number: "1.2" does not cover "1.2.0".
  std::string version;

  static constexpr auto fields = record::fields(record::field("package", &Ignored::package),
                                                record::field("for_this_user", &Ignored::for_this_user),
                                                record::field("version", &Ignored::version));
};

}  // namespace software
