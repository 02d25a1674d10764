#pragma once

#include "website_check/evidence.h"
#include "website_check/verdict.h"

namespace website_check {

/// What one rule says of a website.
struct Finding {
  Cause cause = Cause::Fine;
  std::string title;
  std::string why;
  std::vector<std::string> steps;
  HealthStatus status = HealthStatus::Warning;
  std::optional<Place> place = {};
};

/// Of a website that gave this computer no certificate.
Finding judge_missing_certificate(const Evidence& evidence, NotGiven reason);
/// Of one whose certificate this computer trusts.
Finding judge_trusted_certificate(const Evidence& evidence);
/// Of one whose certificate it doesn't trust.
Finding judge_refused_certificate(const Evidence& evidence, Refused reason);

/// Why the cloud service told nothing: `failed` where it could have, and otherwise that it is never asked.
std::string_view why_not_asked(const Evidence& evidence, std::string_view failed);

/// " This computer's web traffic goes through a proxy, …", to stand behind a sentence; empty where it goes
/// straight.
std::string goes_through(const Evidence& evidence);

}  // namespace website_check
