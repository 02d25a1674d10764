/*
 * Sorts requests to remove or put back by who must act, and gathers the answers into lists.
 * remove_watchers() first lets seen::split() set apart what has changed, then sends the service
 * only those ids whose removal is Admin; the rest is refused with a sentence. removed_items() and
 * put_back() draw on two sources, this program's undo file and the service. What the service did
 * is also told to the activity feed.
 */
#include "watching/removal.h"

#include <algorithm>
#include <functional>

#include "base/logging.h"
#include "watching/seen.h"

namespace watching {

namespace {

using protection_service::ServiceLink;
using Ids = std::vector<std::string>;

constexpr const char* kNoService =
    "The protection service is not running, so the computer's settings cannot be changed from here. Restart "
    "the computer, then try again.";

/// What one side did.
struct Outcome {
  std::vector<Removed> removed;
  std::vector<NotRemoved> not_removed;

  static constexpr auto fields = record::fields(record::field("removed", &Outcome::removed),
                                                record::field("not_removed", &Outcome::not_removed));
};

void refuse(std::vector<NotRemoved>& list, const Ids& ids, const std::string& why) {
  for (const std::string& id : ids) list.push_back({id, why});
}

/// The service's part.
Outcome ask_service(ServiceLink& link, const Ids& ids, const std::string& request) {
  Outcome outcome;
  // With nothing to remove the service is not asked, so its absence refuses nothing either.
  if (ids.empty()) return outcome;
  if (!link.delegated()) {
    refuse(outcome.not_removed, ids, kNoService);
    return outcome;
  }
  auto answer = link.call<Outcome>({request, {{"ids", record::to_json(ids)}}});
  if (answer.ok()) return *std::move(answer);
  // One failed call gives each id the same reason, so that none of them is missing from the
  // answer.
  refuse(outcome.not_removed, ids, answer.error().for_person());
  return outcome;
}

/// A line in the activity feed. What was done stands without it, too.
void tell(db::Database& store, std::string_view deed, const RemovedView& item) {
  const Json kind = record::to_json(item.kind);
  const auto told = store.record_activity(deed, *kind.as<std::string>(), true, item.title);
  if (!told.ok()) logging::warn("The Activity Feed did not get its line: {}", told.error().display());
}

/// Whether only the service can take it away.
bool is_for_service(const std::string& id, const std::vector<Watcher>& watchers) {
  // Goes by the removal that complete() sets: a watcher without one, or an id that is no longer
  // there, is not for the service and ends among the refused.
  const auto watcher = std::ranges::find(watchers, id, &Watcher::id);
  return watcher != watchers.end() && watcher->verdict == Verdict::NotSafe && watcher->removal &&
         std::holds_alternative<Admin>(*watcher->removal);
}

}  // namespace

Removing remove_watchers(db::Database& store, ServiceLink& link, const Ids& ids,
                         const std::vector<Watcher>& watchers) {
  const auto [changed, unchanged] = seen::split(ids, watchers);
  Ids for_service, ours;
  for (const std::string& id : unchanged) (is_for_service(id, watchers) ? for_service : ours).push_back(id);

  Removing removing;
  for (const Ids& refused : {ours, changed})
    refuse(removing.not_removed, refused, "What's Watching removes things on Windows only.");
  const Outcome service = ask_service(link, for_service, "watchers_remove");
  std::ranges::copy(service.not_removed, std::back_inserter(removing.not_removed));
  for (const Removed& removed : service.removed) {
    // What the service removed is put back by the service too, hence Admin and not Here.
    removing.removed.push_back(removed.view(Admin{}));
    tell(store, "watcher.removed", removing.removed.back());
  }
  return removing;
}

Removing remove_leftovers(const Ids& ids) {
  Removing removing;
  refuse(removing.not_removed, ids, "What's Watching removes what is left behind on Windows only.");
  return removing;
}

std::vector<RemovedView> removed_items(ServiceLink& link, const std::filesystem::path& undo_file) {
  std::vector<RemovedView> items;
  for (const Removed& removed : read_removed(undo_file)) items.push_back(removed.view(Here{}));
  if (link.delegated()) {
    const auto services = link.call<std::vector<RemovedView>>({"leftovers_removed"});
    if (services.ok()) std::ranges::copy(*services, std::back_inserter(items));
    else
      logging::warn("What's Watching: the service's removals could not be read: {}",
                    record::place_of(services.error()));
  }
  // Compares the times as text, which holds only while both sources write them in one form. On a
  // tie the undo file's items stay before the service's.
  std::ranges::stable_sort(items, std::ranges::greater(), &RemovedView::removed_at);
  return items;
}

Result<RemovedView> put_back(db::Database& store, ServiceLink& link, const std::filesystem::path& undo_file,
                             const std::string& id) {
  const std::vector<Removed> ours = read_removed(undo_file);
  // Looked up first: an id from the undo file is refused even while the service is running, and is
  // not sent to it.
  if (std::ranges::find(ours, id, &Removed::id) != ours.end())
    return error::config("What's Watching puts things back on Windows only.");
  TRY(link.require(kNoService));
  const RemovedView item = TRY(link.call<RemovedView>({"leftovers_undo", {{"id", id}}}));
  // Reached only once the service has answered, since TRY returns early on an error.
  tell(store, item.watching ? "watcher.restored" : "leftover.restored", item);
  return item;
}

}  // namespace watching
