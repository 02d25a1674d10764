#include "api/start.h"

#include "api/client.h"

namespace api {

Result<> start_cloud_client(shell::App& app) {
  auto client = ApiClient::make(app.tasks().stopping());
  if (!client.ok()) return error::config("Failed to init API client: " + client.error().message);
  app.place(std::move(client).value());
  return {};
}

}  // namespace api
