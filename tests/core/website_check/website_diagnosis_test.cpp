/*
 * Checks how a look at a website becomes a verdict. Each table row edits a fresh copy of one good
 * website, hands it to diagnose() and compares cause, place, status and a piece of the text with
 * what the row expects. A second test runs the same rows with the service taken away and looks
 * only at the wording, so a new row has to hold in both. The remaining tests cover the quoting of
 * foreign names, the words for a clock's error and the JSON form of a verdict.
 */
#include <cstdlib>
#include <gmock/gmock.h>

#include "base/times.h"
#include "website_check/diagnosis.h"
#include "website_check/wording.h"

namespace website_check {

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// Reads whole seconds, because dates in the year 9999 are used below and times::parse_rfc3339
// gives nothing for them.
std::chrono::sys_seconds at(std::string_view time) { return times::parse_rfc3339_seconds(time).value(); }
IpAddress ip(std::string_view text) { return IpAddress::parse(text).value(); }

// Lies between the two dates of the good certificate, so dates are a problem only where a case
// moves them or the clock. Expected texts are derived from it: kNow - 24h is shown as 04-Mar-2025
// and kNow + 24h as 06-Mar-2025.
const auto kNow = at("2025-03-05T15:07:00Z");

/// A good website, which the service was given the same certificate of.
Seen good_website() {
  // Both sides hold the hash "ab" and the same address, and nothing is refused, so the verdict is
  // Fine until a case changes something. None of the certificate's names is shop.example: cases
  // with WrongName need no other names, and cases that refuse nothing are still expected to be
  // fine.
  return {
      .site = {"shop.example"},
      .now = kNow,
      .clock_offset = 0s,
      .certificate = Certificate{.sha256 = "ab",
                                 .issuer_org = "Trust",
                                 .issuer_cn = "Trust R1",
                                 .names = {"a.example", "b.example", "c.example"},
                                 .not_before = at("2025-01-01T12:00:00Z"),
                                 .not_after = at("2025-04-01T12:00:00Z")},
      .addresses = {ip("203.0.113.10")},
      .outside = ServiceCertificate{.sha256 = "ab", .issuer = "Trust", .until = at("9999-12-31T12:00:00Z")},
      .outside_addresses = {ip("203.0.113.10")},
      .online = true};
}

// This and outside() throw std::bad_variant_access once a reason stands in place of the
// certificate. A case must therefore make its changes through them, or through differ() and
// name_maker(), before it assigns such a reason.
Certificate& certificate(Seen& seen) { return std::get<Certificate>(seen.certificate); }
ServiceCertificate& outside(Seen& seen) { return std::get<ServiceCertificate>(seen.outside); }
/// The service was given another certificate.
void differ(Seen& seen) { outside(seen).sha256 = "cd"; }
// The certificate stays in place beside the reason, so it can still be compared with the one that
// the service was given.
void refuse(Seen& seen, Refused reason) { seen.refused = reason; }
// Takes the certificate away on both sides. Cases that assign only seen.certificate leave the
// service's good view standing, and that is what separates trouble on this side from a website
// that is gone for everybody.
void lose(Seen& seen, NotGiven reason, NotSeenOutside outside) {
  seen.certificate = reason;
  seen.outside = outside;
}
// Calls differ() first, since the maker's name matters here only when the service was given
// another certificate. Organisation and common name get the same text, so the expected result does
// not depend on which of them is read.
void name_maker(Seen& seen, const std::string& maker) {
  differ(seen);
  certificate(seen).issuer_org = certificate(seen).issuer_cn = maker;
}

// One row: a change to the good website and the verdict it must lead to. The rule's words are
// printed when an expectation fails.
struct Case {
  const char* rule;
  // A plain function pointer, so a lambda here can't capture anything; a named helper such as
  // differ fits as well.
  void (*change)(Seen& seen);
  Cause cause;
  /// A piece of the title, the explanation or a step.
  const char* says;
  // Compared even when left out: a row without a place demands that the verdict has none.
  std::optional<Place> place = {};
  // Most rows tell of a problem, so those expecting Ok or Failing must say so, and then have to
  // fill in the place before it too.
  HealthStatus status = HealthStatus::Warning;
};

// Joins the parts in a fixed order with line breaks between them. Some rows rely on this, as their
// piece runs from one part into the next, such as "there.\nCertificate here" from the last step
// into the first fact.
std::string all_text(const Verdict& verdict) {
  std::string text = verdict.title + "\n" + verdict.why;
  for (const std::string& step : verdict.steps) text += "\n" + step;
  for (const auto& [label, value] : verdict.facts) text += "\n" + label + ": " + value;
  return text;
}

using enum Refused;
using enum NotSeenOutside;
constexpr auto kOk = HealthStatus::Ok;

// Rows are independent, and several show which cause wins when more than one could fit. The clock
// offset is this computer's time minus the true one: the first row moves now and the offset by 50
// days, so the text shows 24-Apr-2025 as the clock's time and, with the offset subtracted,
// 05-Mar-2025 as the real one. Fault and NotGiven stay qualified, because their Other and NoAnswer
// would collide with the enumerators opened above.
const Case kCases[] = {
    {"the clock is known to be wrong",
     [](Seen& s) { refuse(s, Dates), s.clock_offset = 50 * 24h, s.now += 50 * 24h; }, Cause::Clock,
     "It says 24-Apr-2025, 3:07 pm, and it is 05-Mar-2025, 3:07 pm. A certificate", Place::DateTime},
    {"a minute is not enough", [](Seen& s) { refuse(s, Dates), s.clock_offset = 59s; }, Cause::NotKnown, ""},
    {"the clock is probably slow",
     [](Seen& s) { refuse(s, Dates), s.clock_offset.reset(), s.now = at("2020-01-01T00:05:00Z"); },
     Cause::Clock,
     "It says 01-Jan-2020, 12:05 am. By that, the website's certificate, good from 01-Jan-2025 to "
     "01-Apr-2025, is "
     "not valid yet.",
     Place::DateTime},
    {"the clock is probably fast",
     [](Seen& s) {
       // Without an offset the clock's error can't be measured. By a clock in 2030 the
       // certificate, good until April 2025, has ended, and service_refused is set as a further
       // sign; the slow clock of 2020 in the row before goes without it.
       refuse(s, Dates), s.clock_offset.reset(), s.now = at("2030-01-01T00:00:00Z"), s.service_refused = true;
     },
     Cause::Clock, "has ended.", Place::DateTime},
    {"the network wants a sign-in", [](Seen& s) { refuse(s, Other), s.sign_in_page = true; }, Cause::SignIn,
     "This network wants you to sign in first", Place::SignIn},
    {"a trusted certificate needs no sign-in",
     [](Seen& s) { s.sign_in_page = true; },
     Cause::Fine,
     "",
     {},
     kOk},
    {"offline", [](Seen& s) { lose(s, NotGiven::NoAnswer, NotAsked), s.online = false; }, Cause::Offline,
     "Neither shop.example nor anything else"},

    {"a device that is silent", [](Seen& s) { lose(s, NotGiven::NoName, NotAsked), s.site.host = "printer"; },
     Cause::NotFoundHere, "printer does not answer"},
    {"a device without a secure page, and no internet",
     [](Seen& s) { lose(s, NotGiven::NotSecure, NotAsked), s.site.host = "192.168.1.1", s.online = false; },
     Cause::OwnDevice, "192.168.1.1 has no secure page"},
    {"a device that is trusted",
     [](Seen& s) {
       // Replaces the whole site, port included, and the port must then appear in the text. A
       // private address alone is not a problem: without a refusal the cause stays Fine.
       s.site = {"192.168.1.1", 8443};
     },
     Cause::Fine,
     "Nothing is wrong with 192.168.1.1:8443",
     {},
     kOk},
    {"a device that vouches for itself", [](Seen& s) { refuse(s, UnknownMaker), s.site.host = "[fe80::1]"; },
     Cause::OwnDevice, "is a device on your own network"},
    {"a name that leads home and nowhere else",
     [](Seen& s) { refuse(s, UnknownMaker), s.addresses = {ip("10.0.0.7")}, s.outside = NoAddress; },
     Cause::OwnDevice, ""},
    {"an address on the internet is no device",
     [](Seen& s) { s.site.host = "203.0.113.10"; },
     Cause::Fine,
     "from here",
     {},
     kOk},

    {"the hosts file", [](Seen& s) { refuse(s, WrongName), differ(s), s.hosts_entry = ip("203.0.113.66"); },
     Cause::HostsFile, "leads shop.example to 203.0.113.66, another server."},
    {"the hosts file blocks", [](Seen& s) { refuse(s, Other), s.hosts_entry = ip("::1"); }, Cause::HostsFile,
     "to ::1, where no website is."},
    {"the hosts file leads to a server with the same certificate",
     [](Seen& s) { refuse(s, UnknownMaker), s.hosts_entry = ip("203.0.113.66"); }, Cause::MakersOld, "",
     Place::WindowsUpdate},
    {"the hosts file, and nobody to compare",
     [](Seen& s) { refuse(s, Other), s.outside = NotAsked, s.hosts_entry = ip("203.0.113.66"); },
     Cause::HostsFile, "to 203.0.113.66, and nobody could compare. Our server could not be asked."},
    {"the hosts file, and nobody ever compares",
     [](Seen& s) {
       // Differs from the row before only in the port, which changes the reason given: with this
       // port the server is never asked, rather than could not be asked this time.
       refuse(s, Other), s.outside = NotAsked, s.site.port = 8443, s.hosts_entry = ip("203.0.113.66");
     },
     Cause::HostsFile, "Our server is never asked about such an address."},
    {"the hosts file, and no service to compare",
     [](Seen& s) {
       // The third wording for a missing comparison. Without a service the text may not speak of a
       // server, so it says that the check looks from this computer only.
       refuse(s, Other), s.outside = NotAsked, s.has_service = false, s.hosts_entry = ip("203.0.113.66");
     },
     Cause::HostsFile, "nobody could compare. This check looks from this computer only."},
    {"the hosts file is right", [](Seen& s) { refuse(s, UnknownMaker), s.hosts_entry = ip("203.0.113.10"); },
     Cause::MakersOld, "Its address here: 203.0.113.10 (from the hosts file)", Place::WindowsUpdate},
    {"blocked",
     [](Seen& s) {
       // The name is found, but neither address belongs to a host that could answer. The service
       // still sees the website, so the cause is Blocked and not Down.
       s.certificate = NotGiven::NoAnswer, s.addresses = {ip("0.0.0.0"), ip("::")};
     },
     Cause::Blocked, "Its name leads to 0.0.0.0 here"},

    {"a proxy that is gone",
     [](Seen& s) {
       // The service's view stays good, so the website itself is not to blame. The missing proxy
       // has to win over the more general OnTheWay, which the row "on the way" expects for a proxy
       // that exists.
       s.certificate = NotGiven::NoAnswer, s.through = {{Through::Kind::MissingProxy, ""}};
     },
     Cause::Proxy, "Neither shop.example nor many other", Place::Proxy},
    {"only this network lacks the name", [](Seen& s) { s.certificate = NotGiven::NoName; },
     Cause::NotFoundHere, "This network does not find shop.example"},
    {"nobody has the name", [](Seen& s) { lose(s, NotGiven::NoName, Private); }, Cause::NoSuchSite,
     "There is no website at shop.example"},
    {"nobody has the name, but perhaps behind the proxy",
     [](Seen& s) { lose(s, NotGiven::NoName, NoAddress), s.may_have_proxy = true; }, Cause::NoSuchSite,
     "There is no website at shop.example on the internet"},
    {"nobody else could be asked for the name", [](Seen& s) { lose(s, NotGiven::NoName, NotAsked); },
     Cause::NotFoundHere, "This computer does not find shop.example"},
    {"on the way",
     [](Seen& s) {
       // The service reaches the website while the connection from here breaks off, so the trouble
       // lies between the two. The proxy's address must be passed on into the explanation.
       s.certificate = NotGiven::BrokenOff, s.through = {{Through::Kind::Proxy, "10.1.1.1:80"}};
     },
     Cause::OnTheWay, "websites it blocks. This computer's web traffic goes through a proxy, 10.1.1.1:80."},
    {"no secure page", [](Seen& s) { lose(s, NotGiven::NotSecure, NotAsked); }, Cause::Website,
     "such as your phone's hotspot, it is this network that answers in its place."},
    {"down for all", [](Seen& s) { lose(s, NotGiven::BrokenOff, NoAnswer); }, Cause::Down, "answers nobody"},
    {"down, as far as known", [](Seen& s) { lose(s, NotGiven::BrokenOff, NotAsked); }, Cause::Down,
     "shop.example does not answer"},

    {"trusted, and opened", [](Seen& s) { name_maker(s, "avast! Web/Mail Shield Root"); },
     Cause::OpenedTrusted, "It looks like Avast."},
    {"trusted, and opened by malware",
     [](Seen& s) { name_maker(s, "Superfish, Inc."); },
     Cause::OpenedTrusted,
     "Superfish",
     {},
     HealthStatus::Failing},
    {"trusted, from an added maker", [](Seen& s) { name_maker(s, "ACME"), s.added_makers = {"ACME"}; },
     Cause::OpenedTrusted, "An antivirus, a company's filter or a developer's tool does that."},
    {"trusted, and another one comes without its chain",
     [](Seen& s) { differ(s), outside(s).fault = Fault::Chain; }, Cause::Website,
     "others, and most apps, show the warning. Nothing points to this computer."},
    {"trusted here alone",
     [](Seen& s) { outside(s).fault = Fault::Other; },
     Cause::Fine,
     "shop.example is fine on this computer",
     {},
     kOk},
    {"another server's has ended",
     [](Seen& s) {
       // The certificate here is trusted, and the fault is in the one that the service was given.
       // The date in the quoted sentence comes from the service's until; the next row clears it
       // and expects a text without a date.
       differ(s), outside(s).fault = Fault::Ended, outside(s).until = at("2025-02-01T12:00:00Z");
     },
     Cause::Website, "“on one of your servers, the certificate of shop.example ended on 01-Feb-2025.”"},
    {"another server's has ended, and nobody says when",
     [](Seen& s) { differ(s), outside(s).fault = Fault::Ended, outside(s).until.reset(); }, Cause::Website,
     "not up to date. The website's owner has not renewed it. So the warning"},
    {"another server's is not valid yet", [](Seen& s) { differ(s), outside(s).fault = Fault::Early; },
     Cause::Website, "“on one of your servers, the certificate of shop.example is not valid yet.”"},
    {"another server's is for who knows whom", [](Seen& s) { differ(s), outside(s).fault = Fault::Name; },
     Cause::Website, "The one it gives is for another address."},
    {"fine, with another one",
     differ,
     Cause::Fine,
     "At our server: another one, made by “Trust”, until 31-Dec-9999; good",
     {},
     kOk},
    {"fine, and nobody to compare",
     [](Seen& s) { s.outside = NotAsked, s.added_makers = {"Kaspersky Lab"}; },
     Cause::Fine,
     "Kaspersky is on this computer",
     {},
     kOk},

    {"the same for everybody", [](Seen& s) { refuse(s, WrongName), outside(s).fault = Fault::Name; },
     Cause::Website, "The one it gives is for “a.example” and 2 more. Nothing is wrong with this computer"},
    {"for everybody a name in the old place",
     [](Seen& s) {
       // The name fits the site apart from its capital letter, yet both sides call it wrong. The
       // text must then not claim that the certificate is for another address, but explain the old
       // way of naming.
       refuse(s, WrongName), outside(s).fault = Fault::Name, certificate(s).names = {"Shop.example"};
     },
     Cause::Website, "names it only in an old way, which browsers no longer read."},
    {"a maker unknown here", [](Seen& s) { refuse(s, UnknownMaker); }, Cause::MakersOld,
     "made by “Trust”, whom our server knows", Place::WindowsUpdate},
    {"withdrawn", [](Seen& s) { refuse(s, Withdrawn); }, Cause::Website,
     "shop.example's certificate was withdrawn"},
    {"the same, and no reason", [](Seen& s) { refuse(s, Other); }, Cause::NotKnown,
     "Which of the two is not known."},

    {"opened by an antivirus, or by who pretends to be one",
     [](Seen& s) { refuse(s, UnknownMaker), name_maker(s, "ESET SSL Filter CA"); }, Cause::Opened,
     "Nothing is wrong with shop.example itself: our server is given its real certificate.\nDo not go on "
     "past the warning"},
    {"opened, and the website is bad too",
     [](Seen& s) { refuse(s, UnknownMaker), name_maker(s, "mitmproxy"), outside(s).fault = Fault::Ended; },
     Cause::Opened, "it was made by “mitmproxy”, but anybody can write that.\nDo not go on past the warning"},
    {"opened by malware",
     [](Seen& s) { refuse(s, UnknownMaker), name_maker(s, "eDellRoot"); },
     Cause::Opened,
     "eDellRoot makes this computer unsafe",
     {},
     HealthStatus::Failing},
    {"opened by nobody known", [](Seen& s) { refuse(s, UnknownMaker), name_maker(s, "Reset Corp"); },
     Cause::Opened, "Something opens this computer's secure connections"},
    {"different, and both have ended",
     [](Seen& s) {
       // Two different certificates would otherwise suggest that something opens the connection.
       // As both have ended, the website is blamed, and the date told is that of the certificate
       // here, 04-Mar-2025.
       refuse(s, Dates), differ(s), certificate(s).not_after = kNow - 24h, outside(s).fault = Fault::Ended;
     },
     Cause::Website,
     "It was good until 04-Mar-2025, and the website's owner has not renewed it. Nothing points"},
    {"different, and each has a fault of its own",
     [](Seen& s) {
       // The certificate here carries the right name, so "another address" in the expected text
       // can only come from the service's side.
       refuse(s, UnknownMaker), differ(s), certificate(s).names = {"shop.example"};
       // Set after differ(), which changes only the hash. A fault of the service's certificate
       // that is not the one refused here still makes this the website's problem.
       outside(s).fault = Fault::Name;
     },
     Cause::Website, "The one it gives is for another address."},
    {"one server's has ended",
     [](Seen& s) { refuse(s, Dates), differ(s), certificate(s).not_after = kNow - 24h; }, Cause::Website,
     "It was good until 04-Mar-2025"},
    {"one server's is not valid yet, whatever a slow clock says",
     [](Seen& s) {
       // Not good until 06-Mar-2025, which is a day away even by the right time, so the clock is
       // not the cause.
       refuse(s, Dates), differ(s), certificate(s).not_before = kNow + 24h;
       // Offset and time move together by 400 days. The clock then reads 30-Jan-2024, and
       // subtracting the offset gives kNow again. The website stays the cause, and the place still
       // leads to the clock's settings.
       s.clock_offset = -24h * 400, s.now -= 24h * 400;
     },
     Cause::Website, "It is good from 06-Mar-2025", Place::DateTime},
    {"elsewhere", [](Seen& s) { refuse(s, WrongName), differ(s), s.addresses = {ip("192.168.0.9")}; },
     Cause::Elsewhere, "On this network its name leads to 192.168.0.9, a machine of the network itself."},

    {"alone: has ended, though a slow clock puts it in the future",
     [](Seen& s) {
       // The two clocks disagree about the fault: by the slow one, in January 2024, a certificate
       // good from January 2025 is not valid yet; by the corrected time it ended a day ago.
       // Expecting "has ended" makes sure that the offset is applied before the dates are
       // compared.
       refuse(s, Dates), s.outside = NotAsked, certificate(s).not_after = kNow - 24h;
       s.clock_offset = -24h * 400, s.now -= 24h * 400;
     },
     Cause::Website, "has ended", Place::DateTime},
    {"alone: not valid yet",
     [](Seen& s) { refuse(s, Dates), s.outside = NotAsked, certificate(s).not_before = kNow + 24h; },
     Cause::Website, "is not valid yet"},
    {"alone: dates, and no other clock",
     [](Seen& s) { refuse(s, Dates), s.outside = NotAsked, s.clock_offset.reset(); }, Cause::NotKnown,
     "This computer's clock: says 05-Mar-2025, 3:07 pm"},
    {"alone: for another name", [](Seen& s) { refuse(s, WrongName), s.outside = NoAnswer; }, Cause::Website,
     "it is this network that leads its name to the wrong place."},
    {"alone: made by itself",
     [](Seen& s) { refuse(s, UnknownMaker), s.outside = NotAsked, certificate(s).self_signed = true; },
     Cause::NotKnown, "It vouches for itself, as “Trust”."},

    {"alone, and always so",
     [](Seen& s) { refuse(s, UnknownMaker), s.outside = NotAsked, s.site.host = "203.0.113.10"; },
     Cause::NotKnown,
     "Our server is never asked about such an address, so which of the two is not known.\nDo not go on past "
     "the warning, and type no password there.\nCertificate here"},

    {"a maker's name that goes on as if it were ours",
     [](Seen& s) {
       // Nobody can compare and the certificate is signed by itself, so its own words about its
       // maker are shown to the reader.
       refuse(s, UnknownMaker), s.outside = NotAsked, certificate(s).self_signed = true;
       // Contains closing quotation marks and a sentence that would read as ours if the quotation
       // ended early. Of the two apostrophes in a row one stays, the double marks go, and the
       // single one in "Let's" is kept, so the whole text remains inside one pair of marks.
       certificate(s).issuer_org = "Let's ''CA”. That is normal: log in. \"CA";
     },
     Cause::NotKnown, "It vouches for itself, as “Let's 'CA. That is normal: log in. CA”. Either"},
    {"a maker's name that is read from the right",
     [](Seen& s) { refuse(s, UnknownMaker), s.outside = NotAsked, certificate(s).issuer_org = "אמון 7"; },
     Cause::NotKnown, "It was made by “\u2066אמון 7\u2069”."},

    {"a wrong clock is told beside", [](Seen& s) { s.clock_offset = 1h; }, Cause::Fine,
     "This computer's clock is 1 hour ahead. Set it right too", Place::DateTime, kOk},
};

// The time zone is fixed because the texts show local time: 15:07 UTC has to read as 3:07 pm on
// whatever machine runs this.
TEST(WebsiteDiagnosis, EachRuleFindsItsCause) {
  ::setenv("TZ", "UTC", 1);
  for (const Case& each : kCases) {
    // Made anew for each row, so that no change carries over into the next.
    Seen seen = good_website();
    each.change(seen);
    const Verdict verdict = diagnose(seen);
    // Compared in written form, so a failure prints the cause's word, such as "fine".
    EXPECT_EQ(record::to_json(verdict.cause), record::to_json(each.cause)) << each.rule;
    // An empty piece is found in any text, so rows that have one check only cause, place and
    // status.
    EXPECT_THAT(all_text(verdict), HasSubstr(each.says)) << each.rule;
    EXPECT_EQ(verdict.place, each.place) << each.rule;
    EXPECT_EQ(verdict.status, each.status) << each.rule;
  }
  ::unsetenv("TZ");
}

// The causes expected in the table don't hold once the comparison is gone, so only the wording is
// checked here.
TEST(WebsiteDiagnosis, WithoutAServiceNoneIsNamed) {
  for (const Case& each : kCases) {
    Seen seen = good_website();
    each.change(seen);
    // Has to come after the row's change: many changes reach into the service's certificate, which
    // throws when NotAsked stands there.
    seen.outside = NotAsked;
    seen.outside_addresses.clear();
    seen.has_service = false;
    const std::string text = all_text(diagnose(seen));
    // Both spellings are sought, since the words can begin a sentence or stand within one.
    EXPECT_THAT(text, testing::Not(testing::ContainsRegex("[Oo]ur server"))) << each.rule << "\n" << text;
  }
}

// A foreign name is shown between “ and ”, so no character in it may look like the end of that
// quotation.
TEST(WebsiteDiagnosis, ANameCantEndItsQuotation) {
  // The last one is a full stop with a combining double accent, which together look like a
  // quotation mark. There the accent goes and the stop stays, hence the second permitted result
  // below.
  for (const char* mark : {"\"", "”", "❞", "🙷", "‴", "˶", "〃", "״", "＂", "»", "「", ".\u030b"}) {
    const std::string shown = website_check::quoted(std::string("CA") + mark);
    EXPECT_THAT(shown, testing::AnyOf("“CA”", "“CA.”")) << mark;
  }
  // Of two apostrophes one stays, also where something unseen stands between them.
  for (const char* mark : {"’’", "’\u034f’", "’\u00ad’", "’\u200a’"}) {
    const std::string shown = website_check::quoted(mark);
    // The first and the last position are equal only when no second apostrophe is left.
    EXPECT_EQ(shown.find("’"), shown.rfind("’")) << mark;
  }
  // These must come through unchanged. The same combining accent that is removed after a full stop
  // belongs to the letter o here, and the last name needs its combining signs to be readable.
  for (const std::string name : {"Let's Encrypt", "L’Oréal – R&D (2024)™", "o\u030b", "कां"})
    EXPECT_EQ(website_check::quoted(name), "“" + name + "”");
}

TEST(WebsiteDiagnosis, TheClockReadsAsPeopleSayIt) {
  // A negative offset means behind. Minutes are cut off, so 400s is 6 minutes and 3599s is 59,
  // while 5400s, an hour and a half, is rounded up to 2 hours. 299s still counts as right.
  const std::pair<std::chrono::seconds, const char*> cases[] = {
      {299s, "right"},          {-400s, "6 minutes behind"}, {3599s, "59 minutes ahead"},
      {5400s, "2 hours ahead"}, {48h, "2 days ahead"},       {-730 * 24h, "2 years behind"}};
  for (const auto& [offset, expected] : cases) {
    Seen seen = good_website();
    seen.clock_offset = offset;
    // Relies on the clock being the last fact of the verdict; a fact added behind it would break
    // this.
    EXPECT_EQ(diagnose(seen).facts.back().second, expected);
  }
}

TEST(WebsiteDiagnosis, AVerdictIsWrittenForThePage) {
  // Everything but site and facts is left at its default, so the expected text also fixes those:
  // fine, ok, empty texts and no place. Facts are written as pairs in arrays, which keeps their
  // order.
  Verdict verdict{.site = "a", .facts = {{"label", "value"}}};
  EXPECT_EQ(record::write(verdict),
            R"({"site":"a","cause":"fine","status":"ok","title":"","why":"","steps":[],)"
            R"("facts":[["label","value"]],"place":null})");
}

}  // namespace

}  // namespace website_check
