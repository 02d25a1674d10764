#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <typeindex>
#include <unordered_map>
#include <vector>

/// The name of a type without its namespaces, for messages.
template <class T>
constexpr std::string_view type_name() {
  std::string_view name = __PRETTY_FUNCTION__;
  name = name.substr(name.find("T = ") + 4);
  name = name.substr(0, name.find_first_of(";]"));
  const auto outer = name.substr(0, name.find('<')).rfind("::");
  return outer == std::string_view::npos ? name : name.substr(outer + 2);
}

namespace shell {

/// One value per type, shared by the whole program for its whole life. Any thread may use it.
class Managed {
 public:
  /// Keeps the value; when one of this type is here already, that one stays.
  template <class T>
  void place(std::shared_ptr<T> value) {
    const std::lock_guard lock(mutex_);
    if (values_.try_emplace(typeid(T), value).second) in_order_.push_back(std::move(value));
  }

  /// nullptr until a value of this type was placed.
  template <class T>
  std::shared_ptr<T> find() const {
    const std::lock_guard lock(mutex_);
    const auto value = values_.find(typeid(T));
    return value == values_.end() ? nullptr : std::static_pointer_cast<T>(value->second);
  }

  /// Drops every value, the newest first: later ones stand on earlier ones. Only when no thread uses them any
  /// more.
  void clear();

 private:
  mutable std::mutex mutex_;
  std::unordered_map<std::type_index, std::shared_ptr<void>> values_;
  std::vector<std::shared_ptr<void>> in_order_;
};

}  // namespace shell
