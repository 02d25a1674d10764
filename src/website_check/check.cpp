#include "website_check/check.h"

#include <algorithm>

#include "api/desktop_proxy.h"
#include "base/look_up.h"
#include "base/open_port.h"
#include "base/tasks.h"
#include "base/times.h"
#include "base/unstoppable.h"
#include "website_check/connectivity.h"
#include "website_check/diagnosis.h"
#include "website_check/handshake.h"
#include "website_check/hosts_file.h"
#include "website_check/service_view.h"
#include "website_check/trust.h"

namespace website_check {

namespace {

struct Looks {
  std::variant<NotGiven, Chain> given;
  ServiceView service;
  Connectivity network;
  /// How far this computer's clock is ahead, by what each of them said.
  std::optional<std::chrono::seconds> ahead_of_service, ahead_of_network;
  /// Browsers go through the proxy, so what this computer finds around it says nothing of the website.
  bool may_have_proxy = true;
  /// To which the name leads here. None with a proxy.
  std::vector<IpAddress> addresses;
};

std::optional<std::string> host_for_service(const Site& site) {
  return site.is_public_website() ? std::optional(site.host) : std::nullopt;
}

/// Where a proxy finds the names, only the service tells of one that nobody has.
bool has_no_name(const Looks& looks) {
  const auto* outside = std::get_if<NotSeenOutside>(&looks.service.outside);
  const bool is_nobodys = outside != nullptr && *outside == NotSeenOutside::NoAddress;
  return looks.may_have_proxy ? is_nobodys : looks.addresses.empty();
}

/// Whether connections are taken where a plain page is, after none was made to a secure one. Only one address
/// is tried: whoever runs a website may give its name hundreds, and none that answers.
bool has_plain_page(const Site& site, const Looks& looks) {
  const auto address = std::ranges::find_if(
      looks.addresses, [](const IpAddress& each) { return each.is_v4() && !each.is_dead_end(); });
  if (address == looks.addresses.end()) return false;
  const auto is_open = [&](uint16_t port) { return is_open_port({*address, port}, std::chrono::seconds(2)); };
  if (address->is_private()) return is_open(site.port == 443 ? 80 : site.port);  // a device, such as a router
  // A website that only takes too long for its answer has a secure page.
  const bool was_seen_outside = std::holds_alternative<ServiceCertificate>(looks.service.outside);
  return site.port == 443 && !was_seen_outside && is_open(80) && !is_open(443);
}

std::chrono::sys_seconds now() { return std::chrono::floor<std::chrono::seconds>(times::now()); }

/// To be asked as soon as the time was told: another look may still take long.
std::optional<std::chrono::seconds> ahead_of(std::optional<std::chrono::sys_seconds> told) {
  return told ? std::optional(now() - *told) : std::nullopt;
}

/// Each look ends by its own limit, and finds nothing when the system gives no thread for it.
Looks look(const Site& site, const api::ApiClient& service, const std::stop_token& stop) {
  const api::http::Client http("", stop);  // of its own, so that nothing is remembered from an earlier check
  Looks looks;
  Tasks beside;
  beside
      .start("website-service",
             [&](auto) {
               looks.service = ask_service_about(service, host_for_service(site));
               looks.ahead_of_service = ahead_of(looks.service.time);
             })
      .ignore();
  beside
      .start("website-network",
             [&](auto) {
               looks.network = look_at_network(http, service, stop);
               looks.ahead_of_network = ahead_of(looks.network.time);
             })
      .ignore();
  beside
      .start("website-names",
             [&](auto) {
               looks.addresses =
                   look_up(site.host_without_brackets(), stop).value_or(std::vector<IpAddress>());
             })
      .ignore();
  beside
      .start("website-proxy",
             [&](auto) {
               const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(10);
               looks.may_have_proxy = api::http::desktop_proxy(site.url(), deadline, stop) != "";
             })
      .ignore();
  looks.given = shake_hands(http, site);
  beside.stop();  // waits for them
  if (looks.may_have_proxy) looks.addresses.clear();
  return looks;
}

using MakersQuestion = Result<unstoppable::Question<TrustedMakers>>;

/// The system's own judgement. It may read its list of makers for as long as it likes.
std::optional<Refused> ask_for_trust(MakersQuestion& asked, const Chain& chain, const Site& site,
                                     std::chrono::sys_seconds now, const std::stop_token& stop) {
  using Answer = std::optional<Refused>;
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(12);
  const TrustedMakers makers = asked.ok() ? asked->wait_until(deadline, stop).value_or(nullptr) : nullptr;
  auto question = unstoppable::Question<Answer>::ask("trust", [=, host = site.host_without_brackets()](auto) {
    return judge_chain(makers, chain, host, now);
  });
  return question.ok() ? question->wait_until(deadline, stop).value_or(Refused::Other) : Refused::Other;
}

}  // namespace

Verdict check(const Site& site, const api::ApiClient& service, const std::stop_token& stop) {
  // Read while the servers take their time.
  MakersQuestion makers =
      unstoppable::Question<TrustedMakers>::ask("trusted-makers", [](auto) { return read_trusted_makers(); });
  Looks looks = look(site, service, stop);
  Seen seen{.site = site,
            .now = now(),
            .clock_offset = looks.ahead_of_service ? looks.ahead_of_service : looks.ahead_of_network};

  if (const auto* chain = std::get_if<Chain>(&looks.given)) {
    if (auto certificate = read_certificate(chain->own)) {
      seen.certificate = *std::move(certificate);
      seen.refused = ask_for_trust(makers, *chain, site, seen.now, stop);
    } else {
      seen.certificate = NotGiven::NotSecure;
    }
  } else {
    NotGiven reason = std::get<NotGiven>(looks.given);
    const bool is_refused = reason == NotGiven::RefusedByProxy;
    seen.online = is_refused;  // whatever else that proxy refuses, too
    if ((is_refused || reason == NotGiven::NoAnswer) && has_no_name(looks)) reason = NotGiven::NoName;
    if (reason == NotGiven::NoAnswer && has_plain_page(site, looks)) reason = NotGiven::NotSecure;
    seen.certificate = reason;
  }

  seen.addresses = std::move(looks.addresses);
  seen.may_have_proxy = looks.may_have_proxy;
  if (!looks.may_have_proxy) seen.hosts_entry = find_in_hosts_file(site.host);
  seen.outside = std::move(looks.service.outside);
  seen.outside_addresses = std::move(looks.service.addresses);
  seen.sign_in_page = looks.network.sign_in_page;
  seen.online |= looks.network.answered || looks.service.answered || looks.service.refused;
  seen.service_refused = looks.service.refused;
  seen.has_service = api::has_cloud_service();
  return diagnose(seen);
}

}  // namespace website_check
