#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "shell/authority.h"

namespace shell {

/// The packed pages: a path such as "/index.html" and its Brotli-compressed bytes.
using Assets = std::map<std::string, std::string_view, std::less<>>;

struct WindowSettings {
  std::string label;
  std::string title;
  std::string page;
  int width = 0;
  int height = 0;
  int least_width = 0;
  int least_height = 0;
  uint8_t background[3] = {};
};

struct TraySettings {
  std::string id;
  std::string tooltip;
};

struct UpdaterSettings {
  std::vector<std::string> endpoints;
  std::string public_key;
};

/// What the program is: built once at start, never changed afterwards, readable from any thread.
struct Context {
  std::string product_name;
  std::string version;
  std::string identifier;
  std::string package_name;
  std::string description;
  WindowSettings window;
  TraySettings tray;
  /// The content-security policy that goes out with every page.
  std::string page_policy;
  UpdaterSettings updater;
  Authority authority;
  Assets assets;
};

}  // namespace shell
