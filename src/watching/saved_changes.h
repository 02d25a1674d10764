#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/record.h"

/// What a removal changed on the computer, each change with what stood there before, so that it can be put
/// back. Removals happen on Windows only: here such changes are read, and never made.
namespace watching::saved {

using Bytes = std::vector<uint8_t>;

/// A part of the registry: the person's or the computer's.
enum class Hive { CurrentUser, LocalMachine };
constexpr std::array<std::pair<Hive, std::string_view>, 2> names(Hive) {
  return {{{Hive::CurrentUser, "current_user"}, {Hive::LocalMachine, "local_machine"}}};
}
constexpr bool has_numbers(Hive) { return true; }

/// A value of the registry, with its type as the registry numbers it.
struct RawValue {
  uint32_t kind = 0;
  Bytes data;

  static constexpr auto fields =
      record::fields(record::field("kind", &RawValue::kind), record::field("data", &RawValue::data));
};

/// A key of the registry: its values and the keys below it, by their names.
struct Tree {
  Tree();

  std::vector<std::pair<std::string, RawValue>> values;
  std::vector<std::pair<std::string, Tree>> keys;

  static constexpr auto fields =
      record::fields(record::field("values", &Tree::values), record::field("keys", &Tree::keys));
};
/// Defined only here: a pair asks whether its types can be made, which for `keys` must not need the pair
/// again.
inline Tree::Tree() = default;

struct ProxySettings {
  uint32_t flags = 0;
  std::optional<std::string> server;
  std::optional<std::string> bypass;
  std::optional<std::string> script;

  static constexpr auto fields = record::fields(
      record::field("flags", &ProxySettings::flags), record::field("server", &ProxySettings::server),
      record::field("bypass", &ProxySettings::bypass), record::field("script", &ProxySettings::script));
};

struct TaskSaved {
  std::string xml;
  std::optional<std::string> user;
  int32_t logon = 0;

  static constexpr auto fields =
      record::fields(record::field("xml", &TaskSaved::xml), record::field("user", &TaskSaved::user),
                     record::field("logon", &TaskSaved::logon));
};

/// Nothing stands for a value that was not there.
struct ValueChange {
  Hive hive = Hive::CurrentUser;
  std::string key;
  std::string name;
  std::optional<RawValue> before;
  std::optional<RawValue> after;

  static constexpr record::Tag tag = {"change", "value"};
  static constexpr auto fields =
      record::fields(record::field("hive", &ValueChange::hive), record::field("key", &ValueChange::key),
                     record::field("name", &ValueChange::name), record::field("before", &ValueChange::before),
                     record::field("after", &ValueChange::after));
};
struct KeyChange {
  Hive hive = Hive::CurrentUser;
  std::string key;
  Tree tree;

  static constexpr record::Tag tag = {"change", "key"};
  static constexpr auto fields =
      record::fields(record::field("hive", &KeyChange::hive), record::field("key", &KeyChange::key),
                     record::field("tree", &KeyChange::tree));
};
struct ShortcutChange {
  std::string path;
  /// Where the file went.
  std::string kept;

  static constexpr record::Tag tag = {"change", "shortcut"};
  static constexpr auto fields = record::fields(record::field("path", &ShortcutChange::path),
                                                record::field("kept", &ShortcutChange::kept));
};
struct TaskChange {
  std::string path;
  TaskSaved task;

  static constexpr record::Tag tag = {"change", "task"};
  static constexpr auto fields =
      record::fields(record::field("path", &TaskChange::path), record::field("task", &TaskChange::task));
};
struct ServiceChange {
  std::string name;
  Tree tree;

  static constexpr record::Tag tag = {"change", "service"};
  static constexpr auto fields = record::fields(record::field("name", &ServiceChange::name),
                                                record::field("tree", &ServiceChange::tree));
};
struct UserProxyChange {
  ProxySettings before;
  ProxySettings after;

  static constexpr record::Tag tag = {"change", "user_proxy"};
  static constexpr auto fields = record::fields(record::field("before", &UserProxyChange::before),
                                                record::field("after", &UserProxyChange::after));
};
struct CertificateChange {
  Hive hive = Hive::CurrentUser;
  std::string sha1;
  Bytes saved;

  static constexpr record::Tag tag = {"change", "certificate"};
  static constexpr auto fields = record::fields(record::field("hive", &CertificateChange::hive),
                                                record::field("sha1", &CertificateChange::sha1),
                                                record::field("saved", &CertificateChange::saved));
};

using Change = std::variant<ValueChange, KeyChange, ShortcutChange, TaskChange, ServiceChange,
                            UserProxyChange, CertificateChange>;

}  // namespace watching::saved
