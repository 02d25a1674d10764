#pragma once

#include <chrono>
#include <filesystem>
#include <stop_token>
#include <string>
#include <vector>

#include "base/clock.h"
#include "setup_checks/vulnerability_result.h"

namespace setup_checks {

/// Where this person's programs put temporary files.
std::filesystem::path temporary_folder();

/// Whether temporary files take much room: of several folders, the fullest counts. Looks no longer than
/// `longest`, and says when there may be more.
VulnerabilityCheck temp_files_check(const std::vector<std::filesystem::path>& folders,
                                    const std::stop_token& stop,
                                    std::chrono::nanoseconds longest = std::chrono::seconds(12));

/// Deletes this person's files directly in the folder that nobody touched for 7 days, but none that is in
/// use. Tells what became of them; fails when they are there, but none could be deleted.
Result<std::string> delete_old_temporary_files(const std::filesystem::path& folder,
                                               const std::stop_token& stop,
                                               const Clock& clock = system_clock());

/// Mends what a check found, where the program can: that is only "temp_files". Fails with a sentence for the
/// person.
Result<std::string> fix_vulnerability(const std::string& check_id, const std::stop_token& stop);

}  // namespace setup_checks
