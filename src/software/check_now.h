#pragma once

#include <atomic>

#include "shell/app.h"
#include "software/update_request.h"

namespace software {

/// What all checks share. Placed at the start.
struct SoftwareState {
  /// There is one check at a time.
  std::atomic<bool> checking = false;
};

/// What the page shows.
struct SoftwareView {
  std::optional<SoftwareCheck> check;
  /// The check that failed since.
  std::optional<SoftwareCheck> failed;
  bool checking = false;
  std::vector<UpdateRequest> updates;

  static constexpr auto fields = record::fields(
      record::field("check", &SoftwareView::check), record::field("failed", &SoftwareView::failed),
      record::field("checking", &SoftwareView::checking), record::field("updates", &SoftwareView::updates));
};
/// Fails when the store can't tell what people decided.
Result<SoftwareView> view(db::Database& store, const SoftwareState& state);

/// Looks at the installed programs, keeps what it finds, and tells the pages. Does nothing while another
/// check runs. Fails when the store can't keep it: the page would show an older one.
Result<> check_now(shell::App& app);

/// Keeps a check that failed beside the last one that could run.
Result<> keep(db::Database& store, const SoftwareCheck& check);

struct News {
  std::string title;
  std::string body;
};
/// What to notify of after a check: programs with a security update, at most once a day. `told` is when that
/// last happened, as it is stored.
std::optional<News> security_news(const SoftwareCheck& check, std::string_view told, times::Time now);

}  // namespace software
