/*
 * Makes the cloud client with the tasks' stop token and places it in the app.
 */
#include "api/start.h"

#include "api/client.h"

namespace api {

Result<> start_cloud_client(shell::App& app) {
  app.place(TRY(error::or_tell("Failed to init API client", ApiClient::make(app.tasks().stopping()))));
  return {};
}

}  // namespace api
