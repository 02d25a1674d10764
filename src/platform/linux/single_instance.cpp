#include "platform/single_instance.h"

#include <cerrno>
#include <chrono>
#include <cstring>
#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>

#include "base/clock.h"
#include "base/logging.h"
#include "base/record.h"
#include "platform/build_id.h"

namespace platform {

namespace {

using namespace std::chrono_literals;

constexpr auto kPatience = 5s;
/// A running application that ends gives the folder back within ten seconds.
constexpr auto kLongestEnd = 12s;
/// More than the system lets a command line hold.
constexpr std::size_t kLongestMessage = 8 * 1024 * 1024;
constexpr std::string_view kTaken = "taken";

OpenFile new_socket() { return OpenFile(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)); }

/// Calls bind or connect with the socket's path. A path may be longer than the system's record of it, so it
/// is reached through the open folder.
template <class Call>
bool with_address(const std::filesystem::path& folder, Call call) {
  const OpenFile opened(::open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
  if (opened.number() < 0) return false;
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  const std::string path = "/proc/self/fd/" + std::to_string(opened.number()) + "/instance.socket";
  std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
  return call(reinterpret_cast<const sockaddr*>(&address), socklen_t{sizeof address}) == 0;
}

void set_patience(const OpenFile& socket) {
  const timeval patience{.tv_sec = std::chrono::seconds(kPatience).count(), .tv_usec = 0};
  ::setsockopt(socket.number(), SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
  ::setsockopt(socket.number(), SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
}

/// Everything until the other side stops writing; nothing when it is slow or says too much.
std::optional<std::string> receive(const OpenFile& socket) {
  std::string message;
  char piece[4096];
  for (;;) {
    const ssize_t count = ::recv(socket.number(), piece, sizeof piece, 0);
    if (count == 0) return message;
    if (count < 0 || message.size() + static_cast<std::size_t>(count) > kLongestMessage) return std::nullopt;
    message.append(piece, static_cast<std::size_t>(count));
  }
}

bool send(const OpenFile& socket, std::string_view message) {
  while (!message.empty()) {
    const ssize_t count = ::send(socket.number(), message.data(), message.size(), MSG_NOSIGNAL);
    if (count <= 0) return false;
    message.remove_prefix(static_cast<std::size_t>(count));
  }
  return ::shutdown(socket.number(), SHUT_WR) == 0;
}

Result<OpenFile> listening_socket(const std::filesystem::path& folder) {
  OpenFile socket = new_socket();
  ::unlink((folder / "instance.socket").c_str());
  const auto bind = [&](const sockaddr* address, socklen_t size) {
    return ::bind(socket.number(), address, size);
  };
  if (!with_address(folder, bind) || ::listen(socket.number(), 16) != 0) return error::io(errno);
  return socket;
}

/// False when the running application isn't there yet, or not any more.
bool hand_over(const std::filesystem::path& folder, const std::vector<std::string>& arguments) {
  const OpenFile socket = new_socket();
  set_patience(socket);
  const auto connect = [&](const sockaddr* address, socklen_t size) {
    return ::connect(socket.number(), address, size);
  };
  return with_address(folder, connect) && send(socket, record::write(arguments)) && receive(socket) == kTaken;
}

void take_launch(const OpenFile& listening, const SingleInstance::SecondLaunch& second_launch) {
  const OpenFile socket(::accept4(listening.number(), nullptr, nullptr, SOCK_CLOEXEC));
  // Without a free descriptor the launch stays in the queue; asking for it at once would keep a core busy.
  if (socket.number() < 0) return std::this_thread::sleep_for(50ms);
  set_patience(socket);
  const auto message = receive(socket);
  const auto arguments = record::read<std::vector<std::string>>(message.value_or(""));
  if (!arguments.ok()) return;
  send(socket, kTaken);
  second_launch(*arguments);
}

}  // namespace

Result<std::unique_ptr<SingleInstance>> SingleInstance::claim(const std::filesystem::path& folder,
                                                              const std::vector<std::string>& arguments) {
  TRY(files::create_private_folder(folder));
  files_apart::File lock = TRY(files_apart::open([&] {
    return files::opened(::open((folder / "instance.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
  }));
  const auto take = [&] { return ::flock(lock->number(), LOCK_EX | LOCK_NB) == 0 ? 0 : errno; };

  // Between the other's lock and its socket, and while it ends, there is a moment with one and not the other.
  const auto deadline = std::chrono::steady_clock::now() + kLongestEnd;
  while (const int failure = files_apart::answer_of(take)) {
    // Some network folders know no locks.
    if (failure != EWOULDBLOCK) return error::io(failure);
    if (hand_over(folder, arguments)) return std::unique_ptr<SingleInstance>();
    if (std::chrono::steady_clock::now() > deadline)
      return error::config("Quelvane is running but does not answer.");
    std::this_thread::sleep_for(50ms);
  }

  // For another_build_runs(). Should it fail, the worst is a line too many in a terminal.
  files_apart::run([&] {
    if (::ftruncate(lock->number(), 0) == 0) files::write_all(*lock, build_id()).ignore();
  });

  return std::unique_ptr<SingleInstance>(
      new SingleInstance(folder, std::move(lock), listening_socket(folder)));
}

bool SingleInstance::another_build_runs(const std::filesystem::path& folder) {
  constexpr uint64_t kLongest = 256;
  return files::read(folder / "instance.lock", kLongest).value_or("") != build_id();
}

Result<> SingleInstance::listen(Tasks& tasks, SecondLaunch second_launch) {
  return tasks.start("second-launch", [this, second_launch = std::move(second_launch)](std::stop_token stop) {
    while (!socket_.ok()) {
      if (!system_clock().wait(stop, 1s)) return;
      socket_ = listening_socket(folder_);
    }
    // Shutting the socket down wakes the wait below.
    const std::stop_callback wake(stop, [this] { ::shutdown(socket_->number(), SHUT_RDWR); });
    while (!stop.stop_requested()) {
      pollfd event{socket_->number(), POLLIN, 0};
      ::poll(&event, 1, -1);
      if (!stop.stop_requested()) take_launch(*socket_, second_launch);
    }
  });
}

}  // namespace platform
