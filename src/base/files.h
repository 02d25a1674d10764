#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "base/result.h"
#include "base/times.h"

/// An open file's number, closed with its owner.
class OpenFile {
 public:
  explicit OpenFile(int number = -1) : number_(number) {}
  OpenFile(OpenFile&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  OpenFile& operator=(OpenFile&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }
  ~OpenFile();
  int number() const { return number_; }
  /// Closes it at once, from any thread and under the hands of whoever reads it: for them it ends here, with
  /// nothing more to read and other facts.
  void let_go() const;

 private:
  int number_;
};

/// Every failure is an Io error with the system's text.
namespace files {

enum class Links { Follow, Refuse };

/// Whether the path is the folder or lies below it, both written as the system writes them.
bool lies_in(std::string_view path, std::string_view folder);

/// How many bytes of a file take room on the disk: fewer than its size where it has holes or is compressed,
/// never more.
struct SizeOnDisk {
  uint64_t bytes = 0;
  /// The system places what was written when it likes, so another figure is no sign of a change.
  friend bool operator==(const SizeOnDisk&, const SizeOnDisk&) { return true; }
};

/// What the system knows of a file without reading it.
struct Facts {
  uint64_t size = 0;
  SizeOnDisk on_disk;
  times::Time modified;
  /// When content or facts last changed. Nobody can set this time by hand.
  times::Time changed;
  /// Permission bits alone.
  uint32_t mode = 0;
  /// The account's number.
  uint32_t owner = 0;
  /// How many names the file has; its content goes with the last.
  uint64_t names = 0;
  /// Device and number: two names with the same identity are one file.
  std::pair<uint64_t, uint64_t> identity;
  bool is_regular = false;
  /// Equal facts at two moments: the same file, and nobody touched it in between.
  friend bool operator==(const Facts&, const Facts&) = default;
};
Result<Facts> facts(const OpenFile& file);
/// With Links::Refuse of the link itself, which is not a regular file.
Result<Facts> facts(const std::filesystem::path& path, Links links = Links::Follow);
/// Whether anything has this name, if only a link that leads nowhere. No also where nobody can tell.
bool exists(const std::filesystem::path& path);

/// Whether a failure means that nothing stands at this path any more: its folder may be a file by now. A
/// folder that denies access only hides its files.
bool is_gone(const AppError& failure);
/// Whether the same may succeed in a moment: another program keeps the file closed, too many are open, there
/// is no memory, or the disk could not read.
bool may_pass(const AppError& failure);
/// Whether the disk, or the way to it, broke off: nobody can tell then whether what was asked of it was done.
bool is_cut_off(const AppError& failure);

/// Replaces the file whole: a new file beside it, flushed, then renamed over it. After a crash there is the
/// old content or the new one, never a part. Only the owner may read it.
Result<> replace(const std::filesystem::path& path, std::string_view content);

/// Creates many files of one folder, by their names: all of them, flushed, or none. A name that is in use
/// is a failure (EEXIST). A crash may leave files behind whose names end in ".new".
Result<> create_together(const std::filesystem::path& folder,
                         const std::map<std::string, std::string>& contents);

/// Removes what a crash left of such files: whatever lies directly in the folder and ends in ".new".
void remove_unfinished(const std::filesystem::path& folder);

/// Gives the file another name in the same file system, in place of what had that name.
Result<> rename(const std::filesystem::path& from, const std::filesystem::path& to);

/// The same for a name that nothing has yet (EEXIST otherwise).
Result<> rename_new(const std::filesystem::path& from, const std::filesystem::path& to);

/// Each of two names in the same file system gets what the other stood for, in one step. Not every disk can
/// do this (EINVAL, ENOSYS or EOPNOTSUPP).
Result<> exchange(const std::filesystem::path& a, const std::filesystem::path& b);

/// Removes a file, or a link itself; that none is there is no failure.
Result<> remove(const std::filesystem::path& path);

/// Reads a regular file of at most `limit` bytes; a larger one is an Io error (EFBIG).
Result<std::string> read(const std::filesystem::path& path, uint64_t limit);

/// Opens a regular file for reading and never waits: a pipe, a device or a folder is an Io error. A symbolic
/// link is followed only when asked.
Result<OpenFile> open_regular(const std::filesystem::path& path, Links links = Links::Follow);

/// What a system call has just opened, by the number that it answered; a negative one means `errno`.
Result<OpenFile> opened(int number);

/// Creates a file that was not there (EEXIST otherwise), for writing; only its owner may read it.
Result<OpenFile> create_new(const std::filesystem::path& path);
/// The same with this content, flushed. After a failure a part of it may be there.
Result<> write_new(const std::filesystem::path& path, std::string_view content);

/// Opens a regular file that is there for writing over what it holds, and refuses a symbolic link.
Result<OpenFile> open_to_write_over(const std::filesystem::path& path);
/// Takes all content out of it; what is written next begins anew.
Result<> clear(const OpenFile& file);

/// Fills `piece` with what comes next in the file; fewer bytes only at its end, where 0 are read.
Result<std::size_t> read_piece(const OpenFile& file, std::span<char> piece);
/// The same from `offset`; the file's position neither matters nor changes.
Result<std::size_t> read_piece_at(const OpenFile& file, uint64_t offset, std::span<char> piece);
Result<> write_all(const OpenFile& file, std::string_view content);
/// Permission bits, and when the content last changed. Writing changes the time again.
Result<> set_mode(const OpenFile& file, uint32_t mode);
Result<> set_modified(const OpenFile& file, times::Time modified);
/// What was written lasts beyond a power cut once these return; a new, renamed or removed name needs the
/// second.
Result<> flush(const OpenFile& file);
Result<> flush_folder(const std::filesystem::path& folder);
/// The same for everything on the folder's disk. For many files that takes far less time than one after the
/// other.
Result<> flush_disk_of(const std::filesystem::path& folder);

/// Creates the folder with missing parents; that it is there already is no failure.
Result<> create_folder(const std::filesystem::path& path);
/// The same for a folder that is its owner's alone (0700), also when it was there.
Result<> create_private_folder(const std::filesystem::path& path);

}  // namespace files
