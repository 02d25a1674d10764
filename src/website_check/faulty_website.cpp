/*
 * Words the findings for a certificate that is bad at the website and not because of this
 * computer. tell() turns a fault into a title, a reason and a message for the owner, and the two
 * finding functions set these into their own sentences. given_to_service() prepares a certificate
 * for them from what the service told, in which some fields still come from this computer.
 */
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
  // A clause without a full stop, as both callers put it inside a quoted sentence and end that
  // themselves.
  std::string to_owner;
};

Told tell(const Evidence& evidence, const Certificate& certificate, Fault fault) {
  const std::string& site = evidence.site;
  switch (fault) {
    // A date that doesn't bear out the fault is another certificate's.
    case Fault::Ended: {
      const std::string title = format("{}'s certificate has ended", site);
      // With a right time of 10 March, an end on 1 June can't belong to a certificate that has
      // ended, so no date is told. An end on 1 March is quoted, to the user and to the owner.
      if (evidence.right_time < certificate.not_after)
        return {title, "The website's owner has not renewed it.",
                format("the certificate of {} has ended", site)};
      const std::string end = wall_clock::day(certificate.not_after);
      return {title, format("It was good until {}, and the website's owner has not renewed it.", end),
              format("the certificate of {} ended on {}", site, end)};
    }
    case Fault::Early: {
      const std::string title = format("{}'s certificate is not valid yet", site);
      // The same check for the first day: one that has already come would contradict the title.
      if (certificate.not_before <= evidence.right_time)
        return {title, "Its first day is still to come.",
                format("the certificate of {} is not valid yet", site)};
      const std::string begin = wall_clock::day(certificate.not_before);
      return {title, format("It is good from {}.", begin),
              format("the certificate of {} is only good from {}", site, begin)};
    }
    case Fault::Name: {
      const std::string title = format("The website has no certificate for {}", site);
      const bool is_named = std::ranges::any_of(certificate.names, [&](const std::string& name) {
        return text::same_ignoring_case(name, evidence.seen.site.host_without_brackets());
      });
      // The name is in the list and was still refused as wrong, so telling the user that the
      // certificate is for other names would be false.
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
  // Fault::Other ends up here, as each case above returns.
  return {format("Browsers do not know who made {}'s certificate", site),
          certificate.self_signed ? "The website made it for itself."
                                  : format("It was made by {}.", quoted(certificate.issuer_org)),
          format("the certificate of {} is not from a maker that browsers know", site)};
}

}  // namespace

// Both pointers are followed unchecked, so the caller has to make sure that this computer and the
// service were each given a certificate.
Certificate given_to_service(const Evidence& evidence) {
  const ServiceCertificate& given = *evidence.outside;
  // What the service doesn't tell is this computer's, but for what would be said of the website.
  Certificate certificate = *evidence.certificate;
  certificate.sha256 = given.sha256;
  // These names and the self-signed mark describe the certificate seen here. Left in, they would
  // be told as facts about the website's.
  certificate.names.clear();
  certificate.issuer_org = certificate.issuer_cn = given.issuer;
  // If the service told no end, this computer's date stays, and not_before does in any case.
  // tell() therefore compares dates with the fault before it quotes them.
  certificate.not_after = given.until.value_or(certificate.not_after);
  certificate.self_signed = false;
  return certificate;
}

// Only is_same bears out that others are given the same certificate, so without it the text claims
// no more than that nothing points to this computer.
Finding faulty_website(const Evidence& evidence, const Certificate& certificate, Fault fault) {
  const Told told = tell(evidence, certificate, fault);
  return {
      .cause = Cause::Website,
      .title = told.title,
      .why = format(
          "{} {}", told.why,
          evidence.is_same
              ? "Nothing is wrong with this computer: our server is given the same, and so is everybody else."
              : "Nothing points to this computer."),
      .steps = {"There is nothing to repair here. Until the owner has put it right, type no password there "
                "and pay nothing.",
                format("If you know the owner, tell them: “{}.”", told.to_owner)}};
}

// Leaves out told.title, which would blame the whole website, and uses the reason and the owner's
// message.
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
