#include "protection/monitors/ransomware_shield.h"

#include <algorithm>
#include <deque>

#include "base/clock.h"
#include "base/locked.h"
#include "base/logging.h"
#include "engine/scan_file.h"
#include "platform/answering.h"
#include "platform/personal_folders.h"
#include "protection/monitors/alerts.h"
#include "protection/monitors/ransomware_activity.h"
#include "protection/monitors/scrambled_files.h"

namespace monitors {

using namespace std::chrono_literals;

/// What the events' thread tells the shield's own.
struct RansomwareShield::Suspicions {
  Suspicions(std::vector<std::filesystem::path> protected_folders, std::shared_ptr<db::Database> store)
      : tracker(ActivityTracker(std::move(protected_folders))), alerts(std::move(store)) {}

  struct Suspicion {
    SuspiciousFolder suspicious;
    Moment since;
  };

  void hear(const std::vector<platform::FileEvent>& events);
  void add(SuspiciousFolder suspicious, Moment now);
  bool look_again(Moment now);
  std::optional<Suspicion> next();
  void look_into(const Suspicion& suspicion, const std::stop_token& stop);
  /// The life of the shield's thread.
  void run(const std::stop_token& stop);

  Locked<ActivityTracker> tracker;
  Locked<std::deque<Suspicion>> waiting;
  WakeUp wake_up;
  Alerts alerts;
};

namespace {

/// A last slash would make it another folder for whoever compares paths.
std::filesystem::path without_last_slash(const std::filesystem::path& folder) {
  return folder.has_filename() ? folder : folder.parent_path();
}

/// As events name what lies in it.
std::filesystem::path as_told(const std::filesystem::path& folder) {
  if (!platform::answers(folder)) return folder;
  std::error_code unreadable;
  const std::filesystem::path real = std::filesystem::weakly_canonical(folder, unreadable);
  return unreadable ? folder : real;
}

void raise_alert(const std::filesystem::path& folder, Alerts& alerts) {
  logging::error("RANSOMWARE ALERT: many files in {} changed quickly and now look encrypted",
                 logging::Path{folder});
  const Result<> told = alerts.raise(engine::new_threat(folder, "Ransomware Behavior Detected", "critical",
                                                        "ransomware", types::Verdict::Suspicious));
  if (!told.ok()) logging::error("The ransomware alert has to wait: {}", told.error().display());
}

}  // namespace

void RansomwareShield::Suspicions::hear(const std::vector<platform::FileEvent>& events) {
  const Moment now = Moment::clock::now();
  const auto held = tracker.lock_anyway();
  for (const platform::FileEvent& event : events) {
    if (auto suspicious = held->hear(event, now)) add(std::move(*suspicious), now);
  }
}

void RansomwareShield::Suspicions::add(SuspiciousFolder suspicious, Moment now) {
  waiting.lock_anyway()->push_back({std::move(suspicious), now});
  wake_up.raise();
}

/// Whether a folder has its quiet.
bool RansomwareShield::Suspicions::look_again(Moment now) {
  const auto held = tracker.lock_anyway();
  for (SuspiciousFolder& suspicious : held->after_quiet(now)) add(std::move(suspicious), now);
  return held->any_quiet();
}

std::optional<RansomwareShield::Suspicions::Suspicion> RansomwareShield::Suspicions::next() {
  const auto held = waiting.lock_anyway();
  if (held->empty()) return std::nullopt;
  Suspicion first = std::move(held->front());
  held->pop_front();
  return first;
}

void RansomwareShield::Suspicions::look_into(const Suspicion& suspicion, const std::stop_token& stop) {
  constexpr auto kUntilWritten = 1s;
  const auto& [folder, files, is_by_name] = suspicion.suspicious;
  if (!system_clock().wait(stop, suspicion.since + kUntilWritten - Moment::clock::now())) return;
  const bool is_encrypted = is_by_name ? some_look_random(files) : most_are_scrambled(files);
  if (tracker.lock_anyway()->looked(suspicion.suspicious, is_encrypted, Moment::clock::now())) {
    raise_alert(folder, alerts);
  }
  if (!is_encrypted)
    logging::info("Many files changed in {}, and they do not look encrypted", folder.native());
}

void RansomwareShield::Suspicions::run(const std::stop_token& stop) {
  while (!stop.stop_requested()) {
    alerts.raise_waiting();
    const bool any_quiet = look_again(Moment::clock::now());
    if (const auto suspicion = next()) look_into(*suspicion, stop);
    else system_clock().wait(stop, any_quiet || alerts.any_waiting() ? 5s : 24h, {&wake_up});
  }
}

RansomwareShield::RansomwareShield(Tasks& tasks, std::shared_ptr<platform::FileEvents> events,
                                   std::vector<std::filesystem::path> protected_dirs)
    : events_(std::move(events)), protected_dirs_(std::move(protected_dirs)), thread_(tasks) {}

std::vector<std::filesystem::path> RansomwareShield::get_default_protected_dirs() {
  using platform::PersonalFolder;
  std::vector<std::filesystem::path> folders;
  for (const PersonalFolder folder : {PersonalFolder::Documents, PersonalFolder::Pictures,
                                      PersonalFolder::Desktop, PersonalFolder::Videos, PersonalFolder::Music})
    folders.push_back(platform::personal_folder(folder));
  return folders;
}

Coverage RansomwareShield::coverage(db::Database&) const {
  return {.watches = as_texts(protected_dirs_),
          .how =
              "Warns when many different files in one of these folders change or are renamed within 10 "
              "seconds and then look encrypted, or when files are given an extension ransomware is known "
              "for. It alerts; it does not block."};
}

Result<> RansomwareShield::start(std::shared_ptr<db::Database> store) {
  if (is_running()) return {};
  stop();
  std::vector<std::filesystem::path> told;
  std::ranges::transform(protected_dirs_, std::back_inserter(told), as_told);
  suspicions_ = std::make_shared<Suspicions>(std::move(told), std::move(store));
  const auto failed = [](const AppError& why) {
    return error::config("Failed to create ransomware watcher: " + why.message);
  };
  const Result<> checking =
      thread_.start("", [suspicions = suspicions_](const std::stop_token& stop) { suspicions->run(stop); });
  if (!checking.ok()) return failed(checking.error());
  auto watch =
      events_->watch(protected_dirs_,
                     {.events = [suspicions = suspicions_](const auto& events) { suspicions->hear(events); },
                      .unwatched =
                          [](const platform::UnwatchedFolder& unwatched) {
                            logging::warn("Ransomware shield: failed to watch {}: {}",
                                          unwatched.folder.native(), unwatched.error.message);
                          }});
  if (!watch.ok()) {
    thread_.stop();
    return failed(watch.error());
  }
  watch_ = std::move(watch).value();
  for (const auto& folder : protected_dirs_)
    logging::info("Ransomware shield: protecting {}", folder.native());
  logging::info("Ransomware shield started");
  return {};
}

void RansomwareShield::stop() {
  if (watch_ == nullptr) return;
  watch_.reset();
  thread_.stop();
  logging::info("Ransomware shield stopped");
}

std::string RansomwareShield::untold() const {
  return watch_ == nullptr ? "" : suspicions_->alerts.problem();
}

std::vector<platform::UnwatchedFolder> RansomwareShield::unwatched() const {
  return watch_ == nullptr ? std::vector<platform::UnwatchedFolder>() : watch_->unwatched();
}

void RansomwareShield::add_protected_dir(const std::filesystem::path& folder) {
  const std::filesystem::path added = without_last_slash(folder);
  if (std::ranges::find(protected_dirs_, added) != protected_dirs_.end()) return;
  protected_dirs_.push_back(added);
  if (watch_ == nullptr) return;
  suspicions_->tracker.lock_anyway()->protect(as_told(added));
  watch_->add(added);
}

void RansomwareShield::remove_protected_dir(const std::filesystem::path& folder) {
  const std::filesystem::path removed = without_last_slash(folder);
  if (std::erase(protected_dirs_, removed) != 0 && watch_ != nullptr) watch_->remove(removed);
}

}  // namespace monitors
