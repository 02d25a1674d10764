#pragma once

#include <array>
#include <filesystem>
#include <functional>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/files.h"
#include "base/record.h"
#include "shell/recycle.h"

/// What both searches for files have in common.
namespace cleanup {

enum class Phase { Looking, Comparing, Reading };
constexpr std::array<std::pair<Phase, std::string_view>, 3> names(Phase) {
  return {{{Phase::Looking, "looking"}, {Phase::Comparing, "comparing"}, {Phase::Reading, "reading"}}};
}

/// How far a search is.
struct Progress {
  Phase phase = Phase::Looking;
  uint64_t files = 0;
  uint64_t files_total = 0;
  uint64_t bytes_done = 0;
  uint64_t bytes_total = 0;
  /// The one that was looked through last.
  std::string folder;

  static constexpr auto fields = record::fields(
      record::field("phase", &Progress::phase), record::field("files", &Progress::files),
      record::field("files_total", &Progress::files_total),
      record::field("bytes_done", &Progress::bytes_done),
      record::field("bytes_total", &Progress::bytes_total), record::field("folder", &Progress::folder));
};

/// What a search has to heed.
struct SearchTerms {
  /// Nothing below these is looked at.
  recycle::Protected kept;
  std::stop_token stop;
  /// Called on the searching thread, after each folder and more often than people can read.
  std::function<void(const Progress&)> tell;
};

struct Counts {
  /// Regular files of any size.
  uint64_t looked_at = 0;
  /// Folders.
  uint64_t not_read = 0;
  /// Links, and roots that are no folders or hold what is kept.
  uint64_t left_out = 0;

  static constexpr auto fields = record::fields(record::field("looked_at", &Counts::looked_at),
                                                record::field("not_read", &Counts::not_read),
                                                record::field("left_out", &Counts::left_out));
};

/// Gives every regular file below the roots to `see`, which ends the walk by answering false. Follows no
/// links, and looks only at disks of this computer: a root elsewhere counts as not read.
Counts walk(const std::vector<std::filesystem::path>& roots, const SearchTerms& terms,
            const std::function<bool(const std::filesystem::path&, const files::Facts&)>& see);

}  // namespace cleanup
