/*
 * Turns the system's raw drives into entries with a status, note and advice, and sums them up in
 * one verdict. usb_verdict builds each entry through usb_drive, which leaves the wording for
 * readable drives to judged. When answers about file system checks arrive later, with_needs_check
 * runs the same judged and judge again, so both routes word things alike.
 */
#include "device_health/usb_drives.h"

#include <fmt/format.h>

#include "base/hasher.h"
#include "base/text.h"

namespace device_health {

namespace {

constexpr std::size_t kMostDrives = 16;
constexpr std::size_t kLongestLabel = 60;
constexpr std::size_t kLongestFileSystem = 20;

std::optional<std::string> name_or_nothing(std::string_view name, std::size_t longest) {
  std::string cut = cut_name(name, longest);
  return cut.empty() ? std::nullopt : std::optional(std::move(cut));
}

std::optional<std::string> id_of(const RawUsbDrive& drive) {
  // A serial number of 0 is treated like a missing one: such drives would otherwise be told apart
  // by file system and size alone.
  if (drive.serial.value_or(0) == 0) return std::nullopt;
  // The hash covers the serial number, file system and size, so formatting a drive with another
  // file system changes its id. Changing this text changes every id, and ids kept from earlier
  // would no longer match.
  return hasher::sha256_bytes(
      fmt::format("usb:{:08X}:{}:{}", *drive.serial, drive.file_system, drive.size_bytes.value_or(0)));
}

/// A drive with its note, status and advice.
UsbDrive judged(UsbDrive drive) {
  const auto say = [&](HealthStatus status, std::string note, std::optional<std::string> advice) {
    drive.status = status;
    drive.note = std::move(note);
    drive.advice = std::move(advice);
  };
  // The first case that fits decides alone: a drive that needs a check and is also read-only gets
  // only the advice about the check. An unknown value is not equal to true and falls through to
  // the next case.
  if (drive.needs_check == true) {
    say(HealthStatus::Warning, "Windows marks its file system as needing a check",
        "Before copying anything to it, let Windows check it: in File Explorer, right-click the drive, then "
        "Properties → Tools → Check. Next time, eject it before unplugging it.");
  } else if (drive.read_only == true) {
    say(HealthStatus::Warning, "Windows can read it but not write to it",
        "If the drive has a lock switch on its side, slide it to unlock. Otherwise a setting on this "
        "computer keeps USB drives read-only.");
  } else if (drive.file_system) {
    say(HealthStatus::Ok, fmt::format("Windows reads its {} file system", *drive.file_system), {});
  } else {
    say(HealthStatus::NotAvailable, "Windows did not say which file system it has", {});
  }
  return drive;
}

UsbDrive usb_drive(const RawUsbDrive& raw) {
  UsbDrive drive{.letter = text::ascii_upper({&raw.letter, 1}) + ":"};
  if (raw.kind == RawUsbDrive::Kind::Unrecognised) {
    drive.status = HealthStatus::Warning;
    drive.note = "Windows does not recognise the file system on it";
    drive.advice =
        "It may be formatted for a Mac or for Linux, or damaged. Do not format it if it holds files you "
        "need: copy them off on the computer that wrote it first.";
    return drive;
  }
  // The status keeps its default, NotAvailable. Returning early also leaves file_system empty, by
  // which with_needs_check knows to pass over this drive.
  if (raw.kind == RawUsbDrive::Kind::Unreadable) {
    drive.note = "Windows did not say whether it can read it";
    return drive;
  }
  drive.label = name_or_nothing(raw.label, kLongestLabel);
  drive.file_system = name_or_nothing(raw.file_system, kLongestFileSystem);
  drive.size_bytes = raw.size_bytes;
  drive.free_bytes = raw.free_bytes;
  drive.read_only = raw.read_only;
  drive.needs_check = raw.needs_check;
  drive.id = id_of(raw);
  return judged(std::move(drive));
}

// Gives "E: (Backup)" for a drive labelled Backup, and "E:" for one without a label.
std::string shown(const UsbDrive& drive) {
  return drive.label ? fmt::format("{} ({})", drive.letter, *drive.label) : drive.letter;
}

Verdict judge(const std::vector<UsbDrive>& drives) {
  // worst_of starts from Ok, so without this return an empty list would be summed up as "Windows
  // reads all 0 USB drives".
  if (drives.empty()) return {.summary = "No USB drive is plugged in"};
  const Worst worst = worst_of(drives, shown);
  const auto summary = [&]() -> std::string {
    if (worst.status >= HealthStatus::Warning) return "Windows reports a problem with " + listed(worst.names);
    if (worst.status == HealthStatus::NotAvailable)
      return "Windows did not say whether it can read " + listed(worst.names);
    if (drives.size() == 1) return "Windows reads " + worst.names.front();
    return fmt::format("Windows reads all {} USB drives", drives.size());
  };
  return {worst.status, summary(), worst.advice};
}

}  // namespace

UsbDrives usb_verdict(const std::vector<RawUsbDrive>& drives) {
  UsbDrives found;
  for (const RawUsbDrive& drive : drives) {
    // Drives that are not USB are dropped before the limit is tested, so they take none of the 16
    // places.
    if (drive.kind != RawUsbDrive::Kind::NotUsb && found.drives.size() < kMostDrives)
      found.drives.push_back(usb_drive(drive));
  }
  found.verdict = judge(found.drives);
  return found;
}

UsbDrives with_needs_check(UsbDrives drives, const std::vector<NeedsCheck>& answers) {
  for (UsbDrive& drive : drives.drives) {
    const auto answer = std::ranges::find_if(
        answers, [&](const NeedsCheck& each) { return text::same_ignoring_case(each.first, drive.letter); });
    // `!answer->second` means that the service couldn't tell; an answer of false passes and is
    // stored. A value that the drive already has is never replaced.
    if (answer == answers.end() || !answer->second || drive.needs_check || !drive.file_system) continue;
    drive.needs_check = answer->second;
    // Status, note and advice all follow from needs_check, so they are written anew together.
    drive = judged(std::move(drive));
  }
  // Must follow the loop, since one changed drive can change the worst status of the list.
  drives.verdict = judge(drives.drives);
  return drives;
}

}  // namespace device_health
