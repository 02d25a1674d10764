/*
 * Builds the link, wanted unless the stored setting is exactly "false", and refreshes it before
 * the app gets to hold it.
 */
#include "protection_service/start.h"

#include "db/database.h"
#include "protection_service/link.h"

namespace protection_service {

Result<> link_protection_service(shell::App& app) {
  const bool wanted = app.find<db::Database>()->setting_or("protection.service", "") != "false";
  auto link = std::make_shared<ServiceLink>(app.find<Ipc>(), wanted);
  link->refresh();
  app.place(std::move(link));
  return {};
}

}  // namespace protection_service
