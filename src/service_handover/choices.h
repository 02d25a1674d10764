#pragma once

#include <functional>
#include <optional>

#include "protection/engines.h"
#include "protection_service/transport.h"
#include "updates/start.h"

namespace service_handover {

/// Keeps the service up to date about what is chosen in this program: its own modules, updates and gaming
/// mode. What the service does not take is told again the next time. For one thread at a time.
class Choices {
 public:
  /// `update_choice` gives nothing while the program knows of none.
  Choices(protection::Engines engines, std::shared_ptr<protection_service::Ipc> service,
          std::function<std::optional<updates::Choice>()> update_choice)
      : engines_(std::move(engines)),
        service_(std::move(service)),
        update_choice_(std::move(update_choice)) {}

  void tell();

 private:
  void tell_modules();
  void tell_updates();
  void tell_gaming_mode();

  const protection::Engines engines_;
  const std::shared_ptr<protection_service::Ipc> service_;
  const std::function<std::optional<updates::Choice>()> update_choice_;
  /// What the service knows.
  std::optional<updates::Choice> told_updates_;
  bool told_gaming_mode_ = false;
};

}  // namespace service_handover
