#include "api/client.h"

#include "base/version.h"
#include "build_settings.h"

namespace api {

Result<std::shared_ptr<ApiClient>> ApiClient::make(std::stop_token stop, http::Route route) {
  return make(http::configured_address("QUELVANE_API_BASE_URL", kServiceUrl), std::move(stop),
              std::move(route));
}

Result<std::shared_ptr<ApiClient>> ApiClient::make(std::string base_url, std::stop_token stop,
                                                   http::Route route) {
  if (!http::is_safe_address(base_url))
    return error::config("the service's address must begin with https://");
  return std::shared_ptr<ApiClient>(new ApiClient(std::move(base_url), std::move(stop), std::move(route)));
}

ApiClient::ApiClient(std::string base_url, std::stop_token stop, http::Route route)
    : base_url_(std::move(base_url)),
      http_("Quelvane/" + std::string(kVersion), std::move(stop), std::move(route)) {}

}  // namespace api
