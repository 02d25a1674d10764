#include "platform/linux/mount_table.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <fstream>
#include <glib.h>
#include <poll.h>
#include <sstream>
#include <unistd.h>

#include "base/files.h"
#include "base/locked.h"

namespace platform {

namespace {

/// File systems that lie on no device of their own, but the system answers for them itself.
constexpr std::array<std::string_view, 10> kOfTheSystem = {
    "aufs", "bcachefs", "btrfs", "devtmpfs", "ecryptfs", "overlay", "ramfs", "tmpfs", "ubifs", "zfs"};

/// Programs that show this computer's own folders in another form: encrypted ones, joined disks.
constexpr std::array<std::string_view, 10> kOfOwnFolders = {
    "fuse.bindfs",   "fuse.cryfs",  "fuse.encfs",    "fuse.fuse-overlayfs", "fuse.gocryptfs",
    "fuse.mergerfs", "fuse.mhddfs", "fuse.securefs", "fuse.unionfs",        "fuse.unionfs-fuse"};

/// Blanks and the like stand there as a backslash and three octal digits.
std::string unescape(std::string_view text) {
  const auto is_octal = [](char c) { return c >= '0' && c <= '7'; };
  std::string plain;
  while (!text.empty()) {
    if (text.size() >= 4 && text[0] == '\\' && std::ranges::all_of(text.substr(1, 3), is_octal)) {
      plain += static_cast<char>((text[1] - '0') * 64 + (text[2] - '0') * 8 + (text[3] - '0'));
      text.remove_prefix(4);
    } else {
      plain += text[0];
      text.remove_prefix(1);
    }
  }
  return plain;
}

/// Whoever runs the program that answers for a mount. Nothing where the system itself does.
std::string_view account_of(std::string_view options) {
  constexpr std::string_view kAccount = "user_id=";
  const std::size_t at = options.find(kAccount);
  if (at == std::string_view::npos) return {};
  const std::string_view rest = options.substr(at + kAccount.size());
  return rest.substr(0, rest.find(','));
}

/// Another account's program may call itself anything. What lies behind a trusted one may still be elsewhere.
bool shows_own_folders(const Mount& mount, std::string_view options, const Mounts& before) {
  if (std::ranges::find(kOfOwnFolders, mount.kind) == kOfOwnFolders.end()) return false;
  const std::string_view account = account_of(options);
  if (account != "0" && account != std::to_string(::getuid())) return false;
  const std::size_t path = mount.source.find('/');
  const Mount* const behind =
      path == std::string::npos ? nullptr : mount_of(before, mount.source.substr(path));
  return behind == nullptr || !behind->is_elsewhere;
}

bool holds_home(const Mount& mount) {
  static const std::string home = g_get_home_dir();
  return files::lies_in(home, mount.point.native());
}

/// What is mounted below another computer's folder is reached through that alone.
void judge(Mount& mount, std::string_view options, const Mounts& before) {
  if (holds_home(mount)) return;
  const Mount* const above = mount_of(before, mount.point.parent_path());
  const bool has_device = !mount.device.starts_with("0:");
  const bool is_of_system = std::ranges::find(kOfTheSystem, mount.kind) != kOfTheSystem.end();
  const bool is_answered_for = !has_device && !is_of_system;
  mount.may_fall_silent = is_answered_for || (above != nullptr && above->may_fall_silent);
  mount.is_elsewhere = (is_answered_for && !shows_own_folders(mount, options, before)) ||
                       (above != nullptr && above->is_elsewhere);
}

}  // namespace

Result<Mounts> read_mounts(const std::filesystem::path& root) {
  // Line by line: another account can mount so much, under names so long, that the table has 50 MB.
  std::ifstream lines(root / "proc/self/mountinfo");
  if (!lines) return error::io(errno);
  Mounts mounts;
  for (std::string line; std::getline(lines, line);) {
    // "36 35 98:0 / /media/anna/STICK rw,noatime shared:1 - vfat /dev/sdb1 rw,user_id=0"
    std::istringstream words(line);
    std::string id, parent, device, top, point, word, kind, source, options;
    words >> id >> parent >> device >> top >> point;
    while (words >> word && word != "-") {
    }
    words >> kind >> source >> options;
    Mount mount{std::move(id), unescape(point), std::move(device), std::move(kind), unescape(source)};
    judge(mount, options, mounts);
    mounts.push_back(std::move(mount));
  }
  if (lines.bad()) return error::io(EIO);  // a part would pass for the whole
  return mounts;
}

std::shared_ptr<const Mounts> current_mounts() {
  using Clock = std::chrono::steady_clock;
  struct Known {
    /// Tells of changes for as long as it is open.
    OpenFile table = OpenFile();
    /// A new process may live among other mounts.
    pid_t opened_by = 0;
    std::shared_ptr<const Mounts> mounts = std::make_shared<Mounts>();
    Clock::time_point hold_until = {};
  };
  static Locked<Known> known;
  const auto held = known.lock_anyway();
  const bool is_first = held->table.number() < 0 || held->opened_by != ::getpid();
  if (is_first) {
    held->table = OpenFile(::open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC));
    held->opened_by = ::getpid();
  }
  const auto begun_at = Clock::now();
  if (begun_at < held->hold_until && !is_first) return held->mounts;
  pollfd change{held->table.number(), POLLPRI, 0};
  if (::poll(&change, 1, 0) != 0 || is_first || change.fd < 0) {
    if (Result<Mounts> read = read_mounts(); read.ok())
      held->mounts = std::make_shared<const Mounts>(std::move(read).value());
    // Another account can make the table long, and change it without end. We must do more than read it.
    constexpr auto kUsual = std::chrono::milliseconds(50);
    const auto read_at = Clock::now();
    held->hold_until = read_at + (read_at - begun_at) - kUsual;
  }
  return held->mounts;
}

const Mount* mount_of(const Mounts& mounts, const std::filesystem::path& path) {
  const Mount* nearest = nullptr;
  for (const Mount& mount : mounts) {
    if (!files::lies_in(path.native(), mount.point.native())) continue;
    // Of two at one place, the later one covers the other.
    if (nearest == nullptr || mount.point.native().size() >= nearest->point.native().size()) nearest = &mount;
  }
  return nearest;
}

}  // namespace platform
