#pragma once

#include <functional>
#include <memory>
#include <string>

#include "shell/desktop.h"

namespace shell {

/// Desktop notifications, where a service shows them. Only on the main thread.
class Notifications {
 public:
  /// `click` gets the page of the notification that a person clicked.
  Notifications(std::string program, std::function<void(const std::string& page)> click);
  ~Notifications();
  Notifications(const Notifications&) = delete;

  void show(const Notification& notification);

 private:
  struct Shown;

  std::string program_;
  /// The bus may answer when we are gone.
  std::shared_ptr<Shown> shown_;
};

}  // namespace shell
