#pragma once

#include "base/clock.h"
#include "base/locked.h"
#include "updates/status.h"
#include "updates/updater.h"

namespace db {
class Database;
}

namespace updates {

/// What came of asking the feed again about a version that is ready.
enum class Asked {
  Offered,
  /// It offers another version now, which is not fetched yet.
  Another,
  /// It offers none any more.
  Gone,
  NoAnswer,
};

/// The program's own update, from the first question to the restart: one for the whole run. Any thread may
/// call anything at any time; what can't be done in the present phase changes nothing. The calls that ask the
/// feed or move files wait, so never on the main thread.
class UpdateState {
 public:
  /// All of it outlives this object.
  struct Services {
    std::shared_ptr<db::Database> store;
    std::shared_ptr<const Updater> updater;
    std::string running_version;
    /// Hears of every change, in order, with a lock held: it must not wait, nor call back.
    std::function<void(const UpdateStatus&)> tell_pages;
    std::function<void(const std::string& title, const std::string& body)> notify;
    /// Ends the program and starts it anew; returns at once.
    std::function<void()> restart;
    const Clock& clock = system_clock();
  };

  /// Recalls what the run before left behind.
  explicit UpdateState(Services services);

  UpdateStatus snapshot() const { return held_.lock_anyway()->status; }

  /// Asks the feed for a newer version. Does nothing while one is fetched or ready. A failure is told in the
  /// status.
  UpdateStatus check();
  /// Asks the feed whether it still offers the version that is ready. Another one takes its place.
  Asked still_offered(std::chrono::seconds limit);
  /// Fetches what the last check found, unless that is done, under way or of no use to this account. A failed
  /// download is told in the status; only when there is nothing to fetch, this fails.
  Result<UpdateStatus> download();
  /// Looks once more whether the version that is ready is still offered, puts it in, and restarts. A second
  /// call meanwhile does nothing.
  Result<> install();

  /// Changes nothing when the store can't keep it.
  Result<UpdateStatus> set_auto_check(bool on);
  UpdateStatus dismiss_whats_new();

  /// Notifies that this version is ready, unless it did so before or the person wants no such notifications.
  void notify_once(const std::string& version);

 private:
  struct Held {
    UpdateStatus status;
    /// What the feed offers, as status.available tells it.
    std::optional<Release> offered;
    /// The program of that very release; only in the phase "ready".
    Program program;
    std::optional<std::string> notified_version;
    /// The number of the last check. An answer to an earlier one comes too late.
    uint64_t checks = 0;
    bool installing = false;
  };

  /// The outcome of the one question that check() and still_offered() ask.
  Result<std::optional<Release>> ask(std::chrono::seconds limit) const;
  std::optional<std::string> why_blocked() const;
  void take_offer(Held& held, std::optional<Release> release);
  const UpdateStatus& tell(const Held& held) const;

  Services services_;
  /// Everything is looked at and changed in one hold. The store may be asked meanwhile.
  mutable Locked<Held> held_;
};

}  // namespace updates
