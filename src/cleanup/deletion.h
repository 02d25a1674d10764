#pragma once

#include <set>

#include "cleanup/duplicates.h"
#include "cleanup/found_file.h"
#include "shell/recycle.h"

/// Which of the files that people chose may go. A page's word is never taken for what they are.
namespace cleanup {

/// What the last searches listed.
struct Listed {
  std::vector<FoundFile> large;
  std::vector<DuplicateGroup> duplicates;
};

struct NotDeleted {
  std::string id;
  /// A sentence for the person.
  std::string why;

  static constexpr auto fields =
      record::fields(record::field("id", &NotDeleted::id), record::field("why", &NotDeleted::why));
};

struct Deleting {
  std::vector<std::string> deleted;
  std::vector<NotDeleted> not_deleted;
  uint64_t freed_bytes = 0;

  static constexpr auto fields = record::fields(record::field("deleted", &Deleting::deleted),
                                                record::field("not_deleted", &Deleting::not_deleted),
                                                record::field("freed_bytes", &Deleting::freed_bytes));
};

struct Plan {
  std::vector<FoundFile> files;
  std::vector<NotDeleted> refused;
};

Plan plan_large(const std::vector<std::string>& ids, const std::vector<FoundFile>& listed);
Plan plan_duplicates(const std::vector<std::string>& ids, const std::vector<DuplicateGroup>& listed);

/// Those of a group that were chosen. Fails with a sentence for the person when no copy would stay that is
/// still as it was listed.
Result<std::vector<FoundFile>> others_to_delete(const DuplicateGroup& group,
                                                const std::set<std::string>& chosen);

/// Fails with a sentence for the person when the file may not be deleted or is no longer what was listed.
Result<> deletable(const FoundFile& file, const recycle::Protected& kept);

/// Moves the planned files to the recycle bin, and tells for each one that stays why.
Deleting carry_out(const Plan& plan, const recycle::Protected& kept);

}  // namespace cleanup
