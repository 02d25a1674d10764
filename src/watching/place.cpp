/*
 * Tells from a place whether a policy set it and whose it is, asking the members of Several by
 * recursion.
 */
#include "watching/place.h"

#include <algorithm>

#include "base/text.h"

namespace watching {

namespace {

// The closing backslash asks for a whole part of the path: "Software\Policies\X" fits,
// "Software\PoliciesX" does not.
bool is_for_policies(const std::pair<std::string, std::string>& value) {
  return text::ascii_lower(value.first).starts_with("software\\policies\\");
}

}  // namespace

bool Place::is_policy() const {
  if (const auto* several = std::get_if<Several>(&where))
    return std::ranges::any_of(several->places, &Place::is_policy);
  if (const auto* registry = std::get_if<RegistryValues>(&where))
    return std::ranges::any_of(registry->values, is_for_policies);
  return std::holds_alternative<Policy>(where);
}

Scope scope_of(const Place& place) {
  const auto is_machine_wide = [](const auto& where) {
    using Where = std::decay_t<decltype(where)>;
    // Chosen at compile time for each kind of place: its own flag if it has one; without one,
    // tasks and services count as the computer's, shortcuts and the user's proxy as the person's.
    if constexpr (requires { where.machine_wide; }) return where.machine_wide;
    else if constexpr (std::is_same_v<Where, Several>)
      return std::ranges::find(where.places, Scope::Computer, scope_of) != where.places.end();
    else return std::is_same_v<Where, ScheduledTask> || std::is_same_v<Where, SystemService>;
  };
  return std::visit(is_machine_wide, place.where) ? Scope::Computer : Scope::User;
}

}  // namespace watching
