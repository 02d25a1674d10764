#pragma once

#include <optional>

#include "website_check/openers.h"
#include "website_check/seen.h"

namespace website_check {

/// What was seen, with what every rule of the diagnosis asks of it.
struct Evidence {
  explicit Evidence(const Seen& seen);

  const Seen& seen;
  std::string site;
  /// What this computer was given; nullptr when it was given none.
  const Certificate* certificate;
  /// Something answered this computer, with a certificate or without.
  bool has_answered;
  /// What the cloud service was given; nullptr when it was given none.
  const ServiceCertificate* outside;
  bool is_trusted;
  /// Both were given the same.
  bool is_same;
  /// Who opens this computer's secure connections, by the name of the certificate's maker.
  std::optional<Opener> opener;
  /// This computer's time without what its clock is known to be wrong by.
  std::chrono::sys_seconds right_time;

  bool is_outside(NotSeenOutside reason) const {
    const auto* none = std::get_if<NotSeenOutside>(&seen.outside);
    return none != nullptr && *none == reason;
  }
};

}  // namespace website_check
