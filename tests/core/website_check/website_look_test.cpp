/*
 * Checks what is gathered before a diagnosis. A small HTTP server plays the service: the test
 * changes its reply between questions, sends each through the real client and compares the
 * resulting view as one line of text. The other tests feed fixed text to the readers of the hosts
 * file, of addresses and of dates, without any server.
 */
#include <gmock/gmock.h>

#include "base/look_up.h"
#include "base/times.h"
#include "small_server.h"
#include "website_check/hosts_file.h"
#include "website_check/service_view.h"

namespace website_check {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Parts that are absent leave no trace, so "answered at 5" means that a reply came but told
// nothing usable about the website. Enum values appear as numbers, so reordering Fault or
// NotSeenOutside changes the expected texts.
std::string text_of(const ServiceView& view) {
  std::string text = view.answered ? "answered" : "";
  if (view.time) text += " at " + std::to_string(view.time->time_since_epoch().count());
  if (const auto* given = std::get_if<ServiceCertificate>(&view.outside))
    text += " seen " + given->sha256 + "," + given->issuer + "," + (given->until ? "until" : "") + "," +
            (given->fault ? std::to_string(static_cast<int>(*given->fault)) : "");
  else if (std::get<NotSeenOutside>(view.outside) != NotSeenOutside::NotAsked)
    text += " state " + std::to_string(static_cast<int>(std::get<NotSeenOutside>(view.outside)));
  for (const IpAddress& address : view.addresses) text += " " + address.text();
  return text;
}

TEST(WebsiteService, WhatItSaysIsReadAsFarAsItGoes) {
  // The server's reply reads both by reference, so they are declared before it and outlive it.
  std::string body, status = "200 OK";
  // The Date header is always 5 seconds after the epoch. A view "at 5" thus took its time from the
  // header, and one "at 9" from the body.
  SmallServer server([&](const std::string&) {
    return "HTTP/1.1 " + status +
           "\r\nDate: Thu, 01 Jan 1970 00:00:05 GMT\r\nContent-Length: " + std::to_string(body.size()) +
           "\r\n\r\n" + body;
  });
  const auto service = api::ApiClient::make(server.url(), {}).value();
  service->set_token("secret");
  const auto ask = [&](std::string answer) {
    body = std::move(answer);
    return text_of(ask_service_about(*service, "shop.example"));
  };
  // The hash is put in lower case, the unreadable address "x" is skipped, and the invisible space
  // around the issuer goes. 02:00:09+02:00 is 9 seconds after the epoch. A certificate without a
  // hash discards the body's time too, hence "at 5" despite its 9.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"data":{"state":"seen","certificate":{"sha256":"AB01"}}})", "answered at 5 seen ab01,,,"},
      {R"({"data":{"state":"seen","at":"1970-01-01T02:00:09+02:00","addresses":["2001:db8::1","x","192.0.2.7"],
          "certificate":{"sha256":"ab","until":"9999-12-31T23:59:59Z","issuer":" T\u200b ","problem":"expired"}}})",
       "answered at 9 seen ab,T,until,4 2001:db8::1 192.0.2.7"},
      {R"({"data":{"state":"seen","certificate":null}})", "answered at 5"},
      {R"({"data":{"state":"SEEN","at":"today"}})", "answered at 5"},
      {R"({"data":{"state":"private"}})", "answered at 5 state 1"},
      {R"({"data":{"state":"seen","at":"1970-01-01T00:00:09Z","certificate":{}}})", "answered at 5"},
      {R"({"data":null})", "answered at 5"},
      {"<html>", "answered at 5"},
  };
  for (const auto& [answer, expected] : cases) EXPECT_EQ(ask(answer), expected) << answer;
  status = "404 Not Found";
  // The same body gave a certificate before; with status 404 only the header's time is used.
  EXPECT_EQ(ask(cases[0].first), "answered at 5");
  EXPECT_THAT(server.requests().front(), HasSubstr("Authorization: Bearer secret"));
  EXPECT_THAT(server.requests().front(), HasSubstr(R"({"host":"shop.example"})"));

  // Without a host only the service's clock is asked for, and the token must not be sent along.
  EXPECT_EQ(text_of(ask_service_about(*service, std::nullopt)), "answered at 5");
  EXPECT_THAT(server.requests().back(), HasSubstr("GET /up "));
  EXPECT_THAT(server.requests().back(), Not(HasSubstr("secret")));
}

TEST(WebsiteNames, TheFirstFittingLineOfTheHostsFileCounts) {
  // The first line is a comment and the second begins with no address. The third fits despite
  // capitals, trailing dots and a comment right behind the name, and wins over the fourth.
  constexpr std::string_view kHosts =
      "# 1.1.1.1 shop.example\nshop.example 1.1.1.2\r\n1.1.1.3\t a.example  Shop.Example..#x\r\n::1 "
      "shop.example";
  EXPECT_EQ(find_in_hosts(kHosts, "shop.example"), IpAddress::parse("1.1.1.3"));
  EXPECT_EQ(find_in_hosts(kHosts, "example"), std::nullopt);
  EXPECT_THAT(look_up("2001:db8::1", {}).value(), ElementsAre(*IpAddress::parse("2001:db8::1")));
}

TEST(Addresses, PrivateOnesAreKnown) {
  // Several stand at the edge of their range, such as 172.31 and febf. An IPv4 address inside an
  // IPv6 one is judged as IPv4.
  for (const char* text : {"10.0.0.1", "172.31.0.1", "192.168.0.1", "127.9.9.9", "169.254.0.1", "100.127.0.1",
                           "0.0.0.0", "::", "::1", "fd00::1", "febf::1", "::ffff:10.0.0.1"})
    EXPECT_TRUE(IpAddress::parse(text)->is_private()) << text;
  // Neighbours just outside those ranges; of 0.0.0.x and ::x only the exact addresses above count.
  for (const char* text : {"172.32.0.1", "100.128.0.1", "0.0.0.1", "192.169.0.1", "2001:db8::1", "fec0::1",
                           "::2", "::ffff:8.8.8.8"})
    EXPECT_FALSE(IpAddress::parse(text)->is_private()) << text;
}

TEST(Times, HeadersAndFarYearsAreRead) {
  // The weekday may be missing, and the zone is subtracted: 08:49:37 +0130 is 07:19:37 UTC.
  const std::pair<const char*, const char*> cases[] = {
      {"Sun, 06 Nov 1994 08:49:37 GMT", "1994-11-06T08:49:37Z"},
      {"6 nov 1994 08:49:37 +0130", "1994-11-06T07:19:37Z"},
      {"Fri, 31 Dec 9999 23:59:59 GMT", "9999-12-31T23:59:59Z"},
  };
  for (const auto& [header, time] : cases)
    EXPECT_EQ(times::parse_http_date(header), times::parse_rfc3339_seconds(time).value()) << header;
  for (const char* text : {"", "Sun,", "1994-11-06T08:49:37Z", "Sun, 31 Feb 1994 08:49:37 GMT",
                           "06 Nov 1994 08:49:37", "06 Nov 1994 08:49:37 GMT x", "6"})
    EXPECT_EQ(times::parse_http_date(text), std::nullopt) << text;
  // The year that parse_rfc3339_seconds reads above is refused here, so far dates need that
  // function.
  EXPECT_EQ(times::parse_rfc3339("9999-12-31T23:59:59Z"), std::nullopt);
}

}  // namespace

}  // namespace website_check
