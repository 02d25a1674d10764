#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/ip_address.h"
#include "website_check/certificate.h"
#include "website_check/site_address.h"

namespace website_check {

/// What is wrong with a certificate for everybody.
enum class Fault {
  Ended,
  Early,
  /// It is for other names.
  Name,
  /// The website doesn't send the certificate of its maker.
  Chain,
  Other,
};

/// The certificate that the cloud service was given.
struct ServiceCertificate {
  std::string sha256;
  std::string issuer;
  std::optional<std::chrono::sys_seconds> until;
  std::optional<Fault> fault;
};

/// Why the cloud service has no certificate of the website.
enum class NotSeenOutside { NoAddress, Private, NoAnswer, NotSecure, NotAsked };

/// Why this computer was given no certificate.
enum class NotGiven {
  /// Something answered, and made no secure connection.
  NotSecure,
  BrokenOff,
  /// The proxy on the way wants a login.
  NoLogin,
  /// The proxy on the way doesn't lead there.
  RefusedByProxy,
  NoAnswer,
  /// And no address was found for the name.
  NoName,
};

/// Why this computer doesn't trust the certificate that it was given.
enum class Refused { Dates, UnknownMaker, WrongName, Withdrawn, Other };

/// Something that this computer's web traffic goes through.
struct Through {
  enum class Kind { Program, MissingProxy, Proxy };
  Kind kind = Kind::Program;
  /// The program's name or the proxy's address.
  std::string name;
};

/// All that is known of one website when the verdict is made. It is sent nowhere.
struct Seen {
  Site site;
  /// This computer's time.
  std::chrono::sys_seconds now;
  /// How far it is ahead of the right time, where somebody told that.
  std::optional<std::chrono::seconds> clock_offset;

  std::variant<NotGiven, Certificate> certificate = NotGiven::NoAnswer;
  /// Nothing when the certificate is trusted.
  std::optional<Refused> refused;
  /// A proxy leads to the website, or nobody told whether one does.
  bool may_have_proxy = false;
  /// To which this computer finds the name to lead. What it finds without a proxy counts for nothing.
  std::vector<IpAddress> addresses;
  std::optional<IpAddress> hosts_entry;

  std::variant<NotSeenOutside, ServiceCertificate> outside = NotSeenOutside::NotAsked;
  std::vector<IpAddress> outside_addresses;

  /// The network answers with a page of its own in the place of every website.
  bool sign_in_page = false;
  bool online = false;
  /// This computer doesn't trust the cloud service's certificate either.
  bool service_refused = false;
  /// There is a cloud service that can be asked: this build may have none.
  bool has_service = true;

  /// Both are read in the Windows edition alone.
  std::vector<Through> through = {};
  std::vector<std::string> added_makers = {};
};

}  // namespace website_check
