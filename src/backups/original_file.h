#pragma once

#include <filesystem>
#include <functional>
#include <mutex>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "platform/held_folder.h"

/// The person's own file: what may be backed up, and how its content is read. Failures are sentences for the
/// person, but for Io errors, which whoever asked explains with explain().
namespace backups {

inline constexpr uint64_t kLargestFile = 100 * 1024 * 1024;
/// Of those that stand in files of ours.
inline constexpr uint64_t kLongestPath = 64 * 1024;

/// An Io error becomes a sentence that says what failed; every other failure is one already.
AppError explain(std::string_view what_failed, const AppError& failure);
Result<> explain(std::string_view what_failed, const Result<>& result);
/// Whose folder is another computer's, or a program's, and has fallen silent.
AppError does_not_answer();

/// Whether a path names one file for good. A relative one would name another after the next start, and
/// several names that are no text would share their versions.
Result<> check_path(const std::filesystem::path& path);

/// Where a file is that is to be backed up. Fails when another account's link leads there: it may lead to a
/// secret, whose copy would later come back to where that account can read it.
Result<platform::FilePlace> find_file(const std::filesystem::path& path);

/// Held by whoever backs up or restores files in this folder: a restore may take back a version that it made,
/// which nobody else may have counted or counted on. Who hangs in a folder that doesn't answer keeps only
/// those waiting who work there, too.
std::mutex& turn_in(const platform::HeldFolder& folder);

/// The facts of a file that can be backed up.
Result<files::Facts> check_file(const platform::FilePlace& file);

/// The files directly in a folder that are not too large; links are left out, and so is what can't be read.
Result<std::vector<std::filesystem::path>> files_in(const std::filesystem::path& folder);

/// Tells the log of a file that a folder's backup left out.
void warn_of_skipped(const std::filesystem::path& file, const AppError& why);

AppError no_version(uint32_t version);

/// The last name of a path, as text; empty when there is none.
std::string name_of(const std::filesystem::path& path);

using TakePiece = std::function<Result<>(std::string_view piece)>;

/// Gives the whole content in pieces of `piece_size` bytes; the last may be shorter. Fails when the file is
/// not as it was `before`, as the pieces may then belong to different versions.
Result<> read_unchanged(const OpenFile& file, const files::Facts& before, std::size_t piece_size,
                        const TakePiece& take);

/// Gives the facts of what was copied. The new file has the rights that the other is to come back with; we
/// must be able to read it.
Result<files::Facts> make_copy(const std::filesystem::path& file, const std::filesystem::path& copy_path);
/// The whole content of a kept copy, also of one that is deleted meanwhile.
Result<> write_version(const OpenFile& copy, const OpenFile& target);
/// Whether two files hold the same bytes.
Result<bool> same_contents(const std::filesystem::path& a, const std::filesystem::path& b);

}  // namespace backups
