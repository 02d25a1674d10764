/*
 * Asks macOS tools, one file path and the list of open ports how this Mac is set up, and turns
 * what they say into a list of VulnerabilityCheck. Each question is a small function that gives a
 * status and a sentence, and check() joins these with the fixed texts of that check. When the
 * ports can't be read, or a tool such as csrutil can't be asked, the status is Unknown, not Fail.
 * The questions share no state, so their order only decides the order of the list.
 */
#include "setup_checks/system_checks.h"

#include <fmt/format.h>

#include "base/files.h"
#include "base/text.h"
#include "setup_checks/temporary_files.h"

namespace setup_checks {

namespace {

using enum CheckStatus;

/// Who the check is, whatever it finds.
struct About {
  const char* id;
  const char* category;
  const char* name;
  const char* severity;
  // Null where there is nothing to advise; check() then leaves the recommendation unset.
  const char* recommendation = nullptr;
};

struct Found {
  CheckStatus status;
  std::string description;
};

// Takes Found by value so that its sentence can be moved into the result; the status is an enum
// and can still be read after that.
VulnerabilityCheck check(const About& about, Found found) {
  VulnerabilityCheck made{.id = about.id,
                          .category = about.category,
                          .name = about.name,
                          .description = std::move(found.description),
                          .status = found.status,
                          .severity = about.severity};
  // A passed check gets no advice even when one is written for it. Unknown keeps it, as the
  // setting may still need a look.
  if (found.status != Pass && about.recommendation != nullptr) made.recommendation = about.recommendation;
  return made;
}

/// One question to a tool after the other.
class Asked {
 public:
  // Runs the tool right here, so each Asked that is made costs one call and may wait for it. The
  // output is trimmed because answers are compared whole: "0" with a line break after it would not
  // equal "0".
  Asked(const Sources& sources, std::string program, std::vector<std::string> arguments) {
    const auto output = sources.tool({std::move(program), std::move(arguments)});
    if (output) answer_ = text::trim(text::valid_utf8(*output));
    is_there_ = output.has_value();
  }
  /// False when it can't start or takes too long; it may also end without a word.
  bool has_answered() const { return is_there_; }
  const std::string& answer() const { return answer_; }
  // Finds the words anywhere in the output and minds upper and lower case; firewall() searches a
  // lowered copy for that reason.
  bool says(std::string_view words) const { return answer_.find(words) != std::string::npos; }

 private:
  std::string answer_;
  bool is_there_ = false;
};

// Compares only what stands before the first dot: "15.3.1" gives 15 and passes, "14.7" gives 14
// and warns. Without a dot, find() returns npos and substr() takes the whole text.
Found os_version(const Sources& sources) {
  constexpr uint32_t kOldestSupported = 15;
  const Asked version(sources, "sw_vers", {"-productVersion"});
  const std::string major = version.answer().substr(0, version.answer().find('.'));
  const auto number = text::parse_count(major);
  // The bound keeps absurdly large numbers from passing as a new macOS, and the comparison with
  // the trimmed text refuses a blank next to the number, as in "15 .1".
  if (!number || *number > UINT32_MAX || text::trim(major) != major)
    return {Unknown, "Could not read the macOS version."};
  if (*number >= kOldestSupported)
    return {Pass, fmt::format("macOS {} gets security updates.", version.answer())};
  return {Warning, fmt::format("macOS {} no longer gets security updates from Apple.", version.answer())};
}

Found firewall(const Sources& sources) {
  const Asked tool(sources, "/usr/libexec/ApplicationFirewall/socketfilterfw", {"--getglobalstate"});
  const std::string state = text::lower(tool.answer());
  const auto says = [&](std::string_view words) { return state.find(words) != std::string::npos; };
  // Either the word or the number of the state is enough. "disabled" does not contain "enabled",
  // so a firewall that is off does not match here.
  if (says("enabled") || says("state = 1") || says("state = 2")) return {Pass, "The macOS firewall is on."};
  if (says("disabled") || says("state = 0")) return {Fail, "The macOS firewall is off."};
  return {Unknown, "Could not read the firewall's state."};
}

Found disk_encryption(const Sources& sources) {
  const Asked state(sources, "fdesetup", {"status"});
  if (state.says("FileVault is On")) return {Pass, "FileVault encrypts this Mac's disk."};
  if (state.says("Encryption in progress")) return {Warning, "FileVault is still encrypting the disk."};
  if (state.says("FileVault is Off") || state.says("Decryption in progress"))
    return {Warning, "FileVault is off: anyone with this Mac's disk can read it."};
  return {Unknown, "Could not read FileVault's state."};
}

// Asks no tool: it is enough that the facts of the XProtect bundle can be read. It takes no
// Sources, so a test that replaces those does not change this answer.
Found antivirus() {
  if (files::facts("/Library/Apple/System/Library/CoreServices/XProtect.bundle").ok())
    return {Pass, "XProtect, built into macOS, is present, beside Quelvane."};
  return {Unknown, "Could not find XProtect, macOS's built-in malware protection."};
}

Found automatic_updates(const Sources& sources) {
  const Found unread = {Unknown, "Could not read how this Mac is updated."};
  const auto ask = [&](const char* key) {
    return Asked(sources, "defaults", {"read", "/Library/Preferences/com.apple.SoftwareUpdate", key});
  };
  const Asked checks = ask("AutomaticCheckEnabled");
  if (!checks.has_answered()) return unread;
  if (checks.answer() == "0") return {Warning, "This Mac does not check for updates by itself."};
  // Asked only when the first setting is not "0", since that alone decides the warning. With "1"
  // for the first and "0" for this one, the second warning is given.
  const Asked installs = ask("CriticalUpdateInstall");
  if (!installs.has_answered()) return unread;
  if (installs.answer() == "0")
    return {Warning, "Security responses and system files are not installed by themselves."};
  return {Pass, "This Mac checks for updates and installs security responses by itself."};
}

Found integrity_protection(const Sources& sources) {
  const Asked state(sources, "csrutil", {"status"});
  // Needs "status:" in front of the word, so a single protection that is listed as enabled is not
  // enough to pass.
  if (state.says("status: enabled")) return {Pass, "System Integrity Protection is on."};
  // Matches anywhere in the output, so after the test above one protection listed as disabled is
  // enough to fail. That is why the sentence says "off or partly off".
  if (state.says("disabled")) {
    return {Fail, "System Integrity Protection is off or partly off: macOS's own files can be changed."};
  }
  return {Unknown, "Could not read System Integrity Protection's state."};
}

Found gatekeeper(const Sources& sources) {
  const Asked state(sources, "spctl", {"--status"});
  if (state.says("assessments enabled")) return {Pass, "Gatekeeper checks apps before they open."};
  if (state.says("assessments disabled"))
    return {Fail, "Gatekeeper is off: any app opens without being checked."};
  return {Unknown, "Could not read Gatekeeper's state."};
}

// Shared by both checks that look at ports, so that they say the same when the list can't be read.
Found ports_unread() { return {Unknown, "Could not read what other computers can reach here."}; }

// Judges by the ports that take connections, not by the settings: 22 is the port of SSH, 5900 that
// of Screen Sharing.
Found remote_access(const Sources& sources) {
  const Result<std::set<uint16_t>> open = sources.open_ports();
  if (!open.ok()) return ports_unread();
  const bool has_login = open->contains(22), has_screen = open->contains(5900);
  if (!has_login && !has_screen) return {Pass, "Remote Login and Screen Sharing are off."};
  // Three parts make the sentence. Port 22 alone gives "Remote Login (SSH) is on", 5900 alone
  // "Screen Sharing is on", and both "Remote Login (SSH) and Screen Sharing are on".
  return {Warning, fmt::format("{}{}{} on: this Mac can be reached from other computers.",
                               has_login ? "Remote Login (SSH)" : "", has_login && has_screen ? " and " : "",
                               !has_screen  ? " is"
                               : !has_login ? "Screen Sharing is"
                                            : "Screen Sharing are")};
}

Found guest(const Sources& sources) {
  const Asked enabled(sources, "defaults",
                      {"read", "/Library/Preferences/com.apple.loginwindow", "GuestEnabled"});
  if (!enabled.has_answered()) return {Unknown, "Could not read whether the guest user is on."};
  // An answer other than "1", even an empty one, counts as off; Unknown is left for a tool that
  // could not start or took too long.
  if (enabled.answer() == "1")
    return {Warning, "The guest user is on: anyone can sign in to this Mac without a password."};
  return {Pass, "The guest user is off."};
}

// Looks for port 445, where SMB takes connections. It fetches the ports anew instead of sharing
// the set of remote_access(), so the two can differ when a port opens in between.
Found open_shares(const Sources& sources) {
  const Result<std::set<uint16_t>> open = sources.open_ports();
  if (!open.ok()) return ports_unread();
  if (open->contains(445))
    return {Warning, "File Sharing is on: this Mac's shared folders can be reached from the network."};
  return {Pass, "File Sharing is off."};
}

}  // namespace

std::vector<VulnerabilityCheck> checks(const std::vector<std::filesystem::path>& temporary_folders,
                                       const std::stop_token& stop, const Sources& sources) {
  // A copy with a tool that looks at the stop token first: after a stop, the tools still to come
  // are not started and count as unanswered. The port lookup is not wrapped and still runs, and
  // the list keeps its full length.
  Sources asked = sources;
  asked.tool = [&](const hidden::Command& command) {
    // Has to call the tool of `sources`; calling that of `asked` would call this function again
    // without end.
    return stop.stop_requested() ? std::nullopt : sources.tool(command);
  };
  // The entries of a braced list are evaluated from left to right, so the checks run one after the
  // other, and the order here is the order the caller gets.
  return {
      check({"os_version", "System", "OS Version", "medium",
             "Update macOS in System Settings → General → Software Update, or move to a Mac that runs a "
             "supported version."},
            os_version(asked)),
      check({"firewall", "Network", "Firewall Status", "critical",
             "Turn on the firewall in System Settings → Network → Firewall."},
            firewall(asked)),
      check({"disk_encryption", "Data Protection", "Disk Encryption", "high",
             "Turn on FileVault in System Settings → Privacy & Security → FileVault."},
            disk_encryption(asked)),
      check({"antivirus", "Protection", "Antivirus Protection", "critical"}, antivirus()),
      check({"auto_updates", "Updates", "Automatic Updates", "high",
             "In System Settings → General → Software Update → Automatic Updates, turn on checking and "
             "\"Install Security Responses and system files\"."},
            automatic_updates(asked)),
      check({"sip", "System", "System Integrity Protection", "high",
             "Turn it back on from macOS Recovery: Terminal → csrutil enable, then restart."},
            integrity_protection(asked)),
      check({"gatekeeper", "System", "Gatekeeper", "high",
             "In Terminal: sudo spctl --global-enable. Then in System Settings → Privacy & Security, allow "
             "apps from the App Store and identified developers."},
            gatekeeper(asked)),
      check({"remote_desktop", "Network", "Remote Access", "medium",
             "If nobody needs it, turn it off in System Settings → General → Sharing."},
            remote_access(asked)),
      check({"guest_account", "Accounts", "Guest Account", "low",
             "Turn it off in System Settings → Users & Groups → Guest User."},
            guest(asked)),
      check({"open_shares", "Network", "Open File Shares", "medium",
             "If nobody needs it, turn it off in System Settings → General → Sharing → File Sharing."},
            open_shares(asked)),
      check({"password_policy", "Accounts", "Password Policy", "medium"},
            {Unknown, "Not checked on macOS yet."}),
      temp_files_check(temporary_folders, stop),
  };
}

// Leaves Sources at its default, so the real tools of the system are asked. It works on the
// calling thread and returns after the last check.
VulnerabilityResult check_system_vulnerabilities(const std::stop_token& stop) {
  return VulnerabilityResult::of(checks({temporary_folder()}, stop));
}

}  // namespace setup_checks
