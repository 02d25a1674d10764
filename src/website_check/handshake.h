#pragma once

#include <string>
#include <variant>
#include <vector>

#include "api/http.h"
#include "website_check/seen.h"

namespace website_check {

/// What a website sent when a secure connection began, in DER.
struct Chain {
  std::string own;
  /// Those of its makers, in the order sent.
  std::vector<std::string> others;
  /// What the maker said about whether the certificate was withdrawn; empty when the website sent nothing.
  std::string maker_says;
};

/// Begins a secure connection, keeps the certificates that come, and breaks it off: no request ever reaches
/// the website. Goes through the computer's proxy.
std::variant<NotGiven, Chain> shake_hands(const api::http::Client& http, const Site& site);

}  // namespace website_check
