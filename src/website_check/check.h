#pragma once

#include "api/client.h"
#include "website_check/site_address.h"
#include "website_check/verdict.h"

namespace website_check {

/// Finds out why a browser warns about a website, by looking at it from this computer and from the cloud
/// service side by side. Takes up to half a minute, and ends soon after `stop` is requested, with a verdict
/// that means nothing. No log and no report names the website.
Verdict check(const Site& site, const api::ApiClient& service, const std::stop_token& stop);

}  // namespace website_check
