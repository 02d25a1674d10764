/*
 * Judges a program by its feature values, either with a small neural network or by counting the
 * marks of packing. The constructor tries to load the network from a JSON file; load_model checks
 * its dimensions and sets model_ only when all of them fit. From then on analyze chooses by model_
 * alone: predict runs the values through three layers to one score, and judge_packing is used only
 * when there is no model.
 */
#include "engine/ai.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <span>
#include <vector>

#include "base/files.h"
#include "base/logging.h"
#include "base/record.h"

namespace engine {

namespace {

constexpr std::size_t kInputs = PeFeatures::kCount;
constexpr std::size_t kFirst = 64;
constexpr std::size_t kSecond = 32;
constexpr uint64_t kLargestModel = 16 * 1024 * 1024;

/// The model's file. A row of a matrix belongs to one input of its layer, a column to one output.
struct ModelWeights {
  using Matrix = std::vector<std::vector<double>>;
  std::string version;
  Matrix w1;
  std::vector<double> b1;
  Matrix w2;
  std::vector<double> b2;
  Matrix w3;
  std::vector<double> b3;

  static constexpr auto fields =
      record::fields(record::field("version", &ModelWeights::version), record::field("w1", &ModelWeights::w1),
                     record::field("b1", &ModelWeights::b1), record::field("w2", &ModelWeights::w2),
                     record::field("b2", &ModelWeights::b2), record::field("w3", &ModelWeights::w3),
                     record::field("b3", &ModelWeights::b3));
};

/// The seven values may also stand in a list, in their order.
Json with_names(Json json) {
  auto* list = json.as<Json::Array>();
  // Anything but a list of exactly seven values goes on unchanged, and record::from_json decides
  // about it.
  if (list == nullptr || list->size() != std::tuple_size_v<decltype(ModelWeights::fields)>) return json;
  Json::Object named;
  // The fields are visited in order, and named.size() is read before each push, so it is the index
  // of the next list entry. Reordering ModelWeights::fields would therefore give the values of
  // such a list to the wrong names.
  std::apply(
      [&](const auto&... field) {
        (named.push_back({field.name, (*list)[named.size()]}), ...);
      },
      ModelWeights::fields);
  return named;
}

/// One layer of the network.
struct Layer {
  /// Row by row.
  std::vector<float> weights;
  std::vector<float> bias;

  // Multiplies the inputs by the matrix and adds the bias. With 64 outputs, the weight from input
  // 2 to output 5 is at 2 * 64 + 5 = 133. Nothing is checked here: there must be one row for each
  // input and one column for each bias value, which load_model sees to.
  std::vector<float> apply(std::span<const float> inputs) const {
    std::vector<float> outputs(bias.size());
    for (std::size_t row = 0; row < inputs.size(); ++row)
      for (std::size_t column = 0; column < outputs.size(); ++column)
        outputs[column] += inputs[row] * weights[row * outputs.size() + column];
    for (std::size_t column = 0; column < outputs.size(); ++column) outputs[column] += bias[column];
    return outputs;
  }
};

std::vector<float> without_negatives(std::vector<float> values) {
  // NaN also becomes 0, because it is not greater than 0.
  for (float& value : values) value = value > 0 ? value : 0;
  return values;
}

// Checks only the width of the rows. Their number and the length of the bias must have been
// checked before, as load_model does.
Result<Layer> layer(const ModelWeights::Matrix& weights, const std::vector<double>& bias,
                    std::size_t columns) {
  Layer made;
  for (const std::vector<double>& row : weights) {
    if (row.size() != columns)
      return error::config(fmt::format("Expected {} cols, got {}", columns, row.size()));
    for (const double weight : row) made.weights.push_back(static_cast<float>(weight));
  }
  for (const double value : bias) made.bias.push_back(static_cast<float>(value));
  return made;
}

}  // namespace

struct AiEngine::Model {
  Layer first;
  Layer second;
  Layer last;
};

AiEngine::AiEngine(const std::filesystem::path& models) : model_path_(models / "malware_classifier.json") {
  // With an error code, exists doesn't throw; a path that can't be examined counts as having no
  // model.
  std::error_code ignored;
  if (!std::filesystem::exists(model_path_, ignored)) {
    logging::info("No AI model found at \"{}\" — AI inference disabled", model_path_.native());
  } else if (const auto loaded = load_model(); !loaded.ok()) {
    logging::warn("Failed to load AI model: {}", loaded.error().message);
  }
}

// Defined here because the unique_ptr needs the complete Model to delete it, and the header only
// declares that type.
AiEngine::~AiEngine() = default;

Result<> AiEngine::load_model() {
  constexpr std::string_view kInvalid = "Invalid model format";
  const auto text = TRY(error::or_tell("Cannot read model file", files::read(model_path_, kLargestModel)));
  Json json = TRY(error::or_tell(kInvalid, json::parse(text)));
  const auto weights =
      TRY(error::or_tell(kInvalid, record::from_json<ModelWeights>(with_names(std::move(json)))));

  const auto fits = [](const auto& matrix, std::size_t rows, const auto& bias, std::size_t columns) {
    return matrix.size() == rows && bias.size() == columns;
  };
  if (!fits(weights.w1, kInputs, weights.b1, kFirst)) return error::config("Layer 1 dimension mismatch");
  if (!fits(weights.w2, kFirst, weights.b2, kSecond)) return error::config("Layer 2 dimension mismatch");
  if (!fits(weights.w3, kSecond, weights.b3, 1)) return error::config("Layer 3 dimension mismatch");
  Layer first = TRY(layer(weights.w1, weights.b1, kFirst));
  Layer second = TRY(layer(weights.w2, weights.b2, kSecond));
  Layer last = TRY(layer(weights.w3, weights.b3, 1));
  // Comes after every step that can return an error, so a failed load leaves model_ null and the
  // version at "none".
  model_ = std::make_unique<const Model>(Model{std::move(first), std::move(second), std::move(last)});
  model_version_ = weights.version;
  logging::info("AI model loaded (version {})", model_version_);
  return {};
}

// Reads model_ without testing it, so a model must be loaded; analyze makes sure of that.
AiVerdict AiEngine::predict(const PeFeatures& features) const {
  const auto first = without_negatives(model_->first.apply(features.values));
  const auto second = without_negatives(model_->second.apply(first));
  // Squeezes the last layer's single value into 0 to 1. A value of 0 gives 0.5, which is "Clean";
  // 2 gives about 0.88, "Suspicious"; 3 gives about 0.953, "HighConfidence". The confidence is
  // this score even for "Clean", where a low number speaks for the program.
  const float output = 1 / (1 + std::exp(-model_->last.apply(second).front()));
  const bool malicious = output >= 0.75F;
  if (output >= 0.95F) return {"AI.Malware.HighConfidence", output, malicious};
  return {malicious ? "AI.Malware.Suspicious" : "Clean", output, malicious};
}

namespace {

/// Counts the marks of packed programs. A .NET program is never judged so: its ordinary form has some of
/// them.
std::optional<AiVerdict> judge_packing(const PeFeatures& features) {
  if (features.has_clr_header) return std::nullopt;
  const auto& values = features.values;
  using enum PeFeatures::Index;
  const float entropy = values[kHighestEntropy];
  int points = 0;
  std::vector<std::string_view> reasons;
  const auto add = [&](int more, std::string_view reason) {
    points += more;
    reasons.push_back(reason);
  };
  // Only one of the two entropy marks can count, so entropy adds 2 points, 1 or none here.
  if (entropy >= 0.9F) add(2, "a section is compressed or encrypted");
  else if (entropy >= 0.85F) add(1, "a section has unusually high entropy");
  if (values[kWritableCode] > 0) add(2, "a section is both writable and executable");
  if (values[kStartsOutsideFirstSection] > 0.5F) add(1, "execution starts outside the first section");
  if (values[kUnusualSectionNames] >= 0.5F) add(1, "most section names are non-standard");
  // Few imports count only together with high entropy, as a small ordinary program may have few as
  // well.
  if (values[kImports] < 0.01F && entropy >= 0.85F) add(1, "almost no imports for its size");
  // No single mark is enough. Entropy of 0.87 (1), a writable code section (2) and a start outside
  // the first section (1) just reach 4.
  if (points < 4) return std::nullopt;
  logging::info("Packer heuristic (score {}): {}", points, fmt::join(reasons, ", "));
  // 4 points give 0.55, and each further point adds 0.05. All marks together make 7 points and so
  // 0.70; the upper bound matters only if marks are added.
  const float confidence = std::min(0.55F + 0.05F * static_cast<float>(points - 4), 0.75F);
  return AiVerdict{"Heuristic.Packed.Suspicious", confidence, false};
}

}  // namespace

std::optional<AiVerdict> AiEngine::analyze(const PeFeatures& features) const {
  return model_ != nullptr ? predict(features) : judge_packing(features);
}

}  // namespace engine
