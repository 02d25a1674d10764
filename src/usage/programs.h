#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "db/usage.h"

/// How the usage tables name programs. A key is one of these, in lower case:
///
///   c:\tools\app.exe            an ordinary program
///   pkg:maker.app_8wekyb3d8bbwe a store app
///   svc:first+second            system services
///   win:system                  a part of Windows; "win:none" is what it gives to no app
namespace usage {

struct ProgramKey {
  std::string key;
  db::AppKind kind = db::AppKind::Program;
  std::optional<std::string> path;
};

/// The prefixes of the volumes' devices, in lower case, each with its drive: "\device\harddiskvolume3", "c:".
using Devices = std::vector<std::pair<std::string, std::string>>;

/// For a program as the system's record of network use names it.
ProgramKey network_key(std::string_view name, const Devices& devices);

/// What a program is called while nothing better is known.
std::string default_name(std::string_view key);

/// Whatever the case of the letters.
bool lies_in_folder(std::string_view path, std::string_view folder);

}  // namespace usage
