#pragma once

#include <array>
#include <optional>

#include "engine/byte_source.h"

namespace engine {

/// What the classifier knows of a Windows program: numbers from 0 to 1, in the order in which a model was
/// trained.
struct PeFeatures {
  enum Index {
    kFileSize,
    kFileEntropy,
    kSections,
    kLowestEntropy,  ///< of a section, as the next two
    kHighestEntropy,
    kMeanEntropy,
    kImports,
    kExports,
    kIs64Bit,
    kHasDebugData,
    kHasThreadLocalStorage,
    kHasRelocations,
    kHasOptionalHeader,
    kHeaderShare,  ///< of the file's size, as the next
    kCodeShare,
    kWritableCode,  ///< sections that can be written and executed
    kSuspiciousImports,
    kUnusualSectionNames,
    kResourceShare,
    kStartsOutsideFirstSection,
    kCount
  };

  std::array<float, kCount> values{};
  /// A .NET program.
  bool has_clr_header = false;
};

/// Nothing when the file is no usable Windows program; others cost one short read. A program is read once
/// from its beginning to its end in small pieces, whatever its size: the caller sets the limit. From any
/// thread.
std::optional<PeFeatures> extract_pe_features(ByteSource source);

}  // namespace engine
