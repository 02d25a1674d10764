/*
 * Moves an update from the first question to the restart by changing one phase under one lock.
 * check() fills in the offer, download() adds its program, and install() asks the feed again
 * before it hands both to the updater. The slow calls run with the lock free, so each method looks
 * afterwards whether its answer still applies: by the number of the check, by the phase or by the
 * identity of the program. Pages are told within the same hold that made the change.
 */
#include "updates/update_state.h"

#include "api/plain.h"
#include "base/logging.h"
#include "updates/remembered.h"

namespace updates {

namespace {

using namespace std::chrono_literals;

constexpr std::string_view kNotChecked =
    "Could not check for updates. Check your internet connection and try again.";
constexpr std::string_view kNotDownloaded =
    "The update did not download or did not verify, so nothing was installed. Try again in a few minutes.";

// The feed may write anything as the date; what is not a text leaves the date out.
AvailableUpdate notes_of(const Release& release) {
  const auto* date = release.pub_date.as<std::string>();
  return {.version = release.version,
          .date = date != nullptr ? std::optional(*date) : std::nullopt,
          .notes = unless_blank(release.notes.value_or(""))};
}

/// The sentence for a person. What passes by itself has no code.
std::string why_not_checked(const AppError& failure) {
  if (api::plain::has_no_service(failure)) return failure.message;
  if (failure.kind != error::Kind::Io)
    return api::plain::with_reference(kNotChecked, "update check", failure.message);
  // The person gets no code for this, so the log is where the cause can be found.
  logging::info("The update check did not get through: {}", failure.message);
  return std::string(kNotChecked);
}

/// The same. A download that ends with the program is nobody's problem.
std::string why_not_downloaded(const AppError& failure) {
  if (api::plain::was_stopped(failure)) return std::string(kNotDownloaded);
  return api::plain::with_reference(kNotDownloaded, "update download", failure.message);
}

}  // namespace

UpdateState::UpdateState(Services services) : services_(std::move(services)) {
  const LastRun last = recall_last_run(*services_.store, services_.running_version);
  // The lock ends with this statement, and the reference is used without it. No other thread can
  // know the object before its constructor returns.
  UpdateStatus& status = held_.lock_anyway()->status;
  status.current_version = services_.running_version;
  status.auto_check = updates_by_itself(*services_.store);
  status.not_installed = last.not_installed;
  status.whats_new_from = last.whats_new_from;
  status.whats_new_notes = last.whats_new_notes;
}

// Must not be called with the lock held: it may wait for the whole limit, and every snapshot()
// would wait with it.
Result<std::optional<Release>> UpdateState::ask(std::chrono::seconds limit) const {
  return services_.updater->ask(install_id(*services_.store), limit);
}

std::optional<std::string> UpdateState::why_blocked() const {
  const Result<> possible = services_.updater->can_install();
  return possible.ok() ? std::nullopt : std::optional(possible.error().for_person());
}

// Takes the held state instead of locking, so the pages hear of one change before the next can be
// made. The callers copy the returned reference while their hold still lasts.
const UpdateStatus& UpdateState::tell(const Held& held) const {
  services_.tell_pages(held.status);
  return held.status;
}

/// What the feed answered just now: a release to fetch, or none.
void UpdateState::take_offer(Held& held, std::optional<Release> release) {
  UpdateStatus& status = held.status;
  status.phase = release ? Phase::Available : Phase::UpToDate;
  status.available = release ? std::optional(notes_of(*release)) : std::nullopt;
  status.blocked.reset();
  status.last_checked_at = times::rfc3339(services_.clock.now());
  const auto version = release ? std::optional(release->version) : std::nullopt;
  // When the store drops its note of the failed install, the copy in the status goes too, so the
  // two agree.
  if (drop_not_installed_unless(*services_.store, version)) status.not_installed.reset();
  // Moved last, as the lines above still read the release.
  held.offered = std::move(release);
  // A program must not outlast the offer it was fetched for, since install() takes the two
  // together.
  held.program.reset();
}

UpdateStatus UpdateState::check() {
  uint64_t number = 0;
  {
    const auto held = held_.lock_anyway();
    const Phase phase = held->status.phase;
    // A new answer would go through take_offer(), which throws away a fetched program or replaces
    // the release that is being fetched.
    if (phase == Phase::Downloading || phase == Phase::Ready || phase == Phase::ManagedByStore)
      return held->status;
    // Say one check takes number 1 and a second one number 2 before the first has its answer. The
    // first then finds 2 instead of 1 and changes nothing; only the second one's answer counts.
    number = ++held->checks;
    held->status.phase = Phase::Checking;
    held->status.error.reset();
    tell(*held);
  }
  Result<std::optional<Release>> answer = ask(90s);
  // Asked before the lock is taken, as this call may wait too, and only when there is something to
  // install.
  const auto blocked = answer.ok() && *answer ? why_blocked() : std::nullopt;

  const auto held = held_.lock_anyway();
  // The phase matters beside the number: a download of the earlier offer may have begun meanwhile,
  // and this answer must not replace its release.
  if (held->checks != number || held->status.phase != Phase::Checking) return held->status;
  if (answer.ok()) {
    take_offer(*held, std::move(answer).value());
    // Set after take_offer(), which clears it.
    held->status.blocked = blocked;
  } else {
    // An earlier offer stays held after a failed check, so download() can still fetch it.
    held->status.phase = Phase::Error;
    held->status.error = why_not_checked(answer.error());
    held->status.last_checked_at = times::rfc3339(services_.clock.now());
  }
  return tell(*held);
}

Asked UpdateState::still_offered(std::chrono::seconds limit) {
  Program program;
  std::string version;
  {
    const auto held = held_.lock_anyway();
    if (held->status.phase != Phase::Ready) return Asked::NoAnswer;
    // This copy keeps the program alive while the feed is asked, so an equal pointer afterwards
    // means the very same download, without comparing the bytes.
    program = held->program;
    version = held->offered->version;
  }
  Result<std::optional<Release>> answer = ask(limit);
  // install() goes on after NoAnswer, so a feed that can't be reached does not hold back a program
  // that was verified already.
  if (!answer.ok()) return Asked::NoAnswer;
  if (*answer && (*answer)->version == version) return Asked::Offered;

  const auto held = held_.lock_anyway();
  // Once an install has begun, or another program has taken this one's place, the answer is about
  // something that is no longer waiting.
  if (held->installing || held->program != program) return Asked::NoAnswer;
  const Asked asked = *answer ? Asked::Another : Asked::Gone;
  logging::info("updates: {} is no longer what is offered ({})", version,
                asked == Asked::Another ? "Another" : "Gone");
  take_offer(*held, std::move(answer).value());
  // take_offer() leaves the progress alone, and it still says 100 from the finished download.
  held->status.progress.reset();
  tell(*held);
  return asked;
}

Result<UpdateStatus> UpdateState::download() {
  Release release;
  const auto blocked = why_blocked();
  {
    const auto held = held_.lock_anyway();
    if (held->status.phase == Phase::Downloading || held->status.phase == Phase::Ready) return held->status;
    if (!held->offered) return error::config("There is no update to download. Check for updates first.");
    held->status.blocked = blocked;
    if (blocked) return tell(*held);
    release = *held->offered;
    // Set in the same hold as the test above, so of two calls at once the second sees Downloading
    // and returns.
    held->status.phase = Phase::Downloading;
    held->status.progress = 0;
    held->status.error.reset();
    tell(*held);
  }
  // Only the download itself leaves this phase, so its release stays the one that is offered.
  const Result<Program> program = services_.updater->download(release, [&](int percent) {
    // Locks anew for each percent, so the lock must be free while the updater downloads.
    const auto held = held_.lock_anyway();
    held->status.progress = percent;
    tell(*held);
  });

  const auto held = held_.lock_anyway();
  if (program.ok()) {
    held->program = *program;
    held->status.phase = Phase::Ready;
    held->status.progress = 100;
  } else {
    // The offer stays held, so the same release can be tried again without another check.
    held->status.phase = Phase::Available;
    held->status.progress.reset();
    held->status.error = why_not_downloaded(program.error());
  }
  return tell(*held);
}

Result<> UpdateState::install() {
  const UpdateStatus before = snapshot();
  if (before.phase == Phase::Ready) {
    const Asked asked = still_offered(5s);
    const std::string gone =
        fmt::format("Version {} is no longer offered, so it was not installed. ", before.available->version);
    if (asked == Asked::Gone) return error::config(gone + "You have the version that is.");
    if (asked == Asked::Another) {
      // still_offered() has put the new offer into the status, so it is read again; a check since
      // then may have emptied it.
      const auto now = snapshot().available;
      return error::config(gone + fmt::format("Version {} is: choose Update now.", now ? now->version : ""));
    }
  }

  Release release;
  Program program;
  {
    const auto held = held_.lock_anyway();
    if (held->installing) return {};
    if (!held->offered) return error::config("There is no update to install.");
    if (held->program == nullptr) return error::config("Download the update first.");
    // Stays set after a success, so nothing can begin a second install before the restart. Only a
    // failure clears it.
    held->installing = true;
    release = *held->offered;
    program = held->program;
  }
  logging::info("updates: installing {} over {}", release.version, services_.running_version);
  // Noted before any file is touched, so the next run can tell that an install was begun even if
  // the program ends in the middle of it.
  remember_install(*services_.store, release.version, release.notes.value_or(""));
  const Result<> installed = services_.updater->install(release, *program);
  if (!installed.ok()) {
    held_.lock_anyway()->installing = false;
    return error::config(installed.error().message);
  }
  services_.restart();  // nothing else may begin until then
  return {};
}

Result<UpdateStatus> UpdateState::set_auto_check(bool on) {
  TRY(set_updates_by_itself(*services_.store, on));
  const auto held = held_.lock_anyway();
  held->status.auto_check = on;
  return tell(*held);
}

UpdateStatus UpdateState::dismiss_whats_new() {
  forget_whats_new(*services_.store);
  const auto held = held_.lock_anyway();
  held->status.whats_new_from.reset();
  held->status.whats_new_notes.reset();
  return tell(*held);
}

void UpdateState::notify_once(const std::string& version) {
  {
    const auto held = held_.lock_anyway();
    if (held->notified_version == version) return;
    // Marked before the setting is read: a person who turns notifications on later in this run
    // does not hear of this version again.
    held->notified_version = version;
  }
  // Only the text "false" turns them off; a missing setting leaves them on.
  if (services_.store->setting_or("notify_updates", "") == "false") return;
  services_.notify("Quelvane update available",
                   fmt::format("Version {} is ready to install. Open Quelvane to update.", version));
}

}  // namespace updates
