#pragma once

#include <filesystem>
#include <functional>

/// For tests of what happens between two steps of work on files. A step is a call that changes files: a
/// new folder, a write, a flush, a new name or a removal. They are counted from 0, in all threads together.
namespace file_steps {

/// Does `action` once, right before the step of this number; a write is half done by then.
void interrupt(int step, std::function<void()> action);

/// Reports this step as failed though it is done, as where the connection to a distant disk breaks.
void lose_answer(int step);
/// The same for the step that an action has interrupted.
void lose_this_answer();

/// Whether every disk is full: nothing can be written, nor a folder or a second name be made.
void fill_disk(bool full);

/// Whether every disk refuses permission bits, as USB sticks do.
void refuse_modes(bool refuse);

/// The first 4096 bytes of this file can't be read from now on, as on a disk with a bad sector. An empty path
/// ends that.
void damage_first_sector(const std::filesystem::path& file);

/// Runs `work` in a child process that dies at this step as by `kill -9`. True when it did, false when the
/// work ended before; a child that ends in any other way fails the test.
bool killed_at(int step, const std::function<void()>& work);

}  // namespace file_steps
