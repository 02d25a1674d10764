/*
 * Writes small programs and models into a private folder and checks what extract_pe_features reads
 * from a program and what AiEngine concludes from it. The helper features() saves the bytes and
 * returns the values, which then go to analyze(). Without a model file in its folder the engine
 * judges by rules for packed programs; with one, the model's output decides the label. The tests
 * write the model before they construct an engine, and expect has_model() to be settled right
 * afterwards.
 */
#include "engine/ai.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/logging.h"
#include "private_folder.h"
#include "program_fixture.h"

namespace {

using engine::AiEngine;
using engine::PeFeatures;
using testing::FloatNear;

/// As packed or encrypted content looks.
std::string noise(std::size_t size) {
  std::string bytes;
  for (uint32_t state = 1; bytes.size() < size;) {
    // The sum wraps at 32 bits, as intended. The fixed start gives the same bytes on every run,
    // and the top byte is taken because the low bits of such a generator repeat after a few steps.
    state = state * 1664525 + 1013904223;
    bytes += static_cast<char>(state >> 24);
  }
  return bytes;
}

class Classifier : public testing::Test {
 protected:
  // Every call overwrites the same file. The result is empty when the content is not a program
  // that the classifier reads; a failure to write or open it throws instead.
  std::optional<PeFeatures> features(const std::string& content) {
    const auto file = folder_.path() / "program.exe";
    files::replace(file, content).value();
    return engine::extract_pe_features(files::open_regular(file).value());
  }

  PrivateFolder folder_;
};

// In a PE section's flags: code that may be read, written and executed.
constexpr uint32_t kWritableCode = 0xe0000020;
// One of the five counts as suspicious, which gives the 1 / 10 expected below.
const std::vector<std::string> kImports{"CreateFileW", "ReadFile", "VirtualAllocEx", "CloseHandle",
                                        "ExitProcess"};

TEST_F(Classifier, ReadsAProgram) {
  ProgramFixture program{.sections = {{".text", std::string(4096, 'a')},
                                      {".rsrc", noise(1024), 0x40000040},
                                      {"UPX1", std::string(512, 'b'), kWritableCode}},
                         .imports = kImports};
  // The two kinds differ in the layout of their headers, yet only kIs64Bit may change.
  for (const bool is_64_bit : {false, true}) {
    program.is_64_bit = is_64_bit;
    const std::string bytes = program.bytes();
    const auto found = features(bytes);
    ASSERT_TRUE(found);
    const auto size = static_cast<float>(bytes.size());
    // Counts and sizes are scaled. Three sections are listed above but 4 are expected, as the
    // imports need one too. The section of equal letters has an entropy of 0. The noise stays at
    // 0.98 because 1024 bytes cannot spread evenly over 256 values. UPX1 is the one unusual name
    // among the four sections, hence 1 / 4.
    const std::pair<PeFeatures::Index, float> expected[] = {
        {PeFeatures::kFileSize, std::log(size) / 25},
        {PeFeatures::kSections, 4 / 20.0F},
        {PeFeatures::kLowestEntropy, 0},
        {PeFeatures::kHighestEntropy, 0.98F},
        {PeFeatures::kImports, 5 / 500.0F},
        {PeFeatures::kExports, 0},
        {PeFeatures::kIs64Bit, is_64_bit ? 1 : 0},
        {PeFeatures::kHasRelocations, 0},
        {PeFeatures::kHasOptionalHeader, 1},
        {PeFeatures::kHeaderShare, 1024 / size},
        {PeFeatures::kCodeShare, 512 / size},
        {PeFeatures::kWritableCode, 1 / 5.0F},
        {PeFeatures::kSuspiciousImports, 1 / 10.0F},
        {PeFeatures::kUnusualSectionNames, 1 / 4.0F},
        {PeFeatures::kResourceShare, 1024 / size},
        {PeFeatures::kStartsOutsideFirstSection, 0},
    };
    for (const auto& [index, value] : expected)
      EXPECT_THAT(found->values[index], FloatNear(value, 0.01)) << "feature " << index;
  }
}

TEST_F(Classifier, LeavesOtherFilesAlone) {
  const std::string program = ProgramFixture{.sections = {{".text", "code"}}}.bytes();
  // The unchanged program has to be accepted, or the refusals below would prove nothing.
  ASSERT_TRUE(features(program));
  // Overwrites bytes in place, so the length and all other offsets stay as they were.
  const auto changed = [&](std::size_t at, std::string_view bytes) {
    return std::string(program).replace(at, bytes.size(), bytes);
  };
  EXPECT_FALSE(features(""));
  // The first header takes 64 bytes and ends with the offset of the next one, at 60.
  EXPECT_FALSE(features(program.substr(0, 63)));
  EXPECT_FALSE(features(program.substr(0, 300))) << "the section table is cut";
  EXPECT_FALSE(features(changed(0, "\xcf\xfa\xed\xfe")));
  // Linux kernels can begin like a Windows program. Their own marks, at 56 for one processor and
  // at 514 for another, tell them apart.
  EXPECT_FALSE(features(changed(56, "ARMd")));
  EXPECT_FALSE(features(changed(514, "HdrS")));
  EXPECT_FALSE(features(changed(60, "\xff\xff\xff\xff"))) << "headers behind the end";
}

// With no section to look at, the lowest entropy keeps its starting value of 1 and the highest its
// 0, and the share of unusual names must not become a division by zero.
TEST_F(Classifier, ReadsAProgramWithoutSections) {
  const auto found = features(ProgramFixture{}.bytes());
  ASSERT_TRUE(found);
  EXPECT_EQ(found->values[PeFeatures::kLowestEntropy], 1);
  EXPECT_EQ(found->values[PeFeatures::kHighestEntropy], 0);
  EXPECT_EQ(found->values[PeFeatures::kUnusualSectionNames], 0);
}

TEST_F(Classifier, RecognisesPackedProgramsWithoutAModel) {
  const AiEngine engine(folder_.path());
  EXPECT_FALSE(engine.has_model());
  EXPECT_EQ(engine.model_version(), "none");

  const std::string packed = noise(8192);
  const std::string plain(8192, 'a');
  // Used as the address where a program starts, beyond its first section.
  const uint32_t outside = 0x20000;
  // Neighbouring cases differ in few traits. Packed content alone is not enough, as the installer
  // shows. Packed writable code that the program starts outside of gives 0.60, and odd names
  // without imports raise it to 0.70. Without packed content the odd names are needed for 0.55.
  // The .NET program has the traits of the 0.70 case and still gets no verdict.
  const struct {
    const char* what;
    ProgramFixture program;
    float confidence;  ///< 0: no verdict
  } cases[] = {
      {"ordinary", {{{".text", plain}, {".data", plain}}, kImports}, 0},
      {"an installer with packed data", {{{".text", plain}, {".data", packed}}, kImports}, 0},
      {"packed", {{{".text", packed, kWritableCode}, {".data", plain}}, kImports, outside}, 0.60F},
      {"packed, with odd names and no imports",
       {{{"a", packed, kWritableCode}, {"b", plain}}, {}, outside},
       0.70F},
      {"no packed section", {{{".text", plain, kWritableCode}, {".data", plain}}, kImports, outside}, 0},
      {"the same with odd names", {{{"a", plain, kWritableCode}, {"b", plain}}, kImports, outside}, 0.55F},
      {".NET", {{{"a", packed, kWritableCode}, {"b", plain}}, {}, outside, true, true}, 0},
  };
  for (const auto& [what, program, confidence] : cases) {
    const auto verdict = engine.analyze(features(program.bytes()).value());
    ASSERT_EQ(verdict.has_value(), confidence > 0) << what;
    if (!verdict) continue;
    EXPECT_EQ(verdict->label, "Heuristic.Packed.Suspicious") << what;
    EXPECT_THAT(verdict->confidence, FloatNear(confidence, 1e-6)) << what;
    // The rules only raise a suspicion; they never call a program malicious by themselves.
    EXPECT_FALSE(verdict->malicious) << what;
  }
}

/// A model's file whose output depends on its last number alone, unless `w1` says otherwise.
struct ModelFixture {
  // The layers go from 20 inputs to 64 nodes, then to 32, then to one output, and each matrix has
  // to fit the next.
  std::string w1 = matrix(20, 64);
  std::string w2 = matrix(64, 32);
  // Begins with its own comma, so that an empty text leaves the field out and the JSON stays well
  // formed.
  std::string last = R"(,"b3":[0])";

  static std::string list(const std::string& item, int count) {
    std::string text = item;
    for (int i = 1; i < count; ++i) text += "," + item;
    return "[" + text + "]";
  }
  static std::string matrix(int rows, int columns) { return list(list("0", columns), rows); }
  // Weights of zero cancel whatever comes in, so w3 lets nothing through and b3 alone is the
  // output. Doubled braces stand for single ones in the format.
  std::string text() const {
    return fmt::format(R"({{"version":"7","w1":{},"b1":{},"w2":{},"b2":{},"w3":{}{}}})", w1, list("0.5", 64),
                       w2, list("0", 32), matrix(32, 1), last);
  }
};

TEST_F(Classifier, AsksItsModel) {
  // Pairs close to the limits: 3 is still high confidence and 2.9 no longer, while 1.09 is already
  // clean. The last makes sure that a far negative output causes no trouble.
  const std::pair<const char*, const char*> outputs[] = {{"3", "AI.Malware.HighConfidence"},
                                                         {"2.9", "AI.Malware.Suspicious"},
                                                         {"1.09", "Clean"},
                                                         {"-200", "Clean"}};
  for (const auto& [last, label] : outputs) {
    files::replace(folder_.path() / "malware_classifier.json",
                   ModelFixture{.last = fmt::format(R"(,"b3":[{}])", last)}.text())
        .value();
    const AiEngine engine(folder_.path());
    ASSERT_TRUE(engine.has_model());
    EXPECT_EQ(engine.model_version(), "7");
    // The rules give no verdict on a .NET program, so an answer here comes from the model.
    const auto verdict = engine.analyze(PeFeatures{.has_clr_header = true}).value();
    EXPECT_EQ(verdict.label, label);
    // With a model, even the suspicious label counts as malicious, unlike a finding of the rules.
    EXPECT_EQ(verdict.malicious, verdict.label != "Clean");
  }
}

TEST_F(Classifier, RefusesAModelOfAnotherShape) {
  std::vector<std::string> warnings;
  // Collects the messages in a local list and keeps the former setup. It has to be put back before
  // the list goes out of scope, as the output refers to it.
  const auto before =
      logging::configure({.outputs = {[&](const auto& record) { warnings.push_back(record.message); }}});
  // One row too few, one column too few, and no b3 at all.
  const std::pair<ModelFixture, const char*> cases[] = {
      {{.w1 = ModelFixture::matrix(19, 64)}, "Layer 1 dimension mismatch"},
      {{.w2 = ModelFixture::matrix(64, 31)}, "Expected 32 cols, got 31"},
      {{.last = ""}, "Invalid model format: "},
  };
  for (const auto& [model, problem] : cases) {
    warnings.clear();
    files::replace(folder_.path() / "malware_classifier.json", model.text()).value();
    const AiEngine engine(folder_.path());
    // A model that does not fit is dropped as a whole, with exactly one warning, and the engine
    // goes on as if there were none.
    EXPECT_FALSE(engine.has_model());
    EXPECT_EQ(engine.model_version(), "none");
    EXPECT_THAT(warnings, testing::ElementsAre(
                              testing::StartsWith(std::string("Failed to load AI model: ") + problem)));
  }
  logging::configure(before);
}

}  // namespace
