#include "software/check_now.h"

#include <algorithm>

#include "base/hasher.h"
#include "base/logging.h"
#include "fleet/report_signal.h"
#include "shell/notify.h"
#include "software/update_requests.h"

namespace software {

namespace {

constexpr std::string_view kTold = "software_security_told";

/// Only the Windows edition can read how the installed programs stand.
SoftwareCheck look_at_programs() {
  return {.checked_at = times::rfc3339(times::now()), .unavailable = NotWindows{}};
}

void notify_of_security_updates(shell::App& app, db::Database& store, SoftwareCheck check) {
  const times::Time now = times::now();
  if (!mark_ignored(store, check.apps).ok()) return;  // better late than about what nobody wants to hear of
  const auto news = security_news(check, store.setting_or(kTold, ""), now);
  if (!news) return;
  notify::show_at(app, news->title, news->body, "/software");
  store.set_setting(kTold, times::rfc3339(now)).ignore();  // then it may be told again
}

}  // namespace

Result<SoftwareView> view(db::Database& store, const SoftwareState& state) {
  SoftwareView view{.check = read(store, "software_check"),
                    .failed = read(store, "software_check_failed"),
                    .checking = state.checking,
                    .updates = TRY(update_requests(store))};
  if (view.check) TRY(mark_ignored(store, view.check->apps));
  return view;
}

Result<> check_now(shell::App& app) {
  const auto state = app.find<SoftwareState>();
  const auto store = app.find<db::Database>();
  if (state->checking.exchange(true)) return {};
  const SoftwareCheck check = look_at_programs();
  state->checking = false;

  TRY(keep(*store, check));
  // Of the list of programs, which this edition can't read.
  store->set_setting("software_check_seen", hasher::sha256_bytes("")).ignore();
  forget_old_ignores(*store, check).ignore();  // the next check forgets them
  logging::warn("Software check did not answer: NotWindows");
  app.desktop().emit("software-checked", record::to_json(check));
  notify_of_security_updates(app, *store, check);
  // The company's console hears of it, where the person shares the programs with it.
  if (const auto signal = app.find<fleet::ReportSignal>()) signal->list_programs.raise();
  return {};
}

Result<> keep(db::Database& store, const SoftwareCheck& check) {
  const std::string written = record::write(check);
  if (check.unavailable && std::holds_alternative<Failed>(*check.unavailable))
    return store.set_setting("software_check_failed", written);
  TRY(store.set_setting("software_check", written));
  return store.set_setting("software_check_failed", "");
}

std::optional<News> security_news(const SoftwareCheck& check, std::string_view told, times::Time now) {
  const auto open = std::ranges::count_if(
      check.apps, [](const App& app) { return app.status == AppStatus::SecurityUpdate && !app.ignored; });
  if (open == 0 || check.unavailable) return std::nullopt;
  const auto last = times::parse_rfc3339(told);
  if (last && now - *last < std::chrono::days(1)) return std::nullopt;
  return News{
      open == 1 ? "1 app has a security update" : fmt::format("{} apps have a security update", open),
      "Open Software Updates in Quelvane to see which, and update them there or from the app itself."};
}

}  // namespace software
