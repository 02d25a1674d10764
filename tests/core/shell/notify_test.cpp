/*
 * Checks which pages a request from outside may open and whether a notification reaches a window.
 * The page tests are plain tables of text in and text out; the last test replaces the windowless
 * desktop by one that drops notifications, and asks for a hand-over on a second thread.
 */
#include "shell/notify.h"

#include <future>
#include <gtest/gtest.h>

#include "shell/app.h"
#include "shell/windowless/windowless_desktop.h"

namespace {

TEST(PageFromArguments, OnlyAllowedPagesOpenFromOutside) {
  // An identifier behind "/threat/" may have 64 characters; the last case adds one and is refused.
  const std::string longest(64, 'a');
  for (const auto& [request, page] : std::vector<std::pair<std::string, std::string>>{
           {"", "/"},
           {"///", "/"},
           {"/scan///", "/scan"},
           {"/Scan", ""},
           {"scan", ""},
           {"/software", ""},
           {"/threat/", ""},
           {"/threat/a-B_9/", "/threat/a-B_9"},
           {"/threat/a.b", ""},
           {"/threat/" + longest, "/threat/" + longest},
           {"/threat/" + longest + "a", ""},
       }) {
    // An empty page in the table stands for a refusal, since an allowed page has at least its "/".
    EXPECT_EQ(notify::allowed_page(request).value_or(""), page) << request;
  }
}

TEST(PageFromArguments, TheFirstAllowedRequestCounts) {
  const auto page = [](std::vector<std::string> arguments) {
    return notify::page_from_args("quelvane.desktop", arguments).value_or("none");
  };
  // "/usage" is no allowed page, so the search goes on to the third argument, whose scheme and
  // "OPEN" match in capitals too.
  EXPECT_EQ(page({"/usr/bin/quelvane", "quelvane.desktop:open/usage", "QUELVANE.Desktop:OPEN/privacy"}),
            "/privacy");
  EXPECT_EQ(page({"quelvane.desktop:open"}), "/");
  EXPECT_EQ(page({"quelvane.desktop://open/scan", "quelvane", "/scan"}), "none");
}

/// A window that is gone: what it is asked to show, it forgets.
struct ForgetfulDesktop : shell::WindowlessDesktop {
  // Drops the callback uncalled along with the notification, so `hand_over` has to give false
  // without it.
  void notify(shell::Notification, std::function<void()>) override {}
};

TEST(Notify, WhatTheWindowNeverTookIsNotHandedOver) {
  shell::App app({}, {}, {}, std::make_unique<ForgetfulDesktop>());
  auto handed_over = std::async(std::launch::async, [&] {
    return notify::hand_over(app, {"Title", "Text"});
  });
  ASSERT_EQ(handed_over.wait_for(std::chrono::seconds(10)), std::future_status::ready);
  EXPECT_FALSE(handed_over.get());
}

}  // namespace
