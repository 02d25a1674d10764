/*
 * Makes the finding for a website that gave this computer no certificate. The judge first rules
 * out a proxy that isn't there, then a name without an address, and only then weighs the local
 * reason against what our server got. Its order counts, since later branches rely on the earlier
 * ones having returned. The last two functions word why our server wasn't asked and what the
 * traffic goes through, as pieces that fit into a longer text.
 */
#include <fmt/format.h>

#include "website_check/finding.h"

namespace website_check {

namespace {

using fmt::format;

constexpr const char* kCheckLetters = "Check how it is written, letter by letter.";
constexpr const char* kLeftOutHere =
    "Open it on another network, such as your phone's hotspot. If it opens there, this network leaves it "
    "out.";

Finding missing_proxy(const std::string& site) {
  return {.cause = Cause::Proxy,
          .title = "This computer sends its web traffic to a program that is not there",
          .why = format("This computer's proxy setting names a program on this computer, and nothing answers "
                        "there. A removed program often leaves that behind. Neither {} nor many other "
                        "websites can be reached that way.",
                        site),
          .steps = {"Open Windows' proxy settings and switch off “Use a proxy server”. The page What's "
                    "Watching can take it out too.",
                    "If your company set it, ask its IT first."},
          .place = Place::Proxy};
}

// Sorts out a name without an address by what our server saw. If our server found no address or a
// private one, the name counts as nonexistent; if it wasn't asked, both explanations stay open;
// with any other outcome it did find the name, so the cause lies on this side.
Finding no_name(const Evidence& evidence) {
  const std::string& site = evidence.site;
  if (evidence.is_outside(NotSeenOutside::NoAddress) || evidence.is_outside(NotSeenOutside::Private)) {
    // A proxy may lead into a network with names of its own.
    const bool may_be_inside = evidence.seen.may_have_proxy;
    // With a possible proxy the title and the reason are narrowed to the internet, because this
    // computer's own search says nothing about names that only the proxy's network knows.
    return {.cause = Cause::NoSuchSite,
            .title = format("There is no website at {}{}", site, may_be_inside ? " on the internet" : ""),
            .why = may_be_inside
                       ? "Nobody has put a website at that name, as far as our server can see. A company's "
                         "own network may still have one there."
                       : "Nobody has put a website at that name, as far as this computer and our server can "
                         "see.",
            .steps = {"Check how it is written, letter by letter. Fake websites live one letter beside the "
                      "real ones, so look twice before you type a password."}};
  }
  if (evidence.is_outside(NotSeenOutside::NotAsked)) {
    return {.cause = Cause::NotFoundHere,
            .title = format("This computer does not find {}", site),
            .why = format("Either there is no website at that name, or this network does not know it. {}.",
                          why_not_asked(evidence, "Our server could not be asked")),
            .steps = {kCheckLetters, "Open it on another network, such as your phone's hotspot."}};
  }
  // What is left here is a server that got an address, whether or not the website then gave it a
  // certificate.
  return {.cause = Cause::NotFoundHere,
          .title = format("This network does not find {}", site),
          .why =
              "Our server finds it by its name, and this computer does not: this network's directory of "
              "names (DNS) does not know it, or leaves it out on purpose.",
          .steps = {"Restart the computer, and the router if it is yours.", kLeftOutHere}};
}

// Is used only when our server did get a certificate, so each text looks for the cause between
// this computer and the website.
std::string why_on_the_way(NotGiven reason) {
  switch (reason) {
    case NotGiven::NotSecure:
      return "Something else answers in its place, and makes no secure connection. The network or the "
             "internet provider does that with websites it blocks.";
    case NotGiven::BrokenOff:
      return "The connection is made, and then broken off before the website can answer. A firewall, the "
             "network or the internet provider does that with websites it blocks.";
    // Takes in no answer and both proxy reasons. NoName doesn't get this far, because the judge
    // returns for it earlier.
    default:
      return "A firewall or antivirus here, the network or the internet provider may block it. The website "
             "may also turn away this network's address.";
  }
}

}  // namespace

Finding judge_missing_certificate(const Evidence& evidence, NotGiven reason) {
  const std::string& site = evidence.site;
  // Comes before the reason is looked at: with a dead proxy setting, whatever reason was recorded
  // follows from the setting and not from the website.
  for (const Through& each : evidence.seen.through) {
    if (each.kind == Through::Kind::MissingProxy) return missing_proxy(site);
  }
  if (reason == NotGiven::NoName) return no_name(evidence);
  // Our server holds a certificate, so the website works and the fault is placed on the way. Below
  // this branch there is none from either side.
  if (evidence.outside != nullptr) {
    return {.cause = Cause::OnTheWay,
            .title = format("{} answers our server, but not this computer", site),
            .why = why_on_the_way(reason) + goes_through(evidence),
            .steps = {"Open it on another network, such as your phone's hotspot. If it opens there, it is "
                      "this network or its provider.",
                      "If you use a VPN, switch it off, or on, and look again."}};
  }
  // Something did answer here, so this must be told apart before the findings that say the website
  // is down.
  if (reason == NotGiven::NotSecure) {
    Finding finding{
        .cause = Cause::Website,
        .title = format("{} has no secure page", site),
        .why =
            "It answers, and makes no secure (HTTPS) connection: what you type there could be read on "
            "the way.",
        .steps = {"Type no password there, and pay nothing.",
                  "If you know the owner, tell them. A certificate costs nothing at Let's Encrypt."}};
    // Without our server's view, a network that answers in the website's place looks the same from
    // here, so one more step lets the user tell them apart.
    if (evidence.is_outside(NotSeenOutside::NotAsked)) {
      finding.steps.push_back(
          "If the website has a secure page on another network, such as your phone's hotspot, it is this "
          "network that answers in its place.");
    }
    return finding;
  }
  // NoAddress, NoAnswer and NotSecure remain: our server looked and got no certificate either,
  // which is what allows the claim that nothing is wrong here. NotAsked and Private prove nothing
  // of the kind and go on to the more careful finding below.
  if (!evidence.is_outside(NotSeenOutside::NotAsked) && !evidence.is_outside(NotSeenOutside::Private)) {
    return {.cause = Cause::Down,
            .title = format("{} answers nobody at the moment", site),
            .why = "Neither this computer nor our server gets its secure page. Nothing is wrong here.",
            .steps = {"Try again later. If you know the owner, tell them."}};
  }
  // The reason joins two pieces: the first comes without a full stop, which the format adds, and
  // the second brings its own leading blank or is empty.
  Finding finding{
      .cause = Cause::Down,
      .title = format("{} does not answer", site),
      .why = format("This computer reaches the internet, and gets no answer from this website. {}.{}",
                    why_not_asked(evidence, "Our server could not be asked whether it gets one"),
                    goes_through(evidence)),
      .steps = {"Try again later, or on another network, such as your phone's hotspot."}};
  if (reason == NotGiven::RefusedByProxy) {
    finding.steps.push_back(
        "The proxy that this computer's settings name refuses to open it. If it is your company's, ask its "
        "IT.");
  }
  return finding;
}

// Gives a clause without a full stop, so that callers can end or continue it. A missing service is
// tested first, since then neither the kind of address nor the caller's own wording matters. The
// caller's wording comes back as the same view, so its text must outlive the result.
std::string_view why_not_asked(const Evidence& evidence, std::string_view failed) {
  if (!evidence.seen.has_service) return "This check looks from this computer only";
  return evidence.seen.site.is_public_website() ? failed : "Our server is never asked about such an address";
}

// The first program or proxy in the list decides, and later ones aren't mentioned. A missing proxy
// is passed over. The text starts with a blank so that it can be put straight after a full stop;
// with nothing to tell it is empty.
std::string goes_through(const Evidence& evidence) {
  for (const Through& each : evidence.seen.through) {
    if (each.kind == Through::Kind::Program)
      return format(" This computer's web traffic goes through {}.", each.name);
    if (each.kind == Through::Kind::Proxy)
      return format(" This computer's web traffic goes through a proxy, {}.", each.name);
  }
  return "";
}

}  // namespace website_check
