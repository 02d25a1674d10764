#include "protection/monitors/stored_names.h"

#include "base/record.h"

namespace monitors {

namespace {

std::set<std::string> read(const std::optional<std::string>& stored) {
  const auto names = record::read<std::vector<std::string>>(stored.value_or("[]")).optional();
  return names ? std::set<std::string>(names->begin(), names->end()) : std::set<std::string>();
}

}  // namespace

Result<std::set<std::string>> StoredNames::all() const { return read(TRY(store_.get_setting(setting_))); }

Result<> StoredNames::add(const std::string& name) const {
  return change([&](std::set<std::string>& names) { names.insert(name); });
}

Result<> StoredNames::remove(const std::string& name) const {
  return change([&](std::set<std::string>& names) { names.erase(name); });
}

Result<> StoredNames::change(const std::function<void(std::set<std::string>&)>& change) const {
  for (;;) {
    const std::optional<std::string> stored = TRY(store_.get_setting(setting_));
    std::set<std::string> names = read(stored);
    change(names);
    const std::string written = record::write(std::vector<std::string>(names.begin(), names.end()));
    if (TRY(store_.change_settings({{setting_, written}}, {setting_, stored}))) return {};
  }
}

}  // namespace monitors
