/*
 * Runs one round of handing over at a time: first the choices, then the move, and only once that
 * is finished the new findings and the tidying of the old vault. Failures in the later steps are
 * logged and left to a later round.
 */
#include "service_handover/handover.h"

#include "base/logging.h"
#include "protection_service/settings.h"
#include "service_handover/new_findings.h"
#include "service_handover/old_vault.h"

namespace service_handover {

using protection_service::settings::has_moved_across;

void Handover::go_on(const std::shared_ptr<Handover>& handover, Tasks& tasks) {
  // The task holds the turn while it works, so a call made meanwhile gets null and returns at
  // once.
  const auto turn = handover->turns_.take_if_free();
  if (turn == nullptr) return;
  // Where there is no thread, the next time finds one, or the program ends.
  tasks.run([handover, turn] { handover->work(); }).ignore();
}

void Handover::work() {
  choices_.tell();
  if (!has_moved_across(*store_)) move();
  // Asked again because the move may just have finished; then the same round goes on.
  if (!has_moved_across(*store_)) return;
  tell_findings();
  tidy();
}

void Handover::move() {
  const Result<Moved> moved = move_across({*store_, *vault_, *schedule_}, *service_);
  if (moved.ok()) logging::info("Moved across to the service: {}", moved->describe());
  else logging::warn("Moving across to the service will be tried again: {}", moved.error().message);
}

void Handover::tell_findings() {
  const Result<> told = hand_over_findings(*store_, known_findings_, *service_);
  if (!told.ok()) logging::debug("What was found here waits for the service: {}", told.error().message);
}

void Handover::tidy() {
  using namespace std::chrono_literals;
  const times::Time now = clock_.now();
  // After a tidying at 08:00, a call at 13:59 returns and one at 14:00 goes on. A clock set back
  // to 07:00 goes on too, instead of waiting for 08:00 to come round again.
  if (tidied_at_ && now >= *tidied_at_ && now - *tidied_at_ < 6h) return;
  // Noted before the attempt, so a failed one also waits six hours.
  tidied_at_ = now;
  const Result<Tidied> tidied = tidy_old_vault(*store_, *vault_, *service_, now);
  if (!tidied.ok()) logging::debug("The old vault waits for the service: {}", tidied.error().message);
  else if (tidied->did_something()) logging::info("The old vault: {}", tidied->describe());
}

}  // namespace service_handover
