/*
 * Registers the commands by which pages steer the window and show notifications. Each is a thin
 * step to the app's desktop, which does the work.
 */
#include "shell/shell_commands.h"

#include "shell/app.h"

namespace shell {

void add_shell_commands(Commands& commands) {
  static constexpr std::pair<const char*, WindowRequest> kWindowCommands[] = {
      {"show", WindowRequest::Show},         {"hide", WindowRequest::Hide},
      {"minimize", WindowRequest::Minimize}, {"toggle_maximize", WindowRequest::ToggleMaximize},
      {"close", WindowRequest::Close},       {"start_dragging", WindowRequest::StartDragging},
  };
  for (const auto& [name, request] : kWindowCommands) {
    // The command runs long after this loop, so it holds its own copy of the request.
    commands.add_immediate(std::string("plugin:window|") + name,
                           [request = request](App& app, Arg<"label", std::string> label) -> Result<> {
                             // Pages name the window they mean; a label other than that of our
                             // window fails before the desktop hears of it.
                             if (*label != app.context().window.label)
                               return error::config("window not found");
                             app.desktop().request(request);
                             return {};
                           });
  }
  commands.add_immediate("plugin:notification|notify", [](App& app, Arg<"title", std::string> title,
                                                          Arg<"body", std::optional<std::string>> body) {
    // A missing body is shown as an empty one.
    app.desktop().notify({title, body->value_or("")});
  });
}

}  // namespace shell
