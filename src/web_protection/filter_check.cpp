#include "web_protection/filter_check.h"

#include <algorithm>

#include "base/look_up.h"
#include "build_settings.h"

namespace web_protection {

namespace {

std::string host_of(std::string_view url) {
  constexpr std::string_view kScheme = "https://";
  url.remove_prefix(kScheme.size());
  return std::string(url.substr(0, url.find_first_of(":/")));
}

}  // namespace

std::string check_filter(const std::stop_token& stop) {
  const std::vector<IpAddress> test_site = look_up(host_of(kWebTestUrl), stop);
  return judge_lookups(test_site, test_site.empty() ? look_up(host_of(kSiteUrl), stop) : test_site);
}

std::string judge_lookups(const std::vector<IpAddress>& test_site, const std::vector<IpAddress>& other) {
  if (other.empty() && test_site.empty()) return "offline";
  // The filter never says that a name is missing: it leads it nowhere.
  const bool is_stopped = !test_site.empty() && std::ranges::all_of(test_site, &IpAddress::is_dead_end);
  return is_stopped ? "works" : "passed";
}

}  // namespace web_protection
