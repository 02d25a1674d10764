#pragma once

#include <initializer_list>

#include "api/http.h"

/// What people read when a service fails: one plain sentence. The technical reason goes to the log. A failure
/// worth reporting carries a code that stands in both; one that passes by itself, such as no network, does
/// not.
namespace api::plain {

inline constexpr std::string_view kNotAsExpected =
    "Quelvane's server did not answer as expected. Try again in a few minutes.";
inline constexpr std::string_view kUnreached =
    "Could not reach Quelvane. Check your internet connection and try again.";
inline constexpr std::string_view kNoService =
    "This build of Quelvane has no cloud service yet, so this does not work.";
inline constexpr std::string_view kNotTrusted =
    "Could not reach Quelvane securely: this computer does not trust the certificate on the connection. If "
    "your antivirus or your network inspects secure connections, let Quelvane through, or try another "
    "network.";

/// A new code, such as "QV-1A2B3C".
std::string reference();

/// Logs the detail under a new code, and returns the message with it. The context is a short word for the
/// log, such as "update check".
std::string with_reference(std::string_view message, std::string_view context, std::string_view detail);

/// The message for a request without an answer, with a code unless the build has no service at all.
std::string unreachable(std::string_view context, const http::Failure& failure);
/// The same, with a code only when the certificate was refused.
std::string unreachable_quietly(std::string_view context, const http::Failure& failure);
/// The message for a status that the caller has no use for; without a code when it only says that the service
/// has trouble (500 to 599).
std::string not_as_expected(std::string_view context, int status);

/// "503 Service Unavailable", or "599 <unknown status code>".
std::string status_text(int status);

/// Whether there is no answer only because the request was stopped, most often since the program ends.
bool was_stopped(const AppError& failure);

/// Whether there is none since the build has no service at all.
bool has_no_service(const AppError& failure);
/// The error of that.
AppError no_service();

/// The errors of calls that no person makes: they tell the technical reason.
AppError network_error(const http::Failure& failure);
template <class T>
Result<T> parsed(const http::Answer& answer) {
  return error::or_tell("Parse error", answer.read<T>());
}

/// The error of an answer that the caller can't use: kNotAsExpected, always with a code.
AppError unusable(std::string_view context, std::string_view detail);

/// Who reads why a call failed: the log alone, whoever looks at a page that asks by itself, or who asked for
/// it.
enum class Reader { Log, Page, Person };

/// The answer, when its status is 200 to 299 or one of `also`. The error is worded for the reader: a page
/// gets a code only where trouble doesn't pass by itself, and the log has "Login failed" and the like for a
/// context.
Result<http::Answer> accepted(http::Outcome outcome, std::string_view context, Reader reader,
                              std::initializer_list<int> also = {});

}  // namespace api::plain
