#include "website_check/faulty_website.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "base/wall_clock.h"
#include "website_check/wording.h"

namespace website_check {

namespace {

using fmt::format;

/// How a fault is told: to whoever asked, and for them to tell the website's owner.
struct Told {
  std::string title;
  std::string why;
  std::string to_owner;
};

Told tell(const Evidence& evidence, const Certificate& certificate, Fault fault) {
  const std::string& site = evidence.site;
  const std::string end = wall_clock::day(certificate.not_after);
  const std::string begin = wall_clock::day(certificate.not_before);
  switch (fault) {
    case Fault::Ended:
      return {format("{}'s certificate has ended", site),
              format("It was good until {}, and the website's owner has not renewed it.", end),
              format("the certificate of {} ended on {}", site, end)};
    case Fault::Early:
      return {format("{}'s certificate is not valid yet", site), format("It is good from {}.", begin),
              format("the certificate of {} is only good from {}", site, begin)};
    case Fault::Name: {
      const std::string title = format("The website has no certificate for {}", site);
      const bool is_named = std::ranges::any_of(certificate.names, [&](const std::string& name) {
        return text::same_ignoring_case(name, evidence.seen.site.host_without_brackets());
      });
      if (is_named && evidence.seen.refused == Refused::WrongName) {
        return {title, "The one it gives names it only in an old way, which browsers no longer read.",
                format("the certificate of {} has no “subject alternative name”", site)};
      }
      const std::string names = few(certificate.names);
      return {title, format("The one it gives is for {}.", names),
              format("{} answers with a certificate for {}", site, names)};
    }
    case Fault::Chain:
      return {format("{} gives only half of its certificate", site),
              "The part that links it to its maker is missing. Some browsers find that part by themselves; "
              "others, and most apps, show the warning.",
              format("{} gives its certificate without its maker's (the “chain”)", site)};
    case Fault::Other: break;
  }
  return {format("Browsers do not know who made {}'s certificate", site),
          certificate.self_signed ? "The website made it for itself."
                                  : format("It was made by {}.", quoted(certificate.issuer_org)),
          format("the certificate of {} is not from a maker that browsers know", site)};
}

}  // namespace

Finding faulty_website(const Evidence& evidence, const Certificate& certificate, Fault fault) {
  const Told told = tell(evidence, certificate, fault);
  return {
      .cause = Cause::Website,
      .title = told.title,
      .why = format(
          "{} {}", told.why,
          evidence.outside != nullptr
              ? "Nothing is wrong with this computer: our server is given the same, and so is everybody else."
              : "Nothing points to this computer."),
      .steps = {"There is nothing to repair here. Until the owner has put it right, type no password there "
                "and pay nothing.",
                format("If you know the owner, tell them: “{}.”", told.to_owner)}};
}

Finding faulty_server(const Evidence& evidence, const Certificate& certificate, Fault fault) {
  const Told told = tell(evidence, certificate, fault);
  return {
      .cause = Cause::Website,
      .title = format("One of {}'s servers gives a bad certificate", evidence.site),
      .why = format("The website answers from more than one server, and one of them is not up to date. {} So "
                    "the warning comes and goes, and nothing is wrong with this computer.",
                    told.why),
      .steps = {"Try again in a while: another of its servers may answer.",
                format("If you know the owner, tell them: “on one of your servers, {}.”", told.to_owner)}};
}

}  // namespace website_check
