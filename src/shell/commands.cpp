/*
 * Stores the commands by name and words the errors that the templates in the header return.
 */
#include "shell/commands.h"

#include <fmt/format.h>

#include "base/panic.h"
#include "shell/app.h"

namespace shell {

AppError detail::invalid_argument(std::string_view command, std::string_view key, std::string_view reason) {
  return error::config(fmt::format("invalid args `{}` for command `{}`: {}", key, command, reason));
}

AppError detail::not_shared(std::string_view command, std::string_view type) {
  return error::config(fmt::format("state not managed for field `{}` on command `{}`", type, command));
}

// Defined here because the header only declares App, so its templates can't call the method
// themselves.
const Managed& detail::managed(const App& app) { return app.managed(); }

const Command* Commands::find(const std::string& name) const {
  const auto command = commands_.find(name);
  return command == commands_.end() ? nullptr : &command->second;
}

void Commands::insert(const std::string& name, Command command) {
  // emplace() keeps the entry that is there and reports false, so a doubled name panics instead of
  // replacing the first command.
  if (!commands_.emplace(name, std::move(command)).second) panic("two commands are named {}", name);
}

}  // namespace shell
