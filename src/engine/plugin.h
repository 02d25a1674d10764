#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/hasher.h"

/// Further scan engines that every file is shown to. The program brings none of its own.
namespace engine::plugin {

struct EngineFinding {
  std::string name;
  std::string severity;
  std::string threat_type;
  /// Otherwise the file is only suspicious.
  bool malicious = false;
};

/// Called from many threads at once.
class DetectionEngine {
 public:
  virtual ~DetectionEngine() = default;
  /// For the log.
  virtual std::string display_name() const = 0;
  virtual std::optional<EngineFinding> inspect(const std::filesystem::path& file,
                                               const hasher::FileHashes& hashes) const = 0;
};

using Engines = std::vector<std::shared_ptr<const DetectionEngine>>;

void add(std::shared_ptr<const DetectionEngine> engine);
/// In the order in which they were added.
Engines registered();

}  // namespace engine::plugin
