/*
 * Gives a test one file in a private folder and a backup manager that keeps its data beside that
 * file. Tests change the file, back it up, then compare two views: the versions the manager lists
 * and the copies lying on disk. The two are read separately, so a test can notice when they
 * disagree.
 */
#pragma once

#include <algorithm>
#include <filesystem>
#include <fmt/format.h>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "backups/backup_manager.h"
#include "base/files.h"
#include "private_folder.h"

/// A file with its kept versions.
class LocalBackups : public testing::Test {
 protected:
  void write(const std::string& content) { std::ofstream(file_) << content; }
  std::string content() { return files::read(file_, 1 << 20).value(); }

  /// Backs up "1", "2" and so on.
  void keep(int count) {
    for (int i = 1; i <= count; ++i) {
      write(std::to_string(i));
      manager_.backup_keeping(file_).value();
    }
  }

  /// The content of each version: "2 3 4 5 6".
  static std::string versions_in(const backups::BackupManager& manager) {
    std::string all;
    // A listed version whose copy cannot be read still takes its place in the text, as "gone".
    for (const auto& entry : manager.all_versions())
      all += fmt::format("{}{}", all.empty() ? "" : " ",
                         files::read(entry.backup_path, 1 << 20).value_or("gone"));
    return all;
  }

  static std::size_t versions_on_disk(const std::filesystem::path& copies) {
    return static_cast<std::size_t>(std::ranges::count_if(
        names_in(copies), [](const std::string& name) { return name.starts_with('v'); }));
  }

  /// What is in a folder, but for other folders.
  static std::vector<std::string> names_in(const std::filesystem::path& folder) {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
      if (!entry.is_directory()) names.push_back(entry.path().filename());
    // Directory iteration has no fixed order, so sorting lets tests compare whole lists.
    std::ranges::sort(names);
    return names;
  }

  // The order of members matters: the paths derive from folder_, and manager_ needs data_.
  // Destruction runs backwards, so the manager goes before its folder.
  PrivateFolder folder_;
  const std::filesystem::path data_ = folder_.path() / "data", copies_ = data_ / "ransomware_backups";
  const std::filesystem::path file_ = folder_.path() / "my file.txt";
  backups::BackupManager manager_{data_};
};
