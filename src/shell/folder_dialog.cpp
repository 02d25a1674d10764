/*
 * Turns the callback of pick_folder() into a blocking call; the promise is shared because a
 * std::function must be copyable and a promise is not.
 */
#include "shell/folder_dialog.h"

#include <future>

namespace shell {

std::optional<std::filesystem::path> ask_for_folder(shell::App& app, const std::string& title) {
  const auto answer = std::make_shared<std::promise<std::optional<std::filesystem::path>>>();
  app.desktop().pick_folder(title, [answer](auto chosen) { answer->set_value(std::move(chosen)); });
  return answer->get_future().get();
}

}  // namespace shell
