/*
 * Checks that running_processes tells the whole name, the executable and a steady start time of
 * each program. Running starts a copy of /bin/sleep under an awkward name and looks it up by its
 * process id.
 */
#include "platform/processes.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include "private_folder.h"
#include "soon.h"

namespace {

namespace fs = std::filesystem;

/// A program that runs until the end of the test.
class Running {
 public:
  explicit Running(const fs::path& program) {
    char* const arguments[] = {const_cast<char*>(program.c_str()), const_cast<char*>("60"), nullptr};
    started_ = ::posix_spawn(&id_, program.c_str(), nullptr, nullptr, arguments, nullptr) == 0;
  }
  // Waiting after the kill removes the dead process from the system's table.
  ~Running() {
    if (!started_) return;
    ::kill(id_, SIGKILL);
    ::waitpid(id_, nullptr, 0);
  }
  std::optional<platform::Process> found() const {
    const auto all = platform::running_processes();
    const auto mine = std::find_if(all.begin(), all.end(), [&](const auto& one) { return one.id == id_; });
    return mine == all.end() ? std::nullopt : std::optional(*mine);
  }

 private:
  pid_t id_ = 0;
  // Without this a failed start would leave id_ at 0, and kill(0) reaches the whole process group
  // of the test.
  bool started_ = false;
};

TEST(RunningProcesses, AreToldWithTheirWholeNamesWhateverIsInThem) {
  const PrivateFolder folder;
  // The system's short name stands in parentheses and is cut at fifteen characters. The first name
  // could be taken for its end and the next fields, and the second does not fit.
  for (const std::string name : {"short) 1 (x", "a name beyond fifteen letters"}) {
    const fs::path program = folder.path() / name;
    fs::copy_file("/bin/sleep", program);
    const Running running(program);
    std::optional<platform::Process> found;
    // The whole name comes from the command line, which the system knows a moment after the start.
    soon([&] {
      found = running.found();
      return !found || found->name == name;
    });
    ASSERT_TRUE(found) << name;
    EXPECT_EQ(found->name, name);
    EXPECT_EQ(found->executable, program);
    EXPECT_LT(std::chrono::abs(times::now() - found->started), std::chrono::seconds(5));
    // A second look must give exactly the same start, not one that shifts with the clock.
    EXPECT_EQ(running.found()->started, found->started);
  }
}

}  // namespace
