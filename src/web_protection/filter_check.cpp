/*
 * Judges from lookups whether the filter works. A second name is looked up only when the test site
 * has no address, to tell a missing name from a missing connection.
 */
#include "web_protection/filter_check.h"

#include <algorithm>

#include "api/address.h"
#include "base/look_up.h"
#include "build_settings.h"

namespace web_protection {

using api::http::host_of;

std::string check_filter(const std::stop_token& stop) {
  const LookUp test_site = look_up(host_of(kWebTestUrl), stop);
  const bool is_missing = test_site && test_site->empty();
  return judge_lookups(test_site, is_missing ? look_up(host_of(kSiteUrl), stop) : test_site);
}

std::string judge_lookups(const LookUp& test_site, const LookUp& other) {
  if (!test_site || !other || (test_site->empty() && other->empty())) return "offline";
  // The filter never says that a name is missing: it leads it nowhere.
  const bool is_stopped = !test_site->empty() && std::ranges::all_of(*test_site, &IpAddress::is_dead_end);
  // all_of() is true for an empty list, hence the check before it. One address that leads
  // somewhere is enough for "passed".
  return is_stopped ? "works" : "passed";
}

}  // namespace web_protection
