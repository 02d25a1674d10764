/*
 * Turns what was seen of one website into a verdict with a cause, steps and facts. diagnose()
 * wraps the observations in an Evidence and hands it to a chain of rules, each of which may
 * decline; when they all do, the certificate itself is judged. A note about a wrong clock may then
 * join the steps. The facts are built from the same evidence and don't depend on the finding.
 * Several rules can fit the same evidence, so their order decides what is told.
 */
#include "website_check/diagnosis.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>

#include "base/shown_name.h"
#include "base/wall_clock.h"
#include "website_check/finding.h"
#include "website_check/wording.h"

namespace website_check {

namespace {

using namespace std::chrono_literals;
using fmt::format;
using wall_clock::day;
using wall_clock::day_and_time;

/// Each rule gives a finding, or nothing when it doesn't apply.
using Rule = std::optional<Finding> (*)(const Evidence& evidence);

// Applies only to a certificate that was refused for its dates. With a known offset the clock's
// error is certain, and the question is only whether it explains the refusal. Without one the
// finding says “probably” and rests on weaker signs. In both cases a certificate that may really
// have ended is left to the later rules.
std::optional<Finding> wrong_clock(const Evidence& evidence) {
  const Seen& seen = evidence.seen;
  if (evidence.certificate == nullptr || seen.refused != Refused::Dates) return std::nullopt;
  constexpr std::string_view kDates =
      "A certificate is good between two dates, so with a wrong clock browsers refuse good websites.";
  const Certificate& certificate = *evidence.certificate;
  Finding finding{
      .cause = Cause::Clock,
      .steps = {"In this computer's settings, under “Date & Time”, let it set the time and the time zone "
                "automatically.",
                "Then open the website again.",
                "If the clock is wrong again each time the computer was off, the small battery "
                "on its main board is empty. A repair shop changes it in minutes."},
      .place = Place::DateTime};
  if (seen.clock_offset) {
    // The certificate has to be good at the corrected time, or the clock isn't what spoiled it.
    // Example: a clock two days ahead and a certificate that ended yesterday by that clock. The
    // right time is two days back, when the certificate was still good, so the clock is blamed. A
    // clock 30 seconds ahead is not.
    if (std::chrono::abs(*seen.clock_offset) < 1min || !certificate.is_good_at(evidence.right_time))
      return std::nullopt;
    finding.title = "This computer's clock is wrong";
    finding.why = format("It says {}, and it is {}. {} {} is most likely fine.", day_and_time(seen.now),
                         day_and_time(evidence.right_time), kDates, evidence.site);
    return finding;
  }
  // A clock that stands before the certificate's first day is suspect by itself. A certificate
  // that seems to have ended may be the website's own lapse, so that needs service_refused as a
  // second sign.
  const bool is_early = seen.now < certificate.not_before;
  if (!is_early && !seen.service_refused) return std::nullopt;
  finding.title = "This computer's clock is probably wrong";
  finding.why = format("It says {}. By that, the website's certificate, good from {} to {}, {}. {}",
                       day_and_time(seen.now), day(certificate.not_before), day(certificate.not_after),
                       is_early ? "is not valid yet" : "has ended", kDates);
  return finding;
}

// A proxy that asks for a login is enough by itself. A sign-in page counts only while the
// website's certificate isn't trusted, because a trusted one shows that the website got through in
// spite of it.
std::optional<Finding> sign_in_page(const Evidence& evidence) {
  const auto* none = std::get_if<NotGiven>(&evidence.seen.certificate);
  const bool lacks_login = none != nullptr && *none == NotGiven::NoLogin;
  if (!lacks_login && (!evidence.seen.sign_in_page || evidence.is_trusted)) return std::nullopt;
  return Finding{
      .cause = Cause::SignIn,
      .title = "This network wants you to sign in first",
      .why =
          "It answers with a page of its own in the place of every website, as the Wi-Fi of hotels, airports "
          "and cafés does. Browsers show the warning rather than let that page pass for the website you "
          "asked for.",
      .steps = {"Open the network's sign-in page, and sign in or accept its terms.",
                "Then open the website again. If the warning is still there, check it here once more."},
      .place = Place::SignIn};
}

// Needs both signs to be missing: an answer from this website, and seen.online. A website that is
// silent while the computer is online goes on to the later rules.
std::optional<Finding> offline(const Evidence& evidence) {
  if (evidence.has_answered || evidence.seen.online) return std::nullopt;
  Finding finding{
      .cause = Cause::Offline,
      .title = "This computer does not reach the internet",
      .why = format("Neither {} nor anything else answered it just now.", evidence.site),
      .steps = {"Check the Wi-Fi or the cable, and whether another device on the same network gets through.",
                "Then check the website again."}};
  // A proxy that is down looks the same as a network that is down, so it is added as a possibility
  // and doesn't change the cause.
  if (evidence.seen.may_have_proxy) {
    finding.steps.push_back(
        "If this computer's network settings name a proxy, it may be that which does not answer.");
  }
  return finding;
}

// A name without a dot, such as “printer”, is local, and so is one with a listed ending, such as
// “nas.home.arpa”. The dot that begins each ending matters: “shop.milan” doesn't end in “.lan”.
// IPv6 addresses can lack a dot too, so the caller has to sort out addresses first.
bool is_local_name(std::string_view host) {
  constexpr std::array<std::string_view, 8> kEnds = {".local",    ".lan",         ".home",      ".internal",
                                                     ".intranet", ".localdomain", ".home.arpa", ".corp"};
  return host.find('.') == std::string_view::npos ||
         std::any_of(kEnds.begin(), kEnds.end(), [&](std::string_view end) { return host.ends_with(end); });
}

// An address in place of a name is settled by is_private() alone, and a local name counts wherever
// it leads. For any other name the addresses seen here and the service's answer have to agree.
bool is_own_device(const Evidence& evidence) {
  const std::string host = evidence.seen.site.host_without_brackets();
  if (const auto address = IpAddress::parse(host)) return address->is_private();
  if (is_local_name(host)) return true;
  const auto& addresses = evidence.seen.addresses;
  // The check for an empty list is needed, as all_of holds for one. Dead ends are left out because
  // they are the mark of a blocker and not of a device.
  const bool leads_home =
      !addresses.empty() && std::all_of(addresses.begin(), addresses.end(),
                                        [](auto& each) { return each.is_private() && !each.is_dead_end(); });
  // Without this, a public website that the local network leads to a private address would pass
  // for a device of the user's own, and the warning would be called expected. If the service
  // wasn't asked, the name therefore doesn't count as a device.
  return leads_home &&
         (evidence.is_outside(NotSeenOutside::NoAddress) || evidence.is_outside(NotSeenOutside::Private));
}

/// It was reached, whether or not this computer reaches the internet.
std::optional<Finding> plain_device(const Evidence& evidence) {
  // Has to run before own_device, which takes a device without a certificate for one that doesn't
  // answer. With no certificate, has_answered means that the connection was not secure or was
  // broken off.
  if (evidence.certificate != nullptr || !evidence.has_answered || !is_own_device(evidence))
    return std::nullopt;
  return Finding{
      .cause = Cause::OwnDevice,
      .title = format("{} has no secure page", evidence.site),
      .why =
          "It is a device on your own network. It answers, and makes no secure (HTTPS) connection: what "
          "you type there could be read by others on that network.",
      .steps = {
          "To open it, type “http://” before its address.",
          "Type a password there only on a network where you trust everybody, such as your own at home."}};
}

std::optional<Finding> own_device(const Evidence& evidence) {
  if (!is_own_device(evidence)) return std::nullopt;
  // By now has_answered is false here, because plain_device has taken the devices that did answer
  // without a certificate.
  if (evidence.certificate == nullptr) {
    return Finding{.cause = Cause::NotFoundHere,
                   .title = format("{} does not answer", evidence.site),
                   .why =
                       "It is a device on a network of its own and not a website on the internet, so only a "
                       "computer on that network can open it.",
                   .steps = {"Check that the device is on, and that this computer is on the same network. "
                             "For a company's own machine, that may need its VPN."}};
  }
  // The status has to be set, since a Finding starts out as a warning.
  if (evidence.is_trusted) {
    return Finding{.cause = Cause::Fine,
                   .title = format("Nothing is wrong with {}", evidence.site),
                   .why = "It is a device on your own network, and this computer trusts its certificate.",
                   .status = HealthStatus::Ok};
  }
  return Finding{
      .cause = Cause::OwnDevice,
      .title = format("{} is a device on your own network", evidence.site),
      .why =
          "Routers, printers, cameras and a company's own machines make their certificates themselves, and "
          "no browser knows those. So the warning is expected there.",
      .steps = {
          "If it is your own device and you typed its address yourself, you can go on past the warning.",
          "If a message or a website sent you there, do not."}};
}

std::optional<Finding> hosts_file(const Evidence& evidence) {
  const std::optional<IpAddress>& entry = evidence.seen.hosts_entry;
  const auto& right = evidence.seen.outside_addresses;
  // A line that names one of the outside addresses changes nothing, so it isn't worth a finding.
  if (evidence.is_trusted || !entry || std::ranges::count(right, *entry) > 0) return std::nullopt;
  const bool leads_nowhere = entry->is_dead_end();
  if (evidence.is_same && !leads_nowhere) return std::nullopt;  // another of the website's own servers
  std::string title = format("This computer's hosts file sends {} somewhere else", evidence.site);
  std::string leads_to = leads_nowhere ? "where no website is" : "another server";
  // When the service wasn't asked there is nothing to hold the entry against. The title then says
  // only that the file decides where the website is, not that it leads to a wrong place.
  if (!leads_nowhere && evidence.is_outside(NotSeenOutside::NotAsked)) {
    title = format("This computer's hosts file says where {} is", evidence.site);
    leads_to =
        format("and nobody could compare. {}", why_not_asked(evidence, "Our server could not be asked"));
  }
  return Finding{
      .cause = Cause::HostsFile,
      .title = std::move(title),
      .why = format("This computer's hosts file has a line that leads {} to {}, {}. A program that blocks "
                    "advertisements, a developer or a company may have put it there. So may malware.",
                    evidence.seen.site.host, entry->text(), leads_to),
      .steps = {"If you did not put it there, and know nobody who did, run a full scan first.",
                "To take the line out: open the file /etc/hosts as an administrator, for example with “sudo "
                "nano /etc/hosts” in a terminal."}};
}

// Comes after hosts_file, so that a dead end written in that file is told as such and not put down
// to a blocker. One address that isn't a dead end is enough to decline.
std::optional<Finding> blocked(const Evidence& evidence) {
  const auto& addresses = evidence.seen.addresses;
  // An empty list has to be ruled out: all_of would hold for it, and front() below needs an
  // address.
  const bool leads_nowhere = !addresses.empty() && std::all_of(addresses.begin(), addresses.end(),
                                                               [](auto& each) { return each.is_dead_end(); });
  // When the service found no address or a private one either, the name leads no further
  // elsewhere, and blaming a filter here would be wrong.
  if (evidence.is_trusted || !leads_nowhere || evidence.is_outside(NotSeenOutside::NoAddress) ||
      evidence.is_outside(NotSeenOutside::Private)) {
    return std::nullopt;
  }
  return Finding{.cause = Cause::Blocked,
                 .title = format("{} is blocked on this computer or this network", evidence.site),
                 .why = format("Its name leads to {} here, which is how a blocker answers: Web Protection in "
                               "Quelvane, a program that blocks advertisements, or the network's own filter.",
                               addresses.front().text()),
                 .steps = {"If Web Protection is on, its page lists what it blocked, and why. Think twice "
                           "before you allow it.",
                           "Open it on another network, such as your phone's hotspot: if it opens there, "
                           "this network blocks it."}};
}

// The order of the tests keeps each access valid. std::get throws if a certificate was given, and
// seen.refused may be read only once is_trusted is false with a certificate at hand, which by
// Evidence's definition means that it holds a reason.
Finding judge_certificate(const Evidence& evidence) {
  if (evidence.certificate == nullptr)
    return judge_missing_certificate(evidence, std::get<NotGiven>(evidence.seen.certificate));
  if (evidence.is_trusted) return judge_trusted_certificate(evidence);
  return judge_refused_certificate(evidence, *evidence.seen.refused);
}

/// The first rule that applies counts.
Finding find(const Evidence& evidence) {
  // sign_in_page stands before offline because a proxy that wants a login doesn't count as an
  // answer, and offline could claim it. plain_device has to precede own_device, and hosts_file has
  // to precede blocked.
  for (const Rule rule :
       {wrong_clock, sign_in_page, plain_device, offline, own_device, hosts_file, blocked}) {
    if (std::optional<Finding> finding = rule(evidence)) return *std::move(finding);
  }
  return judge_certificate(evidence);
}

/// A clock this wrong is worth a word, whatever else was found.
constexpr std::chrono::seconds kWrong = 5min;

// Runs after find(), as it needs the cause to avoid telling of the clock twice. The sign of the
// offset doesn't matter: four minutes either way add nothing, five add the step.
void add_clock_note(const Evidence& evidence, Finding& finding) {
  const auto& offset = evidence.seen.clock_offset;
  if (!offset || std::chrono::abs(*offset) < kWrong || finding.cause == Cause::Clock) return;
  finding.steps.push_back(format(
      "This computer's clock is {}. Set it right too: with a wrong clock browsers refuse good websites.",
      how_wrong(*offset)));
  // A place that the rule chose belongs to the main finding and is kept.
  if (!finding.place) finding.place = Place::DateTime;
}

std::string certificate_here(const Evidence& evidence) {
  if (const Certificate* given = evidence.certificate) {
    return format("{}; {}", made_by(given->issuer_org, given->issuer_cn, given->not_after),
                  evidence.is_trusted ? "trusted" : "not trusted");
  }
  // There is no default, so a compiler that warns of unhandled values points here when NotGiven
  // grows. A value without a case would give an empty fact.
  switch (std::get<NotGiven>(evidence.seen.certificate)) {
    case NotGiven::NotSecure: return "none: no secure connection";
    case NotGiven::BrokenOff: return "none: the connection was broken off";
    case NotGiven::NoLogin: return "none: the proxy wants a login";
    case NotGiven::RefusedByProxy: return "none: refused by the proxy";
    case NotGiven::NoAnswer: return "none: no answer";
    case NotGiven::NoName: return "none: the name is not found";
  }
  return "";
}

// Tests is_same first, because the service's certificate is set then too and would otherwise be
// told as another one.
std::string certificate_outside(const Evidence& evidence) {
  if (evidence.is_same) return "the same one";
  if (const ServiceCertificate* given = evidence.outside) {
    // “another one” is said only if this computer was given a certificate to differ from;
    // otherwise the text begins with the maker.
    return format("{}{}{}", evidence.certificate != nullptr ? "another one, " : "",
                  made_by(given->issuer, "", given->until), given->fault ? "; not good either" : "; good");
  }
  switch (std::get<NotSeenOutside>(evidence.seen.outside)) {
    case NotSeenOutside::NoAddress: return "the name is not found";
    case NotSeenOutside::Private: return "it leads into a private network";
    case NotSeenOutside::NoAnswer: return "no answer";
    case NotSeenOutside::NotSecure: return "no secure connection";
    case NotSeenOutside::NotAsked: return "not asked";
  }
  return "";
}

// Uses the same limit as add_clock_note(), so a clock called right here never has a note among the
// steps. Without an offset nothing vouches for the clock, and only its time is told.
std::string clock_fact(const Seen& seen) {
  if (!seen.clock_offset) return "says " + day_and_time(seen.now);
  return std::chrono::abs(*seen.clock_offset) < kWrong ? "right" : how_wrong(*seen.clock_offset);
}

std::string through_fact(const Through& through) {
  switch (through.kind) {
    case Through::Kind::Program: return through.name + ", on this computer";
    case Through::Kind::MissingProxy: return "a program on this computer that is not there";
    case Through::Kind::Proxy: return through.name;
  }
  return "";
}

// The certificate here and the clock are always told, the rest only when there is something to
// tell. A label can occur more than once, with one row for each entry of seen.through, so the
// pairs can't become a map keyed by label.
std::vector<std::pair<std::string, std::string>> facts(const Evidence& evidence) {
  const Seen& seen = evidence.seen;
  std::vector<std::pair<std::string, std::string>> facts = {{"Certificate here", certificate_here(evidence)}};
  if (seen.has_service) facts.emplace_back("At our server", certificate_outside(evidence));
  // For a website given by its address, this row would only repeat what was typed.
  if (!seen.addresses.empty() && !IpAddress::parse(seen.site.host_without_brackets())) {
    std::vector<std::string> first;
    for (const IpAddress& address : seen.addresses) {
      // Of five addresses the first three are shown, in the order they were seen.
      if (first.size() < 3) first.push_back(address.text());
    }
    facts.emplace_back("Its address here", format("{}{}", fmt::join(first, ", "),
                                                  seen.hosts_entry ? " (from the hosts file)" : ""));
  }
  facts.emplace_back("This computer's clock", clock_fact(seen));
  for (const Through& each : seen.through) facts.emplace_back("Web traffic goes through", through_fact(each));
  if (!seen.added_makers.empty()) {
    facts.emplace_back("Makers added to this computer", format("{}", fmt::join(seen.added_makers, ", ")));
  }
  return facts;
}

}  // namespace

Verdict diagnose(const Seen& seen) {
  // Evidence holds a reference to `seen` and pointers into it, so it must not outlive this call.
  const Evidence evidence(seen);
  Finding finding = find(evidence);
  add_clock_note(evidence, finding);
  // The texts can be moved out of the finding because facts() reads only the evidence.
  return {.site = evidence.site,
          .cause = finding.cause,
          .status = finding.status,
          .title = std::move(finding.title),
          .why = std::move(finding.why),
          .steps = std::move(finding.steps),
          .facts = facts(evidence),
          .place = finding.place};
}

}  // namespace website_check
