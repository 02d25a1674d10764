/*
 * Makes the finding for a certificate that this computer was given and refused. It goes one of
 * three ways: our server got the same certificate, another one, or none. Within each, a known
 * opener or a fault that our server found weighs more than the local reason, which decides only
 * what is left. Where the evidence doesn't tell a bad website from something in between, the
 * finding says so and names no culprit. The smaller functions only word a verdict that was already
 * reached.
 */
#include <algorithm>
#include <fmt/format.h>

#include "website_check/faulty_website.h"
#include "website_check/wording.h"

namespace website_check {

namespace {

using fmt::format;

constexpr const char* kStayAway = "Do not go on past the warning, and type no password there.";

// The steps narrow the place down in order: a warning that goes away on another network points to
// the network, one that stays points to this computer.
std::vector<std::string> find_who_answers() {
  return {kStayAway,
          "Open it on another network, such as your phone's hotspot. If the warning is gone there, it is the "
          "network: tell whoever runs it.",
          "If it is still there, it is something on this computer: run a full scan."};
}

Finding withdrawn(const Evidence& evidence) {
  return {.cause = Cause::Website,
          .title = format("{}'s certificate was withdrawn", evidence.site),
          .why = format("{}, who made it, has declared it invalid. That is done when one was stolen, given "
                        "to the wrong person, or replaced.",
                        quoted(evidence.certificate->issuer_org)),
          .steps = {"Do not open the website until its owner has a new one.",
                    "If you know the owner, tell them."}};
}

// The way out when the evidence supports neither explanation. The wording depends on whether our
// server was asked, and the advice on whether asking again could help.
Finding not_sure(const Evidence& evidence) {
  const Certificate& given = *evidence.certificate;
  const bool was_asked = !evidence.is_outside(NotSeenOutside::NotAsked);
  std::vector<std::string> steps = {kStayAway};
  // Looking again is advised only where our server can add something. Without a service the phone
  // serves as the second view, and for an address that our server is never asked about only the
  // warning stays.
  if (!evidence.seen.has_service)
    steps.push_back("Open it on your phone without Wi-Fi: if the warning is there too, it is the website.");
  else if (was_asked || evidence.seen.site.is_public_website())
    steps.push_back("Check it here once more in a few minutes.");
  return {
      .cause = Cause::NotKnown,
      .title = format("This computer does not trust {}'s certificate", evidence.site),
      .why = format("{} Either the website has a bad certificate, or something between it and this "
                    "computer answers in its place. {}",
                    given.self_signed ? format("It vouches for itself, as {}.", quoted(given.issuer_org))
                                      : format("It was made by {}.", quoted(given.issuer_org)),
                    was_asked ? "Which of the two is not known."
                              : format("{}, so which of the two is not known.",
                                       why_not_asked(evidence, "Our server could not be asked just now"))),
      .steps = std::move(steps)};
}

// Is reached when the certificate is for other names while our server got a different one without
// a fault, so the name itself is taken to lead elsewhere.
Finding elsewhere(const Evidence& evidence) {
  const auto& addresses = evidence.seen.addresses;
  std::string lead = "Here its name leads to another place.";
  // The list can be empty, for instance when the name wasn't found without a proxy. The general
  // sentence then stays, and the test is needed because an empty list would pass as wholly private
  // and has no first address.
  if (!addresses.empty()) {
    const bool stays_in_network =
        std::all_of(addresses.begin(), addresses.end(), [](auto& each) { return each.is_private(); });
    lead = stays_in_network ? format("On this network its name leads to {}, a machine of the network itself.",
                                     addresses.front().text())
                            : format("Here its name leads to {}.", addresses.front().text());
  }
  return {.cause = Cause::Elsewhere,
          .title = format("Another server answers in {}'s place", evidence.site),
          .why = format("{} What answers there has a certificate for {}. Our server reaches the real "
                        "website, and its certificate is good.",
                        lead, few(evidence.certificate->names)),
          .steps = find_who_answers()};
}

// For a certificate that differs from our server's and whose maker isn't in the table of openers,
// so the text lists the possibilities and names no product.
Finding opened_by_somebody(const Evidence& evidence) {
  return {.cause = Cause::Opened,
          .title = "Something opens this computer's secure connections",
          .why = format("{} gives our server one certificate, and this computer gets another, made by {}, "
                        "which it does not trust. Something in between answers in the website's place: an "
                        "antivirus, a company's filter, or somebody reading along.{}",
                        evidence.site, quoted(evidence.certificate->issuer_cn), goes_through(evidence)),
          .steps = find_who_answers()};
}

// Takes the certificate's word for its maker, which anybody can write. That is why the texts for
// antivirus programs and developer tools say “may”, and tell the user what to do if the named
// product isn't the cause.
Finding opened_by(const Opener& opener, const Evidence& evidence, bool website_is_fine) {
  const std::string maker = quoted(evidence.certificate->issuer_cn);
  // Starts with a blank because it is put right after a full stop. It is empty unless our server
  // got a certificate without a fault, since otherwise nothing good can be said of the website.
  const std::string tail =
      website_is_fine ? format(" Nothing is wrong with {} itself: our server is given its real certificate.",
                               evidence.site)
                      : "";
  switch (opener.kind) {
    case Opener::Kind::Antivirus:
      return {
          .cause = Cause::Opened,
          .title = format("{} may be opening this computer's secure connections", opener.name),
          .why = format("To look for threats or advertisements it shows every website with a certificate "
                        "of its own. This one says that it was made by {}, but anybody can write that, and "
                        "this computer does not trust it.{}",
                        maker, tail),
          .steps = {
              kStayAway,
              format("If you use {}, switch off its scanning of secure (HTTPS) connections, and open the "
                     "website again. Switching it on again normally puts its certificate in order.",
                     opener.name),
              format("If the warning is there while that is off, {} is not the cause: somebody may be "
                     "reading along. If it only comes back later, repair or update {}.",
                     opener.name, opener.name)}};
    case Opener::Kind::NetworkFilter:
      return {
          .cause = Cause::Opened,
          .title = "Your network opens secure connections",
          .why = format("A filter shows every website with a certificate of its own, made by {} (it looks "
                        "like {}), and this computer does not trust that one. Companies, schools and hotels "
                        "use such filters, and they can read what you open.{}",
                        maker, opener.name, tail),
          .steps = {
              "On your company's or school's network: ask its IT to put their certificate on this computer.",
              "On any other network: do not go on past the warning, and type no password. Use your phone's "
              "hotspot."}};
    case Opener::Kind::DeveloperTool:
      return {
          .cause = Cause::Opened,
          .title = format("{} may be reading this computer's web traffic", opener.name),
          .why = format("It is a tool for people who build and test websites, and shows every website with a "
                        "certificate of its own. This one says that it was made by {}, but anybody can write "
                        "that.{}",
                        maker, tail),
          .steps = {
              kStayAway,
              format("If you use {}, close it, or have this computer trust its certificate while you work.",
                     opener.name),
              "If you do not know it, somebody may be reading along: type no password, and run "
              "a full scan."}};
    // Leaves the switch for the finding below it, which also ends the function for the compiler.
    case Opener::Kind::KnownBad: break;
  }
  // The only finding made here that sets a status of its own; the others leave it at its default.
  return {
      .cause = Cause::Opened,
      .title = format("{} makes this computer unsafe", opener.name),
      .why = format(
          "It came with other software, and shows every website with a certificate of its own, made by {}. "
          "Since 2015 it is known that others can use it to pass for any website on this computer.",
          maker),
      .steps = {kStayAway, "Uninstall it, and run a full scan."},
      .status = HealthStatus::Failing};
}

/// Of a certificate that is refused for its dates.
Fault wrong_dates(const Evidence& evidence) {
  // Compares with the right time and not with this computer's clock. The end date isn't tested: a
  // certificate valid from 10:00 counts as early at 09:00, and as ended at any time from 10:00 on,
  // so call this only after a refusal for dates.
  return evidence.right_time < evidence.certificate->not_before ? Fault::Early : Fault::Ended;
}

/// Whether this computer refuses its certificate for what the cloud service finds wrong with another one.
bool is_same_fault(Refused reason, Fault fault) {
  // Several faults share one local reason: both date faults go with Dates, and a missing maker's
  // certificate or any other fault goes with UnknownMaker. A refusal as Withdrawn or Other
  // therefore matches no fault.
  switch (fault) {
    case Fault::Ended:
    case Fault::Early: return reason == Refused::Dates;
    case Fault::Name: return reason == Refused::WrongName;
    default: return reason == Refused::UnknownMaker;
  }
}

/// The cloud service was given the same certificate.
Finding judge_same(const Evidence& evidence, Refused reason) {
  const Certificate& given = *evidence.certificate;
  // A fault that our server sees in the same certificate holds for everybody, so it is reported
  // whatever reason this computer gave.
  if (evidence.outside->fault) return faulty_website(evidence, given, *evidence.outside->fault);
  if (reason == Refused::Withdrawn) return withdrawn(evidence);
  // Our server finds nothing wrong with this very certificate. A refusal for dates, name or
  // something else contradicts that and stays open; only an unknown maker is explained by an old
  // list, below.
  if (reason != Refused::UnknownMaker) return not_sure(evidence);
  return {
      .cause = Cause::MakersOld,
      .title = "This computer's list of trusted makers is out of date",
      .why = format(
          "{}'s certificate was made by {}, whom our server knows and this computer does not. This computer "
          "brings that list up to date by itself, unless its updates are switched off or held back.",
          evidence.site, quoted(given.issuer_org)),
      .steps = {"Install this computer's system updates, and restart.",
                "Until then, use your phone or another computer for this website."},
      .place = Place::WindowsUpdate};
}

/// The cloud service was given another one.
Finding judge_different(const Evidence& evidence, Refused reason) {
  const Certificate& given = *evidence.certificate;
  const ServiceCertificate& outside = *evidence.outside;
  // Comes before our server's fault, because a known opener explains why the two certificates
  // differ. The fault still counts: it takes away the sentence that says nothing is wrong with the
  // website.
  if (evidence.opener) return opened_by(*evidence.opener, evidence, !outside.fault);
  if (outside.fault) {
    // Decides which certificate the finding describes. If our server's has ended and this computer
    // refused its own for dates, its own is shown; if this computer refused its own for the name,
    // the one our server got is shown, since the fault belongs to that one.
    const bool are_alike = is_same_fault(reason, *outside.fault);
    return faulty_website(evidence, are_alike ? given : given_to_service(evidence), *outside.fault);
  }
  switch (reason) {
    case Refused::Dates:
      // The same maker on both sides suggests that one of the website's servers still has a
      // certificate with wrong dates. Another maker points to something in between. The comparison
      // is exact, so both names must be written alike.
      return outside.issuer == given.issuer_org ? faulty_server(evidence, given, wrong_dates(evidence))
                                                : opened_by_somebody(evidence);
    case Refused::WrongName: return elsewhere(evidence);
    case Refused::Withdrawn: return withdrawn(evidence);
    // An unknown maker or any other reason, while our server got a different certificate without a
    // fault, is taken as a sign of somebody in between.
    default: return opened_by_somebody(evidence);
  }
}

/// The cloud service was given none.
Finding judge_alone(const Evidence& evidence, Refused reason) {
  const Certificate& given = *evidence.certificate;
  // Our server has no certificate to compare, so the last argument is false and the text makes no
  // claim about the website.
  if (evidence.opener) return opened_by(*evidence.opener, evidence, false);
  switch (reason) {
    case Refused::Dates:
      // The dates can be blamed on the website only when the clock's error is known. Without it, a
      // wrong clock here could be the reason for the refusal.
      return evidence.seen.clock_offset ? faulty_website(evidence, given, wrong_dates(evidence))
                                        : not_sure(evidence);
    case Refused::WrongName: {
      // Only this computer saw the wrong name, so the website is blamed with one step added for
      // the case that the network leads the name astray.
      Finding finding = faulty_website(evidence, given, Fault::Name);
      finding.steps.push_back(
          "If the website opens on another network, such as your phone's hotspot, it is this network that "
          "leads its name to the wrong place.");
      return finding;
    }
    case Refused::Withdrawn: return withdrawn(evidence);
    // An unknown maker seen from here alone fits a bad website as well as somebody in between.
    default: return not_sure(evidence);
  }
}

}  // namespace

Finding judge_refused_certificate(const Evidence& evidence, Refused reason) {
  // Must come first: the two other ways read our server's certificate through this pointer, and
  // whether both are the same means something only when there is one.
  if (evidence.outside == nullptr) return judge_alone(evidence, reason);
  return evidence.is_same ? judge_same(evidence, reason) : judge_different(evidence, reason);
}

}  // namespace website_check
