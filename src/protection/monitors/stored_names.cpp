/*
 * Reads one setting's list of names as a set, and makes each change within a single change_list
 * call of the store.
 */
#include "protection/monitors/stored_names.h"

namespace monitors {

Result<std::set<std::string>> StoredNames::all() const {
  const auto names = TRY(store_.get_list<std::string>(setting_));
  return std::set<std::string>(names.begin(), names.end());
}

Result<> StoredNames::add(const std::string& name) const {
  return change([&](std::set<std::string>& names) { names.insert(name); });
}

Result<> StoredNames::remove(const std::string& name) const {
  return change([&](std::set<std::string>& names) { names.erase(name); });
}

Result<> StoredNames::change(const std::function<void(std::set<std::string>&)>& change) const {
  return store_.change_list<std::string>(setting_, [&](std::vector<std::string>& stored) {
    // Passing through a set sorts the names and drops duplicates: a stored b, a, b with c added is
    // written back as a, b, c.
    std::set<std::string> names(stored.begin(), stored.end());
    change(names);
    stored.assign(names.begin(), names.end());
  });
}

}  // namespace monitors
