/*
 * Tests the checks of a computer's security setup and the removal of old temporary files. The
 * first tests feed checks() with made-up tool answers and open ports and compare the sentence
 * shown to the user. MadeUpComputer builds a small Linux file system in a private folder and lets
 * platform::ask_setup_tool() answer from it; the results are worded for macOS, so ufw, for
 * example, is reported as the macOS firewall. TempFolder works on real files, and for their age on
 * a clock the test can turn. Most tests compare through told(), which joins status and
 * description.
 */
#include <arpa/inet.h>
#include <fcntl.h>
#include <glib.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "apart.h"
#include "base/files.h"
#include "private_folder.h"
#include "setup_checks/system_checks.h"
#include "setup_checks/temporary_files.h"
#include "silent_computer.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using namespace setup_checks;
namespace fs = std::filesystem;

/// "Pass: The guest user is off."
std::string told(const std::vector<VulnerabilityCheck>& checks, std::string_view id) {
  // The id must be among the checks, since the result is used without a look at the end of the
  // list.
  const auto found = std::ranges::find(checks, id, &VulnerabilityCheck::id);
  std::string status = json::write(record::to_json(found->status));
  // The status is written as a JSON string, so its first and last character are quotes and are cut
  // off.
  return status.substr(1, status.size() - 2) + ": " + found->description;
}

Result<std::set<uint16_t>> no_ports() { return std::set<uint16_t>(); }

TEST(SetupChecks, ReadTheWordsOfTheSystemsTools) {
  using Words = std::optional<std::string>;
  // No value means the tool gave no answer; an empty string means it answered with nothing. For
  // guest_account the first is Unknown and the second Pass.
  const struct {
    const char* id;
    // For auto_updates, first is the setting for checks and second the one for installs. Only a
    // plain 0, blanks aside, turns one off: " 0" does, while "00" counts as on and leaves the
    // verdict to second. The version 4294967296 is 2 to the power of 32, too large for a 32-bit
    // number, and must be Unknown instead of wrapping around to 0.
    Words first, second;
    const char* told;
  } cases[] = {
      {"os_version", "15\n", {}, "Pass: macOS 15 gets security updates."},
      {"os_version", "14.7.2", {}, "Warning: macOS 14.7.2 no longer gets security updates from Apple."},
      {"os_version", "+", {}, "Unknown: Could not read the macOS version."},
      {"os_version", "4294967296.1", {}, "Unknown: Could not read the macOS version."},
      {"os_version", {}, {}, "Unknown: Could not read the macOS version."},
      {"firewall", "Firewall is ENABLED. (State = 1)", {}, "Pass: The macOS firewall is on."},
      {"firewall", "Firewall is disabled. (State = 0)", {}, "Fail: The macOS firewall is off."},
      {"firewall", "", {}, "Unknown: Could not read the firewall's state."},
      {"disk_encryption", "FileVault is On.", {}, "Pass: FileVault encrypts this Mac's disk."},
      {"disk_encryption",
       "Decryption in progress: 7%",
       {},
       "Warning: FileVault is off: anyone with this Mac's disk can read it."},
      {"auto_updates", " 0\n", "1", "Warning: This Mac does not check for updates by itself."},
      {"auto_updates", "00", "0",
       "Warning: Security responses and system files are not installed by themselves."},
      {"auto_updates", "", "",
       "Pass: This Mac checks for updates and installs security responses by itself."},
      {"auto_updates", "1", {}, "Unknown: Could not read how this Mac is updated."},
      {"auto_updates", {}, "1", "Unknown: Could not read how this Mac is updated."},
      {"sip", "System Integrity Protection status: enabled.", {}, "Pass: System Integrity Protection is on."},
      {"gatekeeper",
       "assessments disabled",
       {},
       "Fail: Gatekeeper is off: any app opens without being checked."},
      {"guest_account",
       "1",
       {},
       "Warning: The guest user is on: anyone can sign in to this Mac without a password."},
      {"guest_account", "", {}, "Pass: The guest user is off."},
      {"guest_account", {}, {}, "Unknown: Could not read whether the guest user is on."},
  };
  for (const auto& each : cases) {
    // Every tool but one gets the same words, so the other checks see answers not meant for them.
    // Only the check named by the case is compared by its text.
    const auto answer = [&](const hidden::Command& tool) {
      return tool.arguments.back() == "CriticalUpdateInstall" ? each.second : each.first;
    };
    const auto all = checks({}, {}, {.tool = answer, .open_ports = no_ports});
    EXPECT_EQ(all.size(), 12u);
    EXPECT_EQ(told(all, each.id), each.told);
    for (const VulnerabilityCheck& check : all) {
      // A passed check needs no advice. These two ids carry none whatever their status; all others
      // must have some when they warn, fail or do not know.
      const bool has_none =
          check.status == CheckStatus::Pass || check.id == "antivirus" || check.id == "password_policy";
      EXPECT_EQ(check.recommendation.has_value(), !has_none) << check.id;
    }
  }
}

TEST(SetupChecks, NameWhatOthersCanReach) {
  const auto with = [](Result<std::set<uint16_t>> open) {
    // Tools answer nothing here, so the verdicts rest on the ports alone.
    return checks({}, {},
                  {.tool = [](const auto&) { return std::nullopt; }, .open_ports = [=] { return open; }});
  };
  EXPECT_EQ(told(with(std::set<uint16_t>{}), "remote_desktop"),
            "Pass: Remote Login and Screen Sharing are off.");
  // The usual ports of VNC and of Windows Remote Desktop; both are reported as Screen Sharing.
  for (const uint16_t port : {5900, 3389}) {
    EXPECT_EQ(told(with(std::set<uint16_t>{port}), "remote_desktop"),
              "Warning: Screen Sharing is on: this Mac can be reached from other computers.");
  }
  EXPECT_EQ(told(with(std::set<uint16_t>{22}), "remote_desktop"),
            "Warning: Remote Login (SSH) is on: this Mac can be reached from other computers.");
  // Two open services share one sentence, with the verb in the plural.
  EXPECT_EQ(told(with(std::set<uint16_t>{22, 5900}), "remote_desktop"),
            "Warning: Remote Login (SSH) and Screen Sharing are on: this Mac can be reached from other "
            "computers.");
  // The usual ports of SMB and NFS.
  for (const uint16_t port : {445, 2049}) {
    EXPECT_EQ(told(with(std::set<uint16_t>{port}), "open_shares"),
              "Warning: File Sharing is on: this Mac's shared folders can be reached from the network.");
  }

  for (const char* id : {"remote_desktop", "open_shares"})
    EXPECT_EQ(told(with(error::io(EACCES)), id),
              "Unknown: Could not read what other computers can reach here.");
}

/// A made-up computer, by its files.
class MadeUpComputer : public testing::Test {
 protected:
  void write(const fs::path& file, const std::string& content) { put_file(root_ / file, content); }
  void script(const fs::path& file, const std::string& content) {
    put_program(root_ / file, "#!/bin/sh\n" + content + "\n");
  }
  // The target is stored as it is given, so a relative one counts from the folder of the link, not
  // from root_.
  void link(const fs::path& file, const fs::path& target) {
    fs::create_directories((root_ / file).parent_path());
    fs::create_symlink(target, root_ / file);
  }
  // Clears away what an earlier case left, which would otherwise mix with the next one.
  void start_anew() {
    fs::remove_all(root_);
    fs::create_directories(root_);
  }
  std::string check(std::string_view id) {
    // Looks below root_ instead of at the real computer, so results do not depend on where the
    // tests run.
    const auto ask = [&](const hidden::Command& tool) { return platform::ask_setup_tool(tool, root_); };
    return told(checks({}, {}, {.tool = ask, .open_ports = no_ports}), id);
  }

  // Must stay above root_, which is built from its path. The folder root itself does not exist
  // until something is written or start_anew() runs.
  PrivateFolder folder_;
  const fs::path root_ = folder_.path() / "root";
};

TEST_F(MadeUpComputer, Firewall) {
  const auto with_ufw = [&](const std::string& enabled) {
    start_anew();
    write("usr/sbin/ufw", "");
    write("etc/ufw/ufw.conf", "ENABLED=" + enabled + "\n");
    write("etc/default/ufw", "DEFAULT_INPUT_POLICY=\"DROP\"\n");
    return check("firewall");
  };
  EXPECT_EQ(with_ufw("yes"), "Pass: The macOS firewall is on.");
  EXPECT_EQ(with_ufw("no"), "Fail: The macOS firewall is off.");
  start_anew();
  // Without ufw the answer is a clear Fail, not Unknown.
  EXPECT_EQ(check("firewall"), "Fail: The macOS firewall is off.");
}

TEST_F(MadeUpComputer, DiskEncryption) {
  // sda2 is a plain partition. dm-0 is encrypted and on it; the volumes dm-1 and dm-2 are on dm-0, dm-3 is on
  // sda2.
  const auto make_devices = [&] {
    start_anew();
    // Device mapper marks an encrypted volume by a uuid that begins with CRYPT-, which only dm-0
    // has. The others must be followed down to what they rest on.
    const std::string uuids[] = {"CRYPT-LUKS2-1", "LVM-1", "LVM-2", "LVM-3"};
    const std::string below[] = {"sda/sda2", "dm-0", "dm-0", "sda/sda2"};
    // The file partition marks sda2 as a part of the disk sda. The disk's empty slaves folder says
    // that nothing lies below it, so a search ends here without finding encryption.
    write("sys/devices/sda/sda2/partition", "2\n");
    fs::create_directories(root_ / "sys/devices/sda/slaves");
    link("sys/dev/block/8:2", "../../devices/sda/sda2");
    for (int i = 0; i < 4; ++i) {
      const std::string name = "dm-" + std::to_string(i);
      write("sys/devices/" + name + "/dm/uuid", uuids[i] + "\n");
      // Seen from the slaves folder, two steps up is sys/devices. For dm-1 the link leads to dm-0,
      // for dm-3 to sda/sda2.
      link("sys/devices/" + name + "/slaves/x", "../../" + below[i]);
      // The same device can be reached by its number, as mounts name it, and by its name under
      // sys/class/block.
      link("sys/dev/block/253:" + std::to_string(i), "../../devices/" + name);
      link("sys/class/block/" + name, "../../devices/" + name);
      write("dev/" + name, "");
    }
    // A name under dev/mapper that has to be resolved to dm-0 before the device can be looked up.
    link("dev/mapper/all", "../dm-0");
  };
  const std::string on = "Pass: FileVault encrypts this Mac's disk.";
  const std::string off = "Warning: FileVault is off: anyone with this Mac's disk can read it.";
  const struct {
    const char* about;
    // Device number, file system and source of the mounts at / and at the home folder. An empty
    // home has no mount of its own and lies on /. Both must be encrypted to pass: with / on 253:3,
    // which is dm-3 on sda2, an encrypted home does not help. Btrfs reports a number such as 0:35
    // that belongs to no block device, so its device has to be found through the source.
    std::string system, home;
    std::string told;
  } cases[] = {
      {"all on LVM in an encrypted device", "253:1 ext4 /dev/mapper/vg-root", "", on},
      {"nothing encrypted", "8:2 ext4 /dev/sda2", "", off},
      {"only home", "253:3 ext4 /dev/mapper/a", "253:2 ext4 /dev/mapper/b", off},
      {"only /", "253:1 ext4 /dev/mapper/a", "8:2 ext4 /dev/sda2", off},
      {"both, apart", "253:1 ext4 /dev/mapper/a", "253:2 xfs /dev/mapper/b", on},
      {"btrfs in an encrypted device", "0:35 btrfs /dev/mapper/all", "0:35 btrfs /dev/mapper/all", on},
      {"btrfs on a plain volume", "0:35 btrfs /dev/dm-3", "", off},
      {"no device", "0:40 overlay overlay", "", "Unknown: Could not read FileVault's state."},
  };
  for (const auto& each : cases) {
    make_devices();
    std::string mounts;
    // Uses the real home path of whoever runs the test, because that is where the check looks for
    // a mount.
    for (const auto& [point, mount] :
         {std::pair(std::string("/"), each.system), std::pair(std::string(g_get_home_dir()), each.home)}) {
      // Splits off the device number, as mountinfo has other fields between it and the file
      // system. The first case becomes "1 1 253:1 / / rw - ext4 /dev/mapper/vg-root rw".
      const auto blank = mount.find(' ');
      if (!mount.empty())
        mounts += "1 1 " + mount.substr(0, blank) + " / " + point + " rw -" + mount.substr(blank) + " rw\n";
    }
    write("proc/self/mountinfo", mounts);
    EXPECT_EQ(check("disk_encryption"), each.told) << each.about;
  }
}

TEST_F(MadeUpComputer, AutomaticUpdates) {
  const std::string lists = "APT::Periodic::Update-Package-Lists \"1\";\n";
  const std::string installs = "APT::Periodic::Unattended-Upgrade \"always\";\n";
  const std::string unread = "Unknown: Could not read how this Mac is updated.";
  const std::string all = "Pass: This Mac checks for updates and installs security responses by itself.";
  const std::string no_checks = "Warning: This Mac does not check for updates by itself.";
  const std::string no_installs =
      "Warning: Security responses and system files are not installed by themselves.";
  const std::string on = "ActiveState=active\nUnitFileState=enabled\n";
  const std::string stopped = "ActiveState=inactive\nUnitFileState=enabled\n";
  const std::string disabled = "ActiveState=active\nUnitFileState=disabled\n";
  // Nothing has been written yet, so there is no tool that could tell.
  EXPECT_EQ(check("auto_updates"), unread);
  // A timer counts only if it is both active and enabled, and the setting has to be on as well.
  // Periodic::Enable "0" overrules the two settings, and if checks are off, that is reported
  // before installs.
  const struct {
    std::string settings;
    /// What systemd says of the timer for checks, and of the one for installs.
    std::string checks, installs;
    std::string told;
  } with_systemd[] = {
      {lists + installs, on, on, all},
      {lists, on, on, no_installs},
      {"APT::Periodic::Update-Package-Lists \"0\";\n" + installs, on, on, no_checks},
      {lists + installs + "APT::Periodic::Enable \"0\";\n", on, on, no_checks},
      {"APT \"\";\n", on, on, no_checks},
      {lists + installs, stopped, on, no_checks},
      {lists + installs, disabled, on, no_checks},
      {lists + installs, on, stopped, no_installs},
      {lists + installs, on, "", unread},
  };
  for (const auto& each : with_systemd) {
    start_anew();
    // The settings stand in single quotes for the shell, so they may contain double quotes but no
    // single ones.
    script("usr/bin/apt-config", "echo '" + each.settings + "'");
    write("usr/bin/unattended-upgrade", "");
    // This folder is the usual sign that systemd is running.
    fs::create_directories(root_ / "run/systemd/system");
    // Arguments that end in apt-daily.timer get the answer for checks, all others the one for
    // installs. For an empty answer grep finds no character and fails, and so does the script:
    // that is how the last case makes systemctl fail and expects Unknown.
    script("usr/bin/systemctl", "case \"$*\" in *apt-daily.timer) echo '" + each.checks + "';; *) echo '" +
                                    each.installs + "' | grep . ;; esac");
    EXPECT_EQ(check("auto_updates"), each.told) << each.settings << each.checks << each.installs;
  }
  fs::remove(root_ / "usr/bin/unattended-upgrade");
  script("usr/bin/apt-config", "echo '" + lists + installs + "'");
  // The systemctl of the last case still fails for installs, yet the result is a warning, not
  // Unknown: without the program, the setting and the timer no longer matter.
  EXPECT_EQ(check("auto_updates"), no_installs);

  fs::remove_all(root_ / "run/systemd");
  write("usr/bin/unattended-upgrade", "");
  EXPECT_EQ(check("auto_updates"), no_checks) << "neither systemd nor cron";
  // The test's own process number belongs to a process that is certainly running, so cron seems
  // alive.
  write("run/crond.pid", std::to_string(::getpid()) + "\n");
  EXPECT_EQ(check("auto_updates"), no_checks) << "cron without apt's job";
  write("etc/cron.daily/apt-compat", "");
  EXPECT_EQ(check("auto_updates"), all);
  // Linux gives out process numbers below 4194304 at most, so this one belongs to no process and
  // the file counts as a leftover.
  write("run/crond.pid", "4194305\n");
  EXPECT_EQ(check("auto_updates"), no_checks) << "cron ended";
}

TEST_F(MadeUpComputer, GuestUser) {
  const std::string off = "Pass: The guest user is off.";
  EXPECT_EQ(check("guest_account"), off);
  // A login manager alone does not let guests in; it takes guest-account beside it, and the
  // setting below turns that off again.
  write("usr/sbin/lightdm", "");
  EXPECT_EQ(check("guest_account"), off);
  write("usr/sbin/guest-account", "");
  EXPECT_EQ(check("guest_account"),
            "Warning: The guest user is on: anyone can sign in to this Mac without a password.");
  write("usr/share/lightdm/lightdm.conf.d/50-disable-guest.conf", "[Seat:*]\nallow-guest = false\n");
  EXPECT_EQ(check("guest_account"), off);
}

class TempFolder : public testing::Test {
 protected:
  fs::path make(const std::string& name, const std::string& content = "12345") {
    return put_file(top_ / name, content);
  }
  std::string check(std::chrono::nanoseconds longest = 12s) {
    // The first folder does not exist and must add nothing and do no harm.
    return told({temp_files_check({folder_.path() / "none", top_}, {}, longest)}, "temp_files");
  }

  PrivateFolder folder_;
  const fs::path top_ = folder_.path() / "tmp";
};

TEST_F(TempFolder, IsCountedWithAllBelowIt) {
  // Nothing has made the folder yet; a missing one counts as empty.
  EXPECT_EQ(check(), "Pass: 0 files (0 bytes) in the Temp folder");
  make("a", std::string(1536, 'x'));
  EXPECT_EQ(check(), "Pass: 1 file (1.5 KB) in the Temp folder");
  make("below/b");
  // The link is neither counted nor followed, and the closed folder must not end the count before
  // the files in later. That leaves a, b and c with 1536 + 5 + 5 = 1546 bytes, still shown as 1.5
  // KB.
  fs::create_symlink(top_ / "a", top_ / "link");
  fs::create_directories(top_ / "closed");
  fs::permissions(top_ / "closed", fs::perms::none);
  make("later/c");
  EXPECT_EQ(check(), "Pass: 3 files (1.5 KB) in the Temp folder");
  // With no time to count, the result says "At least", so that a partial number does not look
  // complete.
  EXPECT_EQ(check(0s), "Pass: At least 0 files (0 bytes) in the Temp folder");
  constexpr off_t kMuch = 1024 * 1024 * 1024;
  // Grows the file to 1 GiB without giving it room on the disk, so the size alone must not cause a
  // warning.
  fs::resize_file(top_ / "a", kMuch);
  EXPECT_THAT(check(), testing::StartsWith("Pass: 3 files")) << "a hole takes no room";
  const OpenFile file(::open((top_ / "a").c_str(), O_RDWR | O_CLOEXEC));
  // Now the blocks are really taken, and the same size leads to the warning.
  ASSERT_EQ(::posix_fallocate(file.number(), 0, kMuch), 0);
  EXPECT_EQ(check(), "Warning: 3 files (1.0 GB) in the Temp folder");
}

TEST_F(TempFolder, AnotherComputersFolderThatAnswersNoMoreHoldsNothingUp) {
  make("a");
  // The result comes back as a number: 0 is good, 2 means the mount is not possible here, 3 that
  // the check said something else.
  const int failed = apart([&] {
    const fs::path remote = top_ / "remote";
    fs::create_directory(remote);
    if (mount_silent_computer(remote) < 0) return 2;
    ::alarm(20);
    // Should the check hang, the alarm ends the process after 20 seconds, later than the 12 the
    // check may take. The text has no "At least", so the silent folder has to be skipped, not
    // waited for until time runs out.
    return check() == "Pass: 1 file (5 bytes) in the Temp folder" ? 0 : 3;
  });
  if (failed == 2) GTEST_SKIP() << "no such mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(TempFolder, OnlyOldFilesOfThisPersonThatNobodyUsesAreDeleted) {
  TestClock clock;
  const auto fix = [&] {
    // Puts success and failure into one string, so both can be compared in the same way.
    const Result<std::string> fixed = delete_old_temporary_files(top_, {}, clock);
    return fixed.ok() ? *fixed : "Failed: " + fixed.error().message;
  };
  fs::create_directories(top_);
  EXPECT_EQ(fix(), "The Temp folder was already empty.");
  make("old 1");
  make("old 2");
  make(".X0-lock");
  make("folder/old");
  const fs::path used = make("used"), unpacked = make("unpacked");
  // Like a file from an archive that keeps its old date: modified 10,000 hours ago, about 416
  // days, but only just put here. The date alone must not make it old, as the first fix() after
  // this shows.
  files::set_modified(*files::open_regular(unpacked), times::now() - 10000h).value();
  const fs::path others = make("others");
  // Only an administrator can give a file to another user. For anyone else the file would stay
  // their own and be counted as a fourth old one, so it is removed.
  const bool is_administrator = ::chown(others.c_str(), 4711, 4711) == 0;
  if (!is_administrator) fs::remove(others);

  EXPECT_EQ(fix(), "None of your files directly in the Temp folder is older than 7 days.");
  // Moves only the test's clock. The files made so far keep their real times and are now one
  // minute past the limit.
  clock.turn(7 * 24h + 1min);
  const fs::path young = make("young");
  // A new file gets the real time, which is 7 days ago by the turned clock, so its date has to be
  // moved forward too.
  files::set_modified(*files::open_regular(young), clock.now()).value();
  // By now it would be old as well and change the numbers below.
  fs::remove(unpacked);
  {
    // Keeps the file open until the end of this block. The 3 are "old 1", "old 2" and "used"; the
    // first two go, and the second try finds only the one in use.
    const OpenFile reader = files::open_regular(used).value();
    EXPECT_EQ(fix(), "Removed 2 of 3 temporary items. The rest are in use by programs that are open.");
    EXPECT_EQ(fix(),
              "Failed: None of the 1 temporary item could be removed: they are in use or locked. Close other "
              "programs and try again.");
  }
  // The reader is closed, so the last file can go.
  EXPECT_EQ(fix(), "Removed 1 temporary item.");
  std::set<std::string> left;
  for (const auto& entry : fs::directory_iterator(top_)) left.insert(entry.path().filename());
  // The lock of an X server stays whatever its age, and folders are left alone with all they hold,
  // so folder/old survives although it is old.
  std::set<std::string> expected = {".X0-lock", "folder", "young"};
  if (is_administrator) expected.insert("others");
  EXPECT_EQ(left, expected);
  EXPECT_TRUE(fs::exists(top_ / "folder/old"));
}

TEST(SetupFixes, OnlyTemporaryFilesHaveOne) {
  // The id has to match exactly: capitals or an empty id get the same refusal as a check without a
  // fix, with the id quoted as it was given.
  for (const char* id : {"firewall", "TEMP_FILES", ""}) {
    EXPECT_EQ(fix_vulnerability(id, {}).error().message,
              "No automatic fix available for '" + std::string(id) + "'. Please follow the recommendation.");
  }
}

}  // namespace
