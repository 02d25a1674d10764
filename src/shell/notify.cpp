/*
 * Decides which page a launch argument may open, keeps the chosen one until it is taken, and sends
 * notifications to the desktop. page_from_args() strips the prefix and leaves the judgement to
 * allowed_page(), while remember_page() and take_pending_page() fill and empty the shared slot.
 * show_at() does not wait for an outcome; hand_over() does.
 */
#include "shell/notify.h"

#include <algorithm>
#include <array>
#include <future>

#include "base/text.h"

namespace notify {

namespace {

// Written without a closing slash, because allowed_page() strips those before it compares.
constexpr std::array kPages = {"/scan",      "/health",     "/privacy",     "/settings",      "/watching",
                               "/whats-new", "/quarantine", "/performance", "/web-protection"};

// Takes 1 to 64 characters from a narrow set, so no further slash, dot or query can follow
// "/threat/".
bool is_threat_id(std::string_view id) {
  constexpr std::size_t kLongest = 64;
  return !id.empty() && id.size() <= kLongest && std::all_of(id.begin(), id.end(), [](char c) {
    return text::is_ascii_letter_or_digit(c) || c == '-' || c == '_';
  });
}

}  // namespace

std::optional<std::string> allowed_page(std::string_view request) {
  constexpr std::string_view kThreat = "/threat/";
  // "/scan//" becomes "/scan". With nothing but slashes the search gives npos, and npos + 1 is 0,
  // so "/" and an empty request both end as "/".
  request = request.substr(0, request.find_last_not_of('/') + 1);
  if (request.empty()) return "/";
  const bool known = std::find(kPages.begin(), kPages.end(), request) != kPages.end();
  const bool threat = request.starts_with(kThreat) && is_threat_id(request.substr(kThreat.size()));
  return known || threat ? std::optional<std::string>(request) : std::nullopt;
}

std::optional<std::string> page_from_args(std::string_view identifier,
                                          const std::vector<std::string>& arguments) {
  const std::string prefix = std::string(identifier) + ":open";
  for (const std::string_view argument : arguments) {
    // An argument shorter than the prefix yields a shorter piece and does not match. A matching
    // one with a refused page does not end the search.
    if (!text::same_ignoring_case(argument.substr(0, prefix.size()), prefix)) continue;
    if (auto page = allowed_page(argument.substr(prefix.size()))) return page;
  }
  return std::nullopt;
}

// A newer page replaces one still waiting. Where no PendingPage was placed, the page is dropped.
void remember_page(shell::App& app, std::string page) {
  const auto pending = app.find<PendingPage>();
  if (pending == nullptr) return;
  auto held = pending->page.lock();
  if (held.ok()) **held = std::move(page);
}

std::optional<std::string> take_pending_page(PendingPage& pending) {
  // Reads and empties the slot under one lock, so a page is handed out once.
  auto held = pending.page.lock();
  return held.ok() ? std::exchange(**held, std::nullopt) : std::nullopt;
}

void show_at(shell::App& app, const std::string& title, const std::string& body, const std::string& page) {
  app.desktop().notify({title, body, page});
}

bool hand_over(shell::App& app, const shell::Notification& notification) {
  // Whoever drops the call breaks the promise, which ends the wait too.
  auto handed_over = std::make_shared<std::promise<bool>>();
  std::future<bool> done = handed_over->get_future();
  // The promise is moved, not copied: a reference left in this function would keep it alive, and
  // done.get() would wait forever if the call were dropped.
  app.desktop().notify(notification,
                       [handed_over = std::move(handed_over)] { handed_over->set_value(true); });
  try {
    return done.get();
  } catch (const std::future_error&) {
    return false;
  }
}

void add_commands(shell::Commands& commands) {
  commands.add("take_pending_page", [](Shared<PendingPage> pending) { return take_pending_page(*pending); });
  commands.add(
      "show_notification",
      [](shell::App& app, Arg<"title", std::string> title, Arg<"body", std::string> body,
         Arg<"page", std::optional<std::string>> page) { show_at(app, title, body, page->value_or("")); });
}

}  // namespace notify
