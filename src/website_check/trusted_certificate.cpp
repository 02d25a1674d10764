/*
 * Words the finding for a website whose certificate this computer trusts, though a browser may
 * still have warned. judge_trusted_certificate asks in turn whether something on the way replaced
 * the certificate, then whether the cloud service found a fault, and otherwise says that nothing
 * is wrong and what to try next. The order counts, since the later texts rely on the earlier cases
 * being ruled out. Evidence must hold a certificate, as it is read without a test.
 */
#include <algorithm>
#include <fmt/format.h>

#include "website_check/faulty_website.h"
#include "website_check/wording.h"

namespace website_check {

namespace {

using fmt::format;

// The opener may be missing, when only the maker's name gave it away. The text then lists the
// usual kinds, and the status is Warning; Failing is kept for an opener known to be bad.
Finding opened_and_trusted(const Evidence& evidence) {
  const auto& opener = evidence.opener;
  return {
      .cause = Cause::OpenedTrusted,
      .title = "Something opens this computer's secure connections",
      .why = format(
          "{} comes here with a certificate made by {}, and not with its own. {} This computer trusts it, so "
          "most browsers show nothing. Firefox and some apps keep a list of their own, and show the warning.",
          evidence.site, quoted(evidence.certificate->issuer_cn),
          opener ? format("It looks like {}.", opener->name)
                 : "An antivirus, a company's filter or a developer's tool does that."),
      .steps = {"If you know it, and only one browser or app shows the warning: switch off its scanning of "
                "secure (HTTPS) connections, or use another browser.",
                "If you do not know it, type no password."},
      .status =
          opener && opener->kind == Opener::Kind::KnownBad ? HealthStatus::Failing : HealthStatus::Warning};
}

// The names are compared exactly, with both the common name and the organization, as an added
// maker may be listed under either.
bool is_from_added_maker(const Evidence& evidence) {
  const auto& added = evidence.seen.added_makers;
  return std::any_of(added.begin(), added.end(), [&](const std::string& maker) {
    return maker == evidence.certificate->issuer_cn || maker == evidence.certificate->issuer_org;
  });
}

/// The service finds fault with what it was given, and this computer doesn't with its own.
Finding good_only_here(const Evidence& evidence, Fault fault) {
  const Certificate& given = *evidence.certificate;
  // Comes before the comparison, so a chain fault is put down to the website even when the two
  // certificates differ.
  if (fault == Fault::Chain) return faulty_website(evidence, given, fault);
  // With two different certificates the fault lies in the one given to the service, so that one is
  // described and not the one seen here.
  if (!evidence.is_same) return faulty_server(evidence, given_to_service(evidence), fault);
  if (fault != Fault::Other) return faulty_website(evidence, given, fault);
  // What is left is the same certificate in both places with only a general fault: trusted here,
  // but not by the service.
  return {.cause = Cause::Fine,
          .title = format("{} is fine on this computer", evidence.site),
          .why = format("Its certificate was made by {}, whom this computer was told to trust. Browsers on "
                        "other computers show the warning.",
                        quoted(given.issuer_org)),
          .status = HealthStatus::Ok};
}

std::string why_fine(const Evidence& evidence) {
  if (evidence.is_same)
    return "This computer is given the website's real certificate, the same as our server, and trusts it.";
  // "Good too" holds because the caller has already dealt with a certificate in which the service
  // found a fault.
  if (evidence.outside != nullptr)
    return "This computer trusts the certificate it is given. Our server is given another one, which is good "
           "too: large websites have several.";
  // The service was asked but got no certificate, for example because the website has no address
  // or gave no answer.
  if (!evidence.is_outside(NotSeenOutside::NotAsked))
    return "This computer trusts the certificate it is given. Our server is given none, to compare.";
  return format("This computer trusts the certificate it is given. {}.",
                why_not_asked(evidence, "Our server could not be asked, to compare"));
}

}  // namespace

Finding judge_trusted_certificate(const Evidence& evidence) {
  // An opener alone proves nothing: if the service was given the same certificate, the connection
  // was not opened. It is tested before the service's fault, since a replaced certificate says
  // nothing about the website's own.
  if (!evidence.is_same && (evidence.opener || is_from_added_maker(evidence)))
    return opened_and_trusted(evidence);
  if (evidence.outside != nullptr && evidence.outside->fault)
    return good_only_here(evidence, *evidence.outside->fault);

  Finding fine{.cause = Cause::Fine,
               .title = format("Nothing is wrong with {} from here", evidence.site),
               .why = why_fine(evidence),
               .steps = {"Open the website again. If the warning came from a Wi-Fi's sign-in page, or the "
                         "owner has just renewed the certificate, it is gone."},
               .status = HealthStatus::Ok};
  // Something that opens connections can be installed and still have left this one alone, so its
  // presence only adds a step to the advice.
  for (const std::string& maker : evidence.seen.added_makers) {
    const std::optional<Opener> opener = find_opener(maker);
    if (!opener) continue;
    fine.steps.push_back(
        format("{} is on this computer, and may open the connections of browsers only, which this check is "
               "not. Switch off its scanning of secure (HTTPS) connections, and look again.",
               opener->name));
    // One such step is enough: only the first recognized maker is named.
    break;
  }
  // The steps are to be tried in order, and "Still there?" refers to the one before. New steps
  // have to keep that sense.
  fine.steps.push_back(
      "Still there? Try another browser. If only one shows it, switch off what was added to that browser "
      "(its extensions), one by one.");
  fine.steps.push_back(
      "Still there? On the warning, press “Advanced”: the short code there, such as "
      "NET::ERR_CERT_DATE_INVALID, says what the browser did not like. Send it to our support with this "
      "result.");
  return fine;
}

}  // namespace website_check
