#include "api/client.h"

#include <cstdlib>

#include "base/text.h"
#include "build_settings.h"
#include "version.h"

namespace api {

std::string configured_base_url() {
  const char* set = std::getenv("QUELVANE_API_BASE_URL");
  std::string_view url = set != nullptr && text::is_valid_utf8(set) ? text::trim(set) : "";
  while (url.ends_with('/')) url.remove_suffix(1);
  return std::string(url.empty() ? kServiceUrl : url);
}

Result<std::shared_ptr<ApiClient>> ApiClient::make(std::stop_token stop) {
  return make(configured_base_url(), std::move(stop));
}

Result<std::shared_ptr<ApiClient>> ApiClient::make(std::string base_url, std::stop_token stop) {
  if (!http::is_safe_address(base_url))
    return error::config("the service's address must begin with https://");
  return std::shared_ptr<ApiClient>(new ApiClient(std::move(base_url), std::move(stop)));
}

ApiClient::ApiClient(std::string base_url, std::stop_token stop)
    : base_url_(std::move(base_url)), http_("Quelvane/" + std::string(kVersion), std::move(stop)) {}

}  // namespace api
