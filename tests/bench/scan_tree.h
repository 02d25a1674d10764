/*
 * Builds a tree of test files of mixed kinds from one generator with a fixed seed. make() goes
 * through the file numbers in order and asks file() for an extension and content by the number
 * modulo 100, which file() puts together from lines() and noise(). Both draw on the same
 * generator, so a change to the order or number of draws changes the files that follow.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <random>

#include "program_fixture.h"
#include "zip_fixture.h"

/// A made-up person's disk: 200,000 files and 4 GiB, the same bytes each time.
class ScanTree {
 public:
  /// Makes it, unless it is there.
  static void make(const std::filesystem::path& folder) {
    // The marker lies beside the folder, so it isn't part of the tree that gets scanned.
    const auto finished = folder.parent_path() / (folder.filename().native() + ".made");
    if (std::filesystem::exists(finished)) return;
    // Without a marker, what is there may be half a tree from a broken-off run.
    std::filesystem::remove_all(folder);
    ScanTree tree;
    for (int i = 0; i < kFiles; ++i) {
      const auto place = folder / std::to_string(i / 5000) / std::to_string(i / 50);
      if (i % 50 == 0) std::filesystem::create_directories(place);
      const auto [extension, content] = tree.file(i % 100);
      std::ofstream(place / (std::to_string(i) + extension), std::ios::binary) << content;
    }
    // Written last, so that the marker stands for a tree gone through to its end.
    std::ofstream(finished).close();
  }

 private:
  static constexpr int kFiles = 200'000;

  /// Out of a hundred: documents, scripts, pictures, programs and archives.
  std::pair<std::string, std::string> file(int kind) {
    static constexpr const char* kScripts[] = {".js", ".py", ".sh", ".ps1", ".bat"};
    if (kind < 40) return {kind % 2 == 0 ? ".txt" : ".html", lines(8'000)};
    if (kind < 60) return {kScripts[kind % 5], lines(4'000)};
    if (kind < 80) return {".jpg", noise(40'000)};
    // Split because a hex escape takes in every hex digit that follows, and E is one.
    if (kind < 85) return {".so", "\x7F" + ("ELF" + noise(70'000))};
    if (kind < 90) {
      return {".exe",
              ProgramFixture{{{".text", noise(50'000)}, {".data", lines(20'000)}}, {"ReadFile"}}.bytes()};
    }
    return {".zip",
            zip_fixture({{"readme.txt", lines(20'000)}, {"a.js", lines(5'000)}, {"b.png", noise(14'000)}})};
  }

  std::string lines(std::size_t size) {
    std::string text;
    while (text.size() < size) {
      const auto number = std::to_string(random_() % 10'000);
      text += "value_" + number + " = compute(\"of " + number + "\", other_" +
              std::to_string(random_() % 100) + ")\n";
    }
    return text;
  }

  std::string noise(std::size_t size) {
    // Rounded down to a multiple of 8, so the last copy stays within the string: 100 gives 96.
    std::string bytes(size / 8 * 8, '\0');
    for (std::size_t at = 0; at < bytes.size(); at += 8) {
      const uint64_t next = random_();
      std::memcpy(bytes.data() + at, &next, 8);
    }
    return bytes;
  }

  std::mt19937_64 random_{1};
};
