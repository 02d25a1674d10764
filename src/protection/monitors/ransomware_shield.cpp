/*
 * Watches the protected folders and stores an alert when many files in one of them change and then
 * prove scrambled. The events' thread brings its batches to hear, which tells the trackers and
 * queues the folders they find suspicious. A second thread takes these from the queue, reads the
 * files a little later and reports back to the tracker, which decides on the alert. Both threads
 * share the trackers and queues under locks, one for the person's own files and one for other
 * accounts'. Each side that is watched gets its own pair, while the record of vanished documents
 * is common to all.
 */
#include "protection/monitors/ransomware_shield.h"

#include <algorithm>
#include <deque>

#include "base/clock.h"
#include "base/files.h"
#include "base/locked.h"
#include "base/logging.h"
#include "base/times.h"
#include "db/database.h"
#include "engine/scan_file.h"
#include "platform/accounts.h"
#include "platform/mounts.h"
#include "platform/personal_folders.h"
#include "protection/monitors/ransomware_activity.h"
#include "protection/monitors/scrambled_files.h"

namespace monitors {

using namespace std::chrono_literals;

/// What the events' thread tells the shield's own.
struct RansomwareShield::Suspicions {
  /// What happens to one owner's files, and which folders wait to be looked into for that.
  struct Activity {
    struct Suspicion {
      SuspiciousFolder folder;
      // When it was queued. The wait before the files are read counts from here.
      Moment since;
    };

    // To be called with the activity locked. Folders whose quiet has ended queue up behind those
    // that wait already, and the oldest goes first.
    std::optional<Suspicion> next(Moment now) {
      for (SuspiciousFolder& folder : tracker.to_look_at_again(now))
        waiting.push_back({std::move(folder), now});
      if (waiting.empty()) return std::nullopt;
      Suspicion first = std::move(waiting.front());
      waiting.pop_front();
      return first;
    }

    // Under the same lock as the queue, so that a folder the tracker has just reported is in the
    // queue before the other thread can ask.
    ActivityTracker tracker;
    std::deque<Suspicion> waiting = {};
  };

  /// With a tracker that has heard nothing yet.
  Suspicions(const ActivityTracker& tracker, std::shared_ptr<db::Database> store)
      : persons(Activity{tracker}), others(Activity{tracker}), store(std::move(store)) {}

  void hear(const std::vector<platform::FileEvent>& events);
  /// False when nothing waits.
  bool look_into_next(Locked<Activity>& activity, const std::stop_token& stop);
  /// The life of a thread.
  void run(const std::stop_token& stop);
  /// Nobody waits for the thread.
  void close() {
    // Set before the thread is woken: otherwise it could look, find nothing over and go back to
    // sleep for up to a day.
    is_over = true;
    wake_up.raise();
  }
  bool is_closed() const { return is_over; }

  /// In a shared folder, other accounts may have as many files as they like: what happens to the person's own
  /// must not be lost among them.
  Locked<Activity> persons;
  Locked<Activity> others;
  /// For the events' thread. On most computers they never do.
  bool others_came = false;
  WakeUp wake_up;
  std::atomic<bool> is_over = false;
  const std::shared_ptr<db::Database> store;
};

namespace {

constexpr std::string_view kFailed = "Failed to create ransomware watcher";

/// A last slash would make it another folder for whoever compares paths.
std::filesystem::path without_last_slash(const std::filesystem::path& folder) {
  // "/home/anna/Letters/" has no file name, and its parent is "/home/anna/Letters". The root stays
  // as it is, being its own parent.
  return folder.has_filename() ? folder : folder.parent_path();
}

/// Whose file it is. Nothing when it is gone.
std::optional<bool> is_another_accounts(const platform::FileEvent& event) {
  // The name is gone, so there is no file left whose owner could be asked. One that vanishes
  // between its event and the question below ends up the same way.
  if (platform::removes_name(event.kind)) return std::nullopt;
  const Result<files::Facts> facts = files::facts(event.path, files::Links::Refuse);
  if (!facts.ok()) return std::nullopt;
  return platform::is_another_accounts(facts->owner);
}

void raise_alert(const std::filesystem::path& folder, db::Database& store) {
  logging::error("RANSOMWARE ALERT: many files in {} changed quickly and now look encrypted",
                 logging::Path{folder});
  store.insert_alert(engine::new_threat(folder, "Ransomware Behavior Detected", "critical", "ransomware",
                                        types::Verdict::Suspicious));
}

}  // namespace

void RansomwareShield::Suspicions::hear(const std::vector<platform::FileEvent>& events) {
  // One time for the whole batch: its events count as having happened at once.
  const Moment now = Moment::clock::now();
  for (auto* activity : {&persons, &others}) activity->lock_anyway()->tracker.follow_moves();
  for (const platform::FileEvent& event : events) {
    const std::optional<bool> is_others = is_another_accounts(event);
    // Without an owner it can't be said whose file it was, so both trackers hear of it, the second
    // one once other accounts' files have been seen.
    if (!is_others) {
      persons.lock_anyway()->tracker.hear_of_gone(event, now);
      if (others_came) others.lock_anyway()->tracker.hear_of_gone(event, now);
      continue;
    }
    others_came = others_came || *is_others;
    // Held until the folder is queued, and let go after each event, so that the other thread gets
    // its turn within a long batch.
    const auto activity = (*is_others ? others : persons).lock_anyway();
    auto suspicious = activity->tracker.hear(event, now);
    if (!suspicious) continue;
    activity->waiting.push_back({std::move(*suspicious), now});
    wake_up.raise();
  }
}

bool RansomwareShield::Suspicions::look_into_next(Locked<Activity>& activity, const std::stop_token& stop) {
  constexpr auto kUntilWritten = 1s;
  // The lock lasts for this statement. The waiting and reading below go on without it, so events
  // are still heard meanwhile.
  std::optional<Activity::Suspicion> next = activity.lock_anyway()->next(Moment::clock::now());
  if (!next) return false;
  // These are references into next->folder: what is noted in the files below reaches the tracker
  // with it.
  auto& [folder, files, is_by_name] = next->folder;
  // Files may still be half written when their folder becomes suspicious. One queued 0.4 seconds
  // ago waits another 0.6. When stopped, this gives true although nothing was looked at, and the
  // loop in run ends by its own condition.
  if (!system_clock().wait(stop, next->since + kUntilWritten - Moment::clock::now()) || is_over) return true;
  for (SuspiciousFile& file : files) {
    file.is_scrambled = is_by_name ? looks_random(file.path) : is_scrambled(file.path);
    const Result<files::Facts> facts = files::facts(file.path, files::Links::Refuse);
    // The tracker counts in Moments, so the file's age is taken from the clock of file times and
    // subtracted from now: written 3 seconds ago, at Moment 500 s, gives 497 s. Without facts, the
    // time stays at its default.
    if (facts.ok()) file.written = Moment::clock::now() - (times::now() - facts->modified);
  }
  // Has to follow every look, as the tracker tells nothing more of the folder until then. It gets
  // a copy, since the folder and its files are still needed for the messages below. The lock is
  // gone before the alert is stored.
  if (activity.lock_anyway()->tracker.looked(next->folder, Moment::clock::now())) {
    raise_alert(folder, *store);
  } else if (std::ranges::find(files, true, &SuspiciousFile::is_scrambled) == files.end()) {
    // A file about which the look could tell nothing doesn't equal true, so it counts here like
    // one that isn't scrambled.
    logging::info("Many files changed in {}, and they do not look encrypted", folder.native());
  } else {
    logging::info("Many files changed in {}, and too few older ones were lost", folder.native());
  }
  return true;
}

void RansomwareShield::Suspicions::run(const std::stop_token& stop) {
  struct Closing {
    Suspicions& suspicions;
    ~Closing() { suspicions.close(); }  // also after an exception
  } const closing{*this};
  while (!stop.stop_requested() && !is_over) {
    // The person's own folders go first, and after each look they are asked again: others get a
    // turn when none of the person's waits.
    if (look_into_next(persons, stop) || look_into_next(others, stop)) continue;
    // The first lock may still be held while the second is taken. This can't block against hear,
    // which never holds both at once.
    const bool any_waits =
        persons.lock_anyway()->tracker.any_waits() || others.lock_anyway()->tracker.any_waits();
    // A tracker that waits for something has to be asked every second. Otherwise the thread sleeps
    // until hear or close wakes it.
    system_clock().wait(stop, any_waits ? 1s : 24h, {&wake_up});
  }
}

RansomwareShield::RansomwareShield(Tasks& tasks, std::shared_ptr<platform::FileEvents> events,
                                   std::vector<std::filesystem::path> protected_dirs)
    : protected_dirs_(std::move(protected_dirs)), sides_{&tasks, std::move(events)} {}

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

WatchSides<RansomwareShield::Suspicions>::Make RansomwareShield::side_maker() const {
  // A protected folder that is reached through a link has another path in events, and compared
  // with that the tracker wouldn't find its files in it.
  std::vector<std::filesystem::path> places;  // as events name them
  std::ranges::transform(protected_dirs_, std::back_inserter(places), platform::real_place);
  const auto tell = [](const platform::UnwatchedFolder& unwatched) {
    logging::warn("Ransomware shield: failed to watch {}: {}", unwatched.folder.native(),
                  unwatched.error.message);
  };
  // The tracker is a pattern that has heard nothing: each side copies it, and the copies share
  // vanished_. The store and the list of folders are taken as they are now, so both must be set
  // before side_maker is called, and later changes don't reach sides made earlier.
  return [=, tracker = ActivityTracker(places, vanished_), store = store_](
             const auto&, platform::Reach, const Tasks::Start& start) -> WatchSides<Suspicions>::Side {
    const auto suspicions = std::make_shared<Suspicions>(tracker, store);
    // Holds a share of the suspicions, so they last as long as the thread's function does.
    const auto look = [=](const std::stop_token& stop) { suspicions->run(stop); };
    return {.heard = suspicions,
            .start_threads = [=] { return error::or_tell(kFailed, start("", look)); },
            .receiver = {.unwatched = tell}};
  };
}

Result<> RansomwareShield::start(std::shared_ptr<db::Database> store) {
  if (is_running()) return {};
  // Must come before side_maker, which copies it into the sides.
  store_ = std::move(store);
  TRY(sides_.start(protected_dirs_, kFailed, side_maker()));
  for (const auto& folder : protected_dirs_)
    logging::info("Ransomware shield: protecting {}", folder.native());
  logging::info("Ransomware shield started");
  return {};
}

void RansomwareShield::stop() {
  if (!sides_.folders) return;
  sides_.stop();
  logging::info("Ransomware shield stopped");
}

bool RansomwareShield::is_running() const { return sides_.is_running(); }

Result<> RansomwareShield::add_protected_dir(const std::filesystem::path& folder,
                                             const std::stop_token& stop) {
  const std::filesystem::path added = without_last_slash(folder);
  if (std::ranges::find(protected_dirs_, added) != protected_dirs_.end()) return {};
  // With very many folders below, it may fail later; the status then says so.
  const auto watch = [&]() -> Result<> {
    // Shared with the callback, which may be called after this function has returned.
    const auto is_known = std::make_shared<WakeUp>();
    // A trial that ignores its events, to learn whether the folder can be watched at all before a
    // side is made for it. If nothing is known after 2 seconds, the folder is added all the same.
    const auto trial = TRY(sides_.events->watch(
        added, {.events = [](const auto&) {}, .told_until = [=](const auto&) { is_known->raise(); }}));
    system_clock().wait(stop, 2s, {is_known.get()});
    if (const auto unwatched = trial->unwatched()) return unwatched->error;
    return sides_.add(added, kFailed, side_maker());
  };
  // Added before watch runs, because side_maker reads this list and the new tracker has to know
  // the folder. If watching fails, it is still the last entry and is taken off again.
  protected_dirs_.push_back(added);
  // Before start there is nothing to watch with; start will take the folder from the list.
  if (!sides_.folders) return {};
  Result<> watched = error::or_tell("Failed to watch " + added.native(), watch());
  if (!watched.ok()) protected_dirs_.pop_back();
  return watched;
}

void RansomwareShield::remove_protected_dir(const std::filesystem::path& folder) {
  // Cut in the same way as when it was added, or "Letters/" wouldn't be found as "Letters".
  const std::filesystem::path removed = without_last_slash(folder);
  if (std::erase(protected_dirs_, removed) != 0 && sides_.folders) sides_.remove(removed);
}

}  // namespace monitors
