#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace website_check {

/// What the check tells of a website's certificate. Whether it is to be trusted is asked elsewhere.
struct Certificate {
  /// Of all its bytes, in lower-case hexadecimal digits.
  std::string sha256;
  /// The maker's organisation and common name. Where one is missing it is the other; both may be empty.
  std::string issuer_org;
  std::string issuer_cn;
  /// The names of websites that it is for, at most 20.
  std::vector<std::string> names;
  std::chrono::sys_seconds not_before;
  /// The first second at which it is no longer good.
  std::chrono::sys_seconds not_after;
  /// It names itself as its maker.
  bool self_signed = false;

  bool is_good_at(std::chrono::sys_seconds time) const { return not_before <= time && time < not_after; }
};

/// Reads an X.509 certificate in DER, as forgivingly as what a website sends needs it. Nothing when the bytes
/// are none. They may come from anybody.
std::optional<Certificate> read_certificate(std::string_view bytes);

/// A name from a certificate as people may see it: at most 80 characters, without control characters and
/// those that are invisible or turn the direction of writing.
std::string clean_name(std::string_view name);

}  // namespace website_check
