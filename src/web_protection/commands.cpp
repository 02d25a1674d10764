/*
 * Answers the page's commands on web protection. Switching it, allowing a site, forgetting stopped
 * sites and checking the filter first require the background service through ServiceLink, with one
 * common sentence for when it is missing; the status instead reports it as not available.
 * Reporting a safe site needs only the cloud client, and opening the test site only the desktop.
 * The helpers do the work, and add_web_protection_commands() binds them to names and arguments.
 */
#include "web_protection/commands.h"

#include <cstdlib>

#include "build_settings.h"
#include "protection_service/link.h"
#include "shell/app.h"
#include "web_protection/browsers.h"
#include "web_protection/filter_check.h"
#include "web_protection/safe_site.h"

namespace web_protection {

namespace {

using protection_service::ServiceLink;

constexpr std::string_view kNoService =
    "Web Protection needs Quelvane's background service, which is not running. Restart the computer, then "
    "try again.";

/// How web protection stands. Its status is the service's own, for the page alone.
struct WebProtectionView {
  // Stays false when the link is not delegated; status and goes_past are then left at their
  // defaults.
  bool available = false;
  Json status;
  std::vector<browsers::GoesPast> goes_past;

  static constexpr auto fields = record::fields(record::field("available", &WebProtectionView::available),
                                                record::field("status", &WebProtectionView::status),
                                                record::field("goes_past", &WebProtectionView::goes_past));
};

Result<WebProtectionView> view(ServiceLink& link) {
  if (!link.delegated()) return WebProtectionView();
  // The same call as in switch_protection(), but with a null mode in place of "on" or "off". A
  // failure ends view() with its error.
  const Json status = TRY(link.call<Json>({"web_protection", {{"mode", nullptr}}}));
  const char* local = std::getenv("LOCALAPPDATA");
  const char* roaming = std::getenv("APPDATA");
  // getenv() gives null for an unset variable, and a path must not be made from null. With either
  // one missing the list stays empty, though the status is still given.
  const bool has_folders = local != nullptr && roaming != nullptr;
  return WebProtectionView{
      true, status, has_folders ? browsers::going_past(local, roaming) : std::vector<browsers::GoesPast>()};
}

Result<Json> switch_protection(ServiceLink& link, bool on) {
  TRY(link.require(kNoService));
  return link.call<Json>({"web_protection", {{"mode", on ? "on" : "off"}}});
}

Result<std::string> check(ServiceLink& link, const std::stop_token& stop) {
  // Comes before the lookups, so without the service the page gets an error and not "passed".
  TRY(link.require(kNoService));
  return check_filter(stop);
}

Result<> allow_site(ServiceLink& link, const std::string& host, bool allow) {
  constexpr std::size_t kLongestName = 253;
  // 253 characters are taken and 254 refused, before the service is asked at all.
  if (host.size() > kLongestName) return error::config("That is not a website's name.");
  TRY(link.require(kNoService));
  return link.call({"web_allow", {{"host", host}, {"allow", allow}}});
}

Result<> forget_stopped_sites(ServiceLink& link) {
  TRY(link.require(kNoService));
  return link.call({"web_forget"});
}

/// One that is always stopped: a browser that shows it goes past web protection.
Result<> open_test_site(shell::App& app) {
  return error::or_tell("The browser did not open", app.desktop().open(kWebTestUrl));
}

}  // namespace

void add_web_protection_commands(shell::Commands& commands) {
  commands.add("web_protection_status", [](Shared<ServiceLink> link) { return view(*link); });
  commands.add("set_web_protection",
               [](Shared<ServiceLink> link, Arg<"on", bool> on) { return switch_protection(*link, on); });
  commands.add("check_web_protection", [](shell::App& app, Shared<ServiceLink> link) {
    return check(*link, app.tasks().stopping());
  });
  commands.add("allow_web_site", [](Shared<ServiceLink> link, Arg<"host", std::string> host,
                                    Arg<"allow", bool> allow) { return allow_site(*link, host, allow); });
  commands.add("forget_stopped_sites", [](Shared<ServiceLink> link) { return forget_stopped_sites(*link); });
  commands.add("report_safe_site", [](Shared<api::ApiClient> client, Arg<"host", std::string> host) {
    return report_safe_site(*client, host);
  });
  commands.add("open_web_test_site", [](shell::App& app) { return open_test_site(app); });
}

}  // namespace web_protection
