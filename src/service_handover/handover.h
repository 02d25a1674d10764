#pragma once

#include <memory>

#include "base/clock.h"
#include "base/tasks.h"
#include "base/turns.h"
#include "db/remembered.h"
#include "service_handover/choices.h"
#include "service_handover/moving.h"

namespace service_handover {

/// What the service gets from this program while it carries the work: the choices made here, the person's
/// records once, and later what was found while it was away, and the word that our copies can go.
class Handover {
 public:
  Handover(Choices choices, std::shared_ptr<schedule::ScanSchedule> schedule,
           const protection::Engines& engines, std::shared_ptr<protection_service::Ipc> service,
           const Clock& clock = system_clock())
      : choices_(std::move(choices)),
        schedule_(std::move(schedule)),
        store_(engines.services.store),
        vault_(engines.services.vault),
        service_(std::move(service)),
        clock_(clock),
        known_findings_(store_, "service.known_findings") {}

  /// Does what is due, on another thread: the service may be silent for long. Nothing while that still goes
  /// on.
  static void go_on(const std::shared_ptr<Handover>& handover, Tasks& tasks);

 private:
  void work();
  void move();
  void tell_findings();
  void tidy();

  Choices choices_;
  const std::shared_ptr<schedule::ScanSchedule> schedule_;
  const std::shared_ptr<db::Database> store_;
  const std::shared_ptr<quarantine::QuarantineVault> vault_;
  const std::shared_ptr<protection_service::Ipc> service_;
  const Clock& clock_;
  db::Remembered known_findings_;
  Turns turns_;
  std::optional<times::Time> tidied_at_;
};

}  // namespace service_handover
