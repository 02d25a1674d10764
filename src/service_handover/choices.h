#pragma once

#include <functional>
#include <optional>
#include <string>

#include "protection/engines.h"
#include "protection_service/transport.h"

namespace service_handover {

/// How this program's own updates are to go.
struct UpdateChoice {
  bool by_itself = false;
  std::optional<std::string> install_id;
  friend bool operator==(const UpdateChoice&, const UpdateChoice&) = default;
};

/// Keeps the service up to date about what is chosen in this program: its own modules, updates and gaming
/// mode. What the service does not take is told again the next time. For one thread at a time.
class Choices {
 public:
  /// `update_choice` gives nothing while the program knows of none.
  Choices(protection::Engines engines, std::shared_ptr<protection_service::Ipc> service,
          std::function<std::optional<UpdateChoice>()> update_choice)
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
  const std::function<std::optional<UpdateChoice>()> update_choice_;
  /// What the service knows.
  std::optional<UpdateChoice> told_updates_;
  bool told_gaming_mode_ = false;
};

}  // namespace service_handover
