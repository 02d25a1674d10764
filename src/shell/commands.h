#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>

#include "base/record.h"
#include "build_settings.h"
#include "shell/managed.h"
#include "shell/typescript.h"

/// How features offer commands to the pages. A command is a function whose parameters say what it needs:
///
///   commands.add("get_activity_log", [](Shared<db::Database> store, Arg<"limit", uint32_t> limit) {
///     return store->activity_log(limit);
///   });
///
/// Arguments are read first, in their order; then the shared values are looked up; then the function runs.
/// What it returns is the answer: a Result or a plain value, and null for nothing.
namespace shell {

class App;

template <std::size_t N>
struct ArgumentName {
  constexpr ArgumentName(const char (&name)[N]) { std::copy_n(name, N, text); }
  char text[N];
};

/// A page's argument under its key. An optional one may be missing or null.
template <ArgumentName key, class T>
struct Arg {
  T value;
  operator const T&() const { return value; }
  const T& operator*() const { return value; }
  const T* operator->() const { return &value; }
};

/// A value of the managed state. The command fails when it isn't placed yet.
template <class T>
struct Shared {
  std::shared_ptr<T> value;
  T& operator*() const { return *value; }
  T* operator->() const { return value.get(); }
};

using CommandBody = std::function<Result<Json>(App& app, const Json& arguments)>;

struct Command {
  CommandBody body;
  /// Runs on the thread that delivers the call, so it must not wait for anything.
  bool immediate = false;
  /// Tells its arguments and its answer as TypeScript: "(args: { limit: number; }): (string)[]". None in a
  /// release.
  std::string (*types)() = nullptr;
};

namespace detail {

AppError invalid_argument(std::string_view command, std::string_view key, std::string_view reason);
AppError not_shared(std::string_view command, std::string_view type);
const Managed& managed(const App& app);

template <class Parameter>
struct Input;  // a command's parameter must be an Arg, a Shared or an App&

template <ArgumentName key, class T>
struct Input<Arg<key, T>> {
  static constexpr bool from_page = true;
  static Result<Arg<key, T>> take(App&, std::string_view command, const Json& arguments) {
    const Json* found = arguments.find(key.text);
    if (found == nullptr) {
      if constexpr (record::detail::IsOptional<T>::value) return Arg<key, T>{};
      return invalid_argument(command, key.text,
                              "command " + std::string(command) + " missing required key " + key.text);
    }
    Result<T> value = record::from_json<T>(*found);
    if (!value.ok()) return invalid_argument(command, key.text, value.error().message);
    return Arg<key, T>{std::move(value).value()};
  }
  static std::string type() { return typescript::member<typescript::Side::Taken, T>(key.text); }
};

template <class T>
struct Input<Shared<T>> {
  static constexpr bool from_page = false;
  static Result<Shared<T>> take(App& app, std::string_view command, const Json&) {
    std::shared_ptr<T> value = managed(app).template find<T>();
    if (value == nullptr) return not_shared(command, type_name<T>());
    return Shared<T>{std::move(value)};
  }
  static std::string type() { return ""; }
};

template <>
struct Input<App&> {
  static constexpr bool from_page = false;
  static Result<std::reference_wrapper<App>> take(App& app, std::string_view, const Json&) {
    return std::ref(app);
  }
  static std::string type() { return ""; }
};

/// With the type of what a command answers when all goes well.
template <class T>
struct IsResult : std::false_type {
  using Value = T;
};
template <class T>
struct IsResult<Result<T>> : std::true_type {
  using Value = T;
};

template <class Call>
Result<Json> answer(Call call) {
  using Answer = decltype(call());
  if constexpr (std::is_void_v<Answer>) {
    call();
    return Json();
  } else if constexpr (std::same_as<Answer, Result<void>>) {
    TRY(call());
    return Json();
  } else if constexpr (IsResult<Answer>::value) {
    return record::to_json(TRY(call()));
  } else {
    return record::to_json(call());
  }
}

template <class... Parameters, class Function>
CommandBody make_body(std::string name, Function function) {
  return [name = std::move(name), function = std::move(function)](App& app,
                                                                  const Json& arguments) -> Result<Json> {
    std::tuple<decltype(Input<Parameters>::take(app, name, arguments).optional())...> inputs;
    Result<> taken;
    const auto take = [&]<class Parameter>(bool from_page, std::type_identity<Parameter>, auto& slot) {
      if (!taken.ok() || Input<Parameter>::from_page != from_page) return;
      auto input = Input<Parameter>::take(app, name, arguments);
      if (input.ok()) slot.emplace(std::move(input).value());
      else taken = input.error();
    };
    std::apply([&](auto&... slot) { (take(true, std::type_identity<Parameters>(), slot), ...); }, inputs);
    std::apply([&](auto&... slot) { (take(false, std::type_identity<Parameters>(), slot), ...); }, inputs);
    if (!taken.ok()) return taken.error();
    return std::apply([&](auto&... slot) { return answer([&] { return function(*std::move(slot)...); }); },
                      inputs);
  };
}

template <class Function, class Answer, class... Parameters>
Command make_command(std::string name, Function function, Answer (Function::*)(Parameters...) const) {
  Command command = {make_body<Parameters...>(std::move(name), std::move(function))};
  if constexpr (kForDevelopment) {
    command.types = [] {
      return typescript::call<typename IsResult<Answer>::Value>(
          (std::string() + ... + Input<Parameters>::type()));
    };
  }
  return command;
}

}  // namespace detail

class Commands {
 public:
  /// A command that runs as a task of its own and may wait.
  template <class Function>
  void add(const std::string& name, Function function) {
    insert(name, detail::make_command(name, std::move(function), &Function::operator()));
  }

  /// A command that answers at once, on the thread that delivers the call.
  template <class Function>
  void add_immediate(const std::string& name, Function function) {
    Command command = detail::make_command(name, std::move(function), &Function::operator());
    command.immediate = true;
    insert(name, std::move(command));
  }

  /// nullptr for an unknown name. Names are compared byte for byte.
  const Command* find(const std::string& name) const;
  /// All of them by their names, in no order.
  const std::unordered_map<std::string, Command>& all() const { return commands_; }

 private:
  /// Two commands of one name are a programming error and panic.
  void insert(const std::string& name, Command command);

  std::unordered_map<std::string, Command> commands_;
};

}  // namespace shell

using shell::Arg;
using shell::Shared;
