#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "base/result.h"
#include "engine/pe_features.h"

namespace engine {

struct AiVerdict {
  /// "AI.Malware.HighConfidence", "AI.Malware.Suspicious", "Clean" or "Heuristic.Packed.Suspicious"
  std::string label;
  float confidence = 0;
  /// Never of the heuristic.
  bool malicious = false;
};

/// Judges Windows programs by their features: with a trained model where the person has one, otherwise by the
/// marks that packers leave. Built once, then only read, from any thread.
class AiEngine {
 public:
  /// Reads "malware_classifier.json" of this folder. Without a usable one the log tells why, and the engine
  /// works without a model.
  explicit AiEngine(const std::filesystem::path& models);
  ~AiEngine();

  bool has_model() const { return model_ != nullptr; }
  /// "none" without a model.
  const std::string& model_version() const { return model_version_; }

  /// The model's verdict, also when it is "Clean"; without a model the heuristic's, or nothing.
  std::optional<AiVerdict> analyze(const PeFeatures& features) const;

 private:
  struct Model;

  Result<> load_model();
  AiVerdict predict(const PeFeatures& features) const;

  std::filesystem::path model_path_;
  std::unique_ptr<const Model> model_;
  std::string model_version_ = "none";
};

}  // namespace engine
