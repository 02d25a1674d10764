#include "platform/hidden.h"

#include <algorithm>
#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/files_apart.h"

namespace hidden {

namespace {

using Clock = std::chrono::steady_clock;
/// In milliseconds. So late at most is the end of a program noticed where the system can't announce it.
constexpr int64_t kLongestWait = 200;
constexpr std::size_t kMostOutput = 64 * 1024 * 1024;

/// A file without a name, to be read from its beginning.
OpenFile file_with(std::string_view content) {
  OpenFile file(::memfd_create("input", MFD_CLOEXEC));
  if (!files::write_all(file, content).ok() || ::lseek(file.number(), 0, SEEK_SET) != 0) return OpenFile();
  return file;
}

/// The program in a process group of its own, its output going to `output`. Nothing when it can't be started.
std::optional<pid_t> start(const Command& command, int output) {
  std::vector<std::string> words = {command.program};
  words.insert(words.end(), command.arguments.begin(), command.arguments.end());
  std::vector<char*> argv;
  for (std::string& word : words) argv.push_back(word.data());
  argv.push_back(nullptr);

  OpenFile input;
  if (!command.input.empty()) {
    input = file_with(command.input);
    if (input.number() < 0) return std::nullopt;
  }
  posix_spawn_file_actions_t streams;
  posix_spawn_file_actions_init(&streams);
  if (command.input.empty())
    posix_spawn_file_actions_addopen(&streams, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  else posix_spawn_file_actions_adddup2(&streams, input.number(), STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&streams, output, STDOUT_FILENO);
  if (command.with_errors) posix_spawn_file_actions_adddup2(&streams, output, STDERR_FILENO);
  else posix_spawn_file_actions_addopen(&streams, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGDEF);
  sigset_t ignored_here;  // by the window's library
  sigemptyset(&ignored_here);
  sigaddset(&ignored_here, SIGPIPE);
  posix_spawnattr_setsigdefault(&attributes, &ignored_here);
  pid_t child = 0;
  const int failure = posix_spawnp(&child, argv[0], &streams, &attributes, argv.data(), environ);
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&streams);
  return failure == 0 ? std::optional(child) : std::nullopt;
}

/// Takes what is there without waiting. False when there is too much.
bool read_available(int pipe, std::string& output) {
  char piece[64 * 1024];
  for (ssize_t count; (count = ::read(pipe, piece, sizeof piece)) > 0;) {
    if (output.size() + static_cast<std::size_t>(count) > kMostOutput) return false;
    output.append(piece, static_cast<std::size_t>(count));
  }
  return true;
}

std::optional<Output> run(const Command& command, std::chrono::nanoseconds limit) {
  int ends[2];
  if (::pipe2(ends, O_CLOEXEC) != 0) return std::nullopt;
  const OpenFile reading(ends[0]);
  OpenFile writing(ends[1]);
  ::fcntl(reading.number(), F_SETFL, O_NONBLOCK);
  const std::optional<pid_t> child = start(command, writing.number());
  writing = OpenFile();
  if (!child) return std::nullopt;
  const OpenFile process(static_cast<int>(::syscall(SYS_pidfd_open, *child, 0)));

  const auto deadline = Clock::now() + limit;
  Output output;
  pollfd events[] = {{process.number(), POLLIN, 0}, {reading.number(), POLLIN, 0}};
  while (read_available(reading.number(), output.standard_output)) {
    if (::waitpid(*child, &output.exit_status, WNOHANG) == *child) {
      // What the program wrote lies in the pipe by now. A descendant may keep the pipe open: nobody waits for
      // it.
      if (!read_available(reading.number(), output.standard_output)) return std::nullopt;
      return output;
    }
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
    if (left <= 0) break;
    ::poll(events, 2, static_cast<int>(std::min<int64_t>(left, kLongestWait)));
    // A program that closed its output but goes on would keep poll from waiting.
    if ((events[1].revents & POLLHUP) != 0) events[1].fd = -1;
  }
  ::kill(-*child, SIGKILL);
  ::waitpid(*child, nullptr, 0);
  return std::nullopt;
}

}  // namespace

std::optional<Output> output_within(const Command& command, std::chrono::nanoseconds limit) {
  return files_apart::answer_of([&] { return run(command, limit); });
}

}  // namespace hidden
