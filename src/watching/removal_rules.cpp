/*
 * Decides who can take away a leftover, or a watcher that is not safe, by where it sits.
 * as_leftover() turns such a watcher into a leftover with a provisional refusal, and removal_of()
 * then works out the real answer from its place, kind and names.
 */
#include "watching/removal_rules.h"

#include <algorithm>

#include "base/text.h"
#include "watching/removed.h"

namespace watching {

namespace {

LeftoverKind kind_at(const Place& place) {
  if (std::holds_alternative<Certificate>(place.where)) return LeftoverKind::Certificate;
  // Asked before the variables: when one value is a policy and another a variable, the whole place
  // counts as a policy.
  if (place.is_policy()) return LeftoverKind::BrowserPolicy;
  const auto* registry = std::get_if<RegistryValues>(&place.where);
  const auto holds_variables = [](const auto& value) { return is_environment_key(value.first); };
  if (registry != nullptr && std::ranges::any_of(registry->values, holds_variables))
    return LeftoverKind::Environment;
  return LeftoverKind::Proxy;
}

/// Whether it runs programs and says that it belongs to the system.
bool is_the_systems(const Leftover& leftover) {
  switch (leftover.kind) {
    case LeftoverKind::Startup:
    case LeftoverKind::Task:
    case LeftoverKind::Service:
    case LeftoverKind::InstalledEntry: break;
    default: return false;
  }
  // The space keeps a word from forming across the two texts. One mention is enough: a detail such
  // as "C:\Windows\x.exe" counts as the system's.
  const std::string names = text::lower(leftover.title + " " + leftover.detail);
  return names.find("microsoft") != names.npos || names.find("windows") != names.npos;
}

}  // namespace

std::optional<Leftover> as_leftover(const Watcher& watcher) {
  if (watcher.verdict != Verdict::NotSafe || !watcher.place) return std::nullopt;
  return Leftover{.id = watcher.id,
                  .kind = kind_at(*watcher.place),
                  .title = watcher.title,
                  .detail = watcher.detail,
                  .effect = watcher.can,
                  .scope = scope_of(*watcher.place),
                  .removal = No{kNotFromHere},
                  .path = watcher.path,
                  .place = watcher.place};
}

Removal removal_of(const Leftover& leftover) {
  if (!leftover.place) return No{kNotFromHere};
  if (is_the_systems(leftover)) return No{"It is Microsoft's or Windows' own, so Quelvane leaves it alone."};
  // Of several places together none alone asks for an administrator, unless a policy is among them.
  const bool needs_admin =
      leftover.place->is_policy() || (!std::holds_alternative<Several>(leftover.place->where) &&
                                      scope_of(*leftover.place) == Scope::Computer);
  // A lone service gets here by its scope, a policy even when it is the person's own; UserProxy
  // goes on to Here.
  if (needs_admin) return Admin{};
  return Here{};
}

}  // namespace watching
