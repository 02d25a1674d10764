#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>
#include <string_view>

#include "platform/program.h"

/// A new folder for one test, deleted with it. Below build/, since a running Quelvane watches /tmp.
class PrivateFolder {
 public:
  PrivateFolder()
      : PrivateFolder(platform::program_file().value().parent_path().parent_path() / "test-folders") {}
  explicit PrivateFolder(const std::filesystem::path& parent) {
    std::filesystem::create_directories(parent);
    std::string name = parent / "XXXXXX";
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

/// Writes a file, with the folders to it, and gives its path.
inline std::filesystem::path put_file(const std::filesystem::path& path, std::string_view content) {
  std::filesystem::create_directories(path.parent_path());
  std::ofstream file;
  file.exceptions(std::ios::failbit | std::ios::badbit);  // a test may expect that nothing is found there
  file.open(path);
  file << content << std::flush;
  return path;
}

/// The same for a program, or a script that begins with "#!/bin/sh".
inline std::filesystem::path put_program(const std::filesystem::path& path, std::string_view content) {
  put_file(path, content);
  std::filesystem::permissions(path, std::filesystem::perms(0755));
  return path;
}
