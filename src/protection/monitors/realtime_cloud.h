#pragma once

#include <algorithm>
#include <cstdint>
#include <deque>
#include <filesystem>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/locked.h"
#include "engine/cloud_lookup.h"
#include "engine/scan_file.h"
#include "protection/monitors/moment.h"

namespace monitors {

/// What the cloud service knows of the programs and scripts that real-time protection found clean. It
/// collects digests, says when to ask about them, and keeps the answers for six hours. Asking itself is its
/// owner's work, on another thread, so that no file waits for the service. For one thread.
class RealtimeCloud {
 public:
  /// When the service was asked, the oldest first. It takes only so many questions, whoever asks.
  using Asked = Locked<std::deque<Moment>>;
  explicit RealtimeCloud(std::shared_ptr<Asked> asked) : asked_(std::move(asked)) {}

  /// The result as it is, or turned into a finding where the service knows the file or something in it. What
  /// was never asked about is noted for the next question. Another account's files only while few wait: the
  /// person's own would find no place behind them.
  engine::FileScanResult check(const std::filesystem::path& path, engine::FileScanResult result, Moment now,
                               bool is_others = false);

  /// When to ask next; nothing while an answer is awaited or there is nothing to ask. While scans are
  /// `urgent`, more digests are collected first.
  std::optional<Moment> next_question(bool urgent, Moment now);
  /// The digests of up to 250 files, to be asked about now; none before it is time. An answer must follow.
  std::vector<std::string> ask(bool urgent, Moment now);
  /// Takes the answer and gives the files that the service knows: their next scan turns into a finding. After
  /// a failure the same files are asked about again, later and later.
  std::vector<std::string> take_answer(const Result<engine::CloudDetections>& answer, Moment now);
  /// Whether no file waits for the service's word, or the service gives none.
  bool is_settled() const { return pending_.empty() || failures_ > 0; }
  /// What lies in the folder waits under its new name.
  void folder_renamed(const std::string& from, const std::string& to);

 private:
  struct Waiting {
    std::string path;
    hasher::FileHashes hashes;
    Moment at;
    bool is_others = false;
  };
  struct Answer {
    Moment at;
    /// Nothing when the service does not know the file.
    std::optional<engine::ThreatLookupResult> known;
  };

  static std::size_t persons_among(const std::vector<Waiting>& files) {
    return static_cast<std::size_t>(std::ranges::count(files, false, &Waiting::is_others));
  }
  void forget_old_answers(Moment now);
  std::optional<Moment> next_question(bool urgent, Moment now, std::deque<Moment>& asked) const;
  std::optional<Moment> blocked_until(Moment now, const std::deque<Moment>& asked) const;

  const std::shared_ptr<Asked> asked_;
  /// The oldest first, in both.
  std::deque<Waiting> waiting_;
  std::vector<Waiting> in_question_;
  /// How many of those that wait are no other account's.
  std::size_t persons_waiting_ = 0;
  /// SHA-256 and path of everything that waits or is in question.
  std::set<std::pair<std::string, std::string>> pending_;
  std::unordered_map<std::string, Answer> answers_;
  Moment oldest_answer_;
  std::optional<Moment> paused_until_;
  uint32_t failures_ = 0;
};

}  // namespace monitors
