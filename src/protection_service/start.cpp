#include "protection_service/start.h"

#include "db/database.h"
#include "protection_service/link.h"

namespace protection_service {

Result<> link_protection_service(shell::App& app) {
  using namespace protection_service;
  const bool wanted = app.find<db::Database>()->setting_or("protection.service", "") != "false";
  auto link = std::make_shared<ServiceLink>(std::make_unique<NoService>(), wanted);
  link->refresh();
  app.place(std::move(link));
  return {};
}

}  // namespace protection_service
