/*
 * Chooses the cloud service's address and builds the ApiClient for it; the environment variable
 * goes before the built-in address, both in has_cloud_service() and in the shorter make().
 */
#include "api/client.h"

#include "base/version.h"
#include "build_settings.h"

namespace api {

namespace {

std::string service_address() { return http::configured_address("QUELVANE_API_BASE_URL", kServiceUrl); }

}  // namespace

bool has_cloud_service() { return !http::is_made_up(service_address()); }

Result<std::shared_ptr<ApiClient>> ApiClient::make(std::stop_token stop, http::Route route) {
  return make(service_address(), std::move(stop), std::move(route));
}

Result<std::shared_ptr<ApiClient>> ApiClient::make(std::string base_url, std::stop_token stop,
                                                   http::Route route) {
  // Checked before anything is built, so no ApiClient exists for an address that is_safe_address()
  // rejects. Plain http to this computer passes.
  if (!http::is_safe_address(base_url))
    return error::config("the service's address must begin with https://");
  return std::shared_ptr<ApiClient>(new ApiClient(std::move(base_url), std::move(stop), std::move(route)));
}

ApiClient::ApiClient(std::string base_url, std::stop_token stop, http::Route route)
    : base_url_(std::move(base_url)),
      http_("Quelvane/" + std::string(kVersion), std::move(stop), std::move(route)) {}

}  // namespace api
