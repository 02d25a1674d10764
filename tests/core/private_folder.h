#pragma once

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "platform/program.h"

/// A new folder for one test, deleted with it. Below build/, since a running Quelvane watches /tmp.
class PrivateFolder {
 public:
  PrivateFolder() {
    const auto build = platform::program_file().value().parent_path().parent_path();
    std::filesystem::create_directories(build / "test-folders");
    std::string name = build / "test-folders/XXXXXX";
    if (mkdtemp(name.data()) == nullptr) throw std::runtime_error("no folder for this test");
    path_ = name;
  }
  ~PrivateFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }
  PrivateFolder(const PrivateFolder&) = delete;

  const std::filesystem::path& path() const { return path_; }

 private:
  std::filesystem::path path_;
};
