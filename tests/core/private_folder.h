#pragma once

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

/// A new folder for one test, deleted with it. Below build/, since a running Quelvane watches /tmp.
class PrivateFolder {
 public:
  PrivateFolder() {
    std::filesystem::create_directories(kParent);
    std::string name = std::string(kParent) + "/XXXXXX";
    if (mkdtemp(name.data()) == nullptr) throw std::runtime_error("no folder for this test");
    path_ = std::filesystem::absolute(name);
  }
  ~PrivateFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }
  PrivateFolder(const PrivateFolder&) = delete;

  const std::filesystem::path& path() const { return path_; }

 private:
  static constexpr const char* kParent = "test-folders";  // ctest runs in the build folder
  std::filesystem::path path_;
};
