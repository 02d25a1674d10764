#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "platform/file_events.h"
#include "scans/services.h"

namespace monitors {

/// What the protection page tells of a monitor.
struct Coverage {
  /// Folders, devices or programs.
  std::vector<std::string> watches;
  std::string how;
};

inline std::vector<std::string> as_texts(const std::vector<std::filesystem::path>& folders) {
  std::vector<std::string> texts;
  for (const std::filesystem::path& folder : folders) texts.push_back(text::valid_utf8(folder.native()));
  return texts;
}

/// What protection asks of every monitor. Each tells as `kModule` which module of state/modules.cpp it is
/// behind. Its owner keeps it behind a lock.
class Monitor {
 public:
  /// As a person reads it when the start fails.
  virtual std::string_view name() const = 0;
  virtual Coverage coverage(db::Database& store) const = 0;

  /// Does nothing while it runs. After a failure, whose text is for a person, it is stopped.
  virtual Result<> start(scans::Services services) = 0;
  /// May wait for the file in hand.
  virtual void stop() = 0;
  /// For when the protection service watches from now on.
  virtual void finish() { stop(); }

  /// Whether it watches at this moment.
  virtual bool is_running() const = 0;
  /// Folders whose files nobody sees, though it runs.
  virtual std::vector<platform::UnwatchedFolder> unwatched() const { return {}; }

 protected:
  Monitor() = default;
  Monitor(Monitor&&) = default;
  ~Monitor() = default;
};

}  // namespace monitors
