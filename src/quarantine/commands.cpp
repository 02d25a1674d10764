#include "quarantine/commands.h"

#include <algorithm>

#include "base/logging.h"
#include "findings/detections.h"
#include "quarantine/quarantine.h"
#include "shell/recycle.h"

namespace quarantine {

namespace {

using db::QuarantineItem;
using protection_service::ServiceLink;

Result<QuarantineItem> quarantine_reported_threat(state::AppState& state, db::Database& store,
                                                  QuarantineVault& vault, ServiceLink& link,
                                                  const std::string& id) {
  if (link.delegated()) return link.call<QuarantineItem>({"reported_quarantine", {{"threat_id", id}}});
  return quarantine_reported(id, state, store, vault);
}

Result<> restore_quarantine_item(db::Database& store, QuarantineVault& vault, ServiceLink& link,
                                 const std::string& id) {
  if (!link.delegated()) return restore_item(id, store, vault);
  const auto services = TRY(link.call<std::vector<QuarantineItem>>({"quarantine_list"}));
  const bool is_services = std::ranges::count(services, id, &QuarantineItem::id) > 0;
  if (!is_services && vault.has_file(id)) return restore_item(id, store, vault);
  TRY(link.call({"quarantine_restore", {{"id", id}}}));
  if (!vault.has_file(id)) return {};
  const Result<> dropped = delete_item(id, store, vault);
  if (!dropped.ok()) {
    logging::warn("This app's copy of a quarantined file stays: {}", dropped.error().display());
  }
  return {};
}

Result<> delete_quarantine_item(db::Database& store, QuarantineVault& vault, ServiceLink& link,
                                const std::string& id) {
  if (link.delegated()) TRY(link.call({"quarantine_delete", {{"id", id}}}));
  return delete_item(id, store, vault);
}

Result<> delete_detection_file(db::Database& store, ServiceLink& link, const std::string& id) {
  const db::ThreatLogEntry found = TRY(findings::detection_row(store, link, id));
  if (found.action != "reported") {
    return error::quarantine(
        "Only a file left where it was found, waiting for a decision, is deleted from here.");
  }
  TRY(recycle::deletable(found.path, found.detected_at, recycle::Protected::this_computer()));
  TRY(recycle::move_to_recycle_bin(found.path));
  const std::string name = std::filesystem::path(found.path).filename();
  const Result<> told = store.record_activity(
      "file.deleted", "recycle_bin", true,
      fmt::format("{}, found as {}, went to the Recycle Bin", name.empty() ? found.path : name, found.name));
  if (!told.ok()) logging::warn("The Activity Feed did not get its line: {}", told.error().display());
  return {};
}

Result<> mark_detection_reviewed(db::Database& store, ServiceLink& link, const std::string& id) {
  const bool marked = TRY(store.mark_reviewed(id));
  const bool marked_there = link.delegated() && link.call({"mark_reviewed", {{"id", id}}}).ok();
  if (marked_there && !marked) return store.add_reviewed(id);
  if (marked || marked_there) return {};
  return error::quarantine(
      "Only an alert, or a known threat that left without being quarantined, is marked reviewed.");
}

}  // namespace

Result<std::vector<QuarantineItem>> get_quarantine_items(db::Database& store, const QuarantineVault& vault,
                                                         ServiceLink& link) {
  if (!link.delegated()) return store.get_quarantine_items();
  auto services = TRY(link.call<std::vector<QuarantineItem>>({"quarantine_list"}));
  return beside_the_services(std::move(services), TRY(store.get_quarantine_items()), vault);
}

std::vector<QuarantineItem> beside_the_services(std::vector<QuarantineItem> services,
                                                std::vector<QuarantineItem> own,
                                                const QuarantineVault& vault) {
  const auto known = services.size();
  for (QuarantineItem& item : own) {
    const auto end = services.begin() + static_cast<std::ptrdiff_t>(known);
    const bool is_known = std::find_if(services.begin(), end, [&](const QuarantineItem& other) {
                            return other.id == item.id;
                          }) != end;
    if (!is_known && vault.has_file(item.id)) services.push_back(std::move(item));
  }
  std::ranges::stable_sort(services, std::greater(), &QuarantineItem::quarantined_at);
  return services;
}

void add_quarantine_commands(shell::Commands& commands) {
  using Store = Service<db::Database>;
  using Vault = Service<QuarantineVault>;
  using Link = Service<ServiceLink>;
  commands.add("get_quarantine_items", [](Store store, Vault vault, Link link) {
    return get_quarantine_items(*store, *vault, *link);
  });
  commands.add("quarantine_reported_threat", [](Service<state::AppState> state, Store store, Vault vault,
                                                Link link, Arg<"threatId", std::string> id) {
    return quarantine_reported_threat(*state, *store, *vault, *link, id);
  });
  commands.add("restore_quarantine_item",
               [](Store store, Vault vault, Link link, Arg<"itemId", std::string> id) {
                 return restore_quarantine_item(*store, *vault, *link, id);
               });
  commands.add("delete_quarantine_item",
               [](Store store, Vault vault, Link link, Arg<"itemId", std::string> id) {
                 return delete_quarantine_item(*store, *vault, *link, id);
               });
  commands.add("delete_detection_file", [](Store store, Link link, Arg<"id", std::string> id) {
    return delete_detection_file(*store, *link, id);
  });
  commands.add("mark_detection_reviewed", [](Store store, Link link, Arg<"id", std::string> id) {
    return mark_detection_reviewed(*store, *link, id);
  });
}

}  // namespace quarantine
