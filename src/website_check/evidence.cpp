/*
 * Works out once what the rules ask of a Seen. The result refers and points into that Seen, which
 * has to outlive it unchanged.
 */
#include "website_check/evidence.h"

namespace website_check {

namespace {

bool is_answer(const std::variant<NotGiven, Certificate>& given) {
  const auto* none = std::get_if<NotGiven>(&given);
  return none == nullptr || *none == NotGiven::NotSecure || *none == NotGiven::BrokenOff;
}

}  // namespace

// Members are initialised in the order of their declaration, and is_trusted and is_same read the
// pointers set before them. A clock at 10:10 with an offset of ten minutes gives a right_time of
// 10:00.
Evidence::Evidence(const Seen& seen)
    : seen(seen),
      site(seen.site.name()),
      certificate(std::get_if<Certificate>(&seen.certificate)),
      has_answered(is_answer(seen.certificate)),
      outside(std::get_if<ServiceCertificate>(&seen.outside)),
      is_trusted(certificate != nullptr && !seen.refused),
      is_same(certificate != nullptr && outside != nullptr && certificate->sha256 == outside->sha256),
      right_time(seen.now - seen.clock_offset.value_or(std::chrono::seconds(0))) {
  if (certificate == nullptr) return;
  // The common name goes first; the organisation is tried only if that names no opener.
  opener = find_opener(certificate->issuer_cn);
  if (!opener) opener = find_opener(certificate->issuer_org);
}

}  // namespace website_check
