/*
 * Deletes chosen files in two steps. plan_large and plan_duplicates look up the ids in the last
 * listing, so paths come from there and an unknown id is refused. carry_out then tests each
 * planned file once more, right before it moves it to the recycle bin, and joins its failures with
 * the plan's refusals in one answer.
 */
#include "cleanup/deletion.h"

#include <algorithm>
#include <iterator>

#include "shell/reveal.h"

namespace cleanup {

namespace {

NotDeleted no_longer_listed(const std::string& id) {
  return {id, "It is no longer on the list. Look again first."};
}

Result<> remove(const FoundFile& file, const recycle::Protected& kept) {
  TRY(deletable(file, kept));
  return recycle::move_to_recycle_bin(file.path);
}

}  // namespace

Plan plan_large(const std::vector<std::string>& ids, const std::vector<FoundFile>& listed) {
  Plan plan;
  for (const std::string& id : ids) {
    const auto file = std::ranges::find(listed, id, &FoundFile::id);
    if (file != listed.end()) plan.files.push_back(*file);
    else plan.refused.push_back(no_longer_listed(id));
  }
  return plan;
}

Plan plan_duplicates(const std::vector<std::string>& ids, const std::vector<DuplicateGroup>& listed) {
  const std::set<std::string> chosen(ids.begin(), ids.end());
  std::set<std::string> found;
  Plan plan;
  for (const DuplicateGroup& group : listed) {
    // A group goes as a whole or not at all: if its choice is refused, each chosen file in it is
    // refused with the same sentence.
    const auto others = others_to_delete(group, chosen);
    if (others.ok()) plan.files.insert(plan.files.end(), others->begin(), others->end());
    for (const FoundFile& file : group.files) {
      if (!chosen.contains(file.id)) continue;
      // Noted for refused files too, or they would be reported a second time below as no longer
      // listed.
      found.insert(file.id);
      if (!others.ok()) plan.refused.push_back({file.id, others.error().message});
    }
  }
  for (const std::string& id : ids) {
    if (!found.contains(id)) plan.refused.push_back(no_longer_listed(id));
  }
  return plan;
}

Result<std::vector<FoundFile>> others_to_delete(const DuplicateGroup& group,
                                                const std::set<std::string>& chosen) {
  const auto goes = [&](const FoundFile& file) { return chosen.contains(file.id); };
  std::vector<FoundFile> going;
  std::ranges::copy_if(group.files, std::back_inserter(going), goes);
  // Leaves before any copy is compared with its listing, so a group without a choice is neither
  // checked nor refused.
  if (going.empty()) return going;
  if (going.size() == group.files.size()) {
    return error::config("Every copy was chosen: one is always kept.");
  }
  // One unchanged copy is enough: with "a" chosen, "b" changed and "c" as listed, "a" may go.
  const auto stays = [&](const FoundFile& file) { return !goes(file) && file.unchanged(); };
  if (!std::ranges::any_of(group.files, stays)) {
    return error::config(
        "The copy kept is no longer as it was listed, so the others were kept too. Look again first.");
  }
  return going;
}

Result<> deletable(const FoundFile& file, const recycle::Protected& kept) {
  // The place is judged before the file's own state, so a file elsewhere is refused whether it
  // changed or not.
  if (!reveal::is_local(file.path)) {
    return error::config("Only a file on this computer's own drives is deleted from here.");
  }
  if (kept.holds(file.path)) {
    return error::config(
        "Files in Windows, Program Files and Quelvane's own folders are not deleted from here.");
  }
  // Tested before the comparison, so that a missing file gets its own sentence and not the one for
  // a changed file.
  if (!files::exists(file.path)) return error::config("It is no longer there.");
  if (!file.unchanged()) {
    return error::config("It changed since it was listed, so it was not deleted. Look again first.");
  }
  return {};
}

Deleting carry_out(const Plan& plan, const recycle::Protected& kept) {
  Deleting deleting;
  for (const FoundFile& file : plan.files) {
    // A failure is noted under the file's id and does not end the run.
    if (const Result<> removed = remove(file, kept); !removed.ok()) {
      deleting.not_deleted.push_back({file.id, removed.error().message});
      continue;
    }
    deleting.deleted.push_back(file.id);
    deleting.freed_bytes += file.size_bytes;
  }
  deleting.not_deleted.insert(deleting.not_deleted.end(), plan.refused.begin(), plan.refused.end());
  return deleting;
}

}  // namespace cleanup
