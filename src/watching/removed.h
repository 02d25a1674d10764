#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "watching/saved_changes.h"
#include "watching/watch_report.h"

namespace watching {

/// One removed item as the page lists it.
struct RemovedView {
  std::string id;
  LeftoverKind kind = LeftoverKind::Startup;
  std::string title;
  std::string detail;
  std::string removed_at;
  /// How it can be put back.
  Removal undo;
  /// It could still watch this computer then.
  bool watching = false;

  static constexpr auto fields = record::fields(
      record::field("id", &RemovedView::id), record::field("kind", &RemovedView::kind),
      record::field("title", &RemovedView::title), record::field("detail", &RemovedView::detail),
      record::field("removed_at", &RemovedView::removed_at), record::field("undo", &RemovedView::undo),
      record::left_out("watching", &RemovedView::watching));
};

/// What is kept of one removal, to undo it.
struct Removed {
  std::string id;
  LeftoverKind kind = LeftoverKind::Startup;
  Scope scope = Scope::User;
  std::string title;
  std::string detail;
  /// In one form, so that these texts sort by time.
  std::string removed_at;
  /// In the order in which they were made.
  std::vector<saved::Change> changes;
  std::optional<std::string> user;
  bool watching = false;

  /// Whether environment variables were changed.
  bool is_environment() const;
  RemovedView view(Removal undo) const;

  static constexpr auto fields = record::fields(
      record::field("id", &Removed::id), record::field("kind", &Removed::kind),
      record::field("scope", &Removed::scope), record::field("title", &Removed::title),
      record::field("detail", &Removed::detail), record::field("removed_at", &Removed::removed_at),
      record::field("changes", &Removed::changes), record::or_default("user", &Removed::user),
      record::or_default("watching", &Removed::watching));
};

/// Whether this key of the registry holds environment variables.
bool is_environment_key(std::string_view key);

/// The removals that this program made itself, in the file's order. A file that can't be read counts as
/// empty, and the log says so. Nothing ever changes it here.
std::vector<Removed> read_removed(const std::filesystem::path& undo_file);

}  // namespace watching
