#pragma once

#include "device_health/verdict.h"

namespace device_health {

/// A drive as the system gives it.
struct RawUsbDrive {
  enum class Kind {
    Readable,
    NotUsb,
    Unrecognised,  ///< its file system is unknown
    Unreadable     ///< the system didn't say whether it can read it
  };

  Kind kind = Kind::Readable;
  char letter = '?';
  std::optional<uint64_t> size_bytes;
  std::optional<uint64_t> free_bytes;
  std::string label;
  std::string file_system;
  /// The volume's serial number.
  std::optional<uint32_t> serial;
  std::optional<bool> read_only;
  std::optional<bool> needs_check;
};

struct UsbDrive {
  /// "E:"
  std::string letter;
  std::optional<std::string> label;
  std::optional<std::string> file_system;
  std::optional<uint64_t> size_bytes;
  std::optional<uint64_t> free_bytes;
  std::optional<bool> read_only;
  /// Its file system should be checked.
  std::optional<bool> needs_check;
  /// Whoever remembers drives says these two.
  std::optional<std::string> first_seen;
  bool is_new = false;
  HealthStatus status = HealthStatus::NotAvailable;
  std::string note;
  std::optional<std::string> advice;
  /// Tells it from other drives, also in another port; nothing for one without a serial number. Stays here.
  std::optional<std::string> id;

  static constexpr auto fields = record::fields(
      record::field("letter", &UsbDrive::letter), record::field("label", &UsbDrive::label),
      record::field("file_system", &UsbDrive::file_system),
      record::field("size_bytes", &UsbDrive::size_bytes), record::field("free_bytes", &UsbDrive::free_bytes),
      record::field("read_only", &UsbDrive::read_only), record::field("needs_check", &UsbDrive::needs_check),
      record::field("first_seen", &UsbDrive::first_seen), record::field("new", &UsbDrive::is_new),
      record::field("status", &UsbDrive::status), record::field("note", &UsbDrive::note),
      record::field("advice", &UsbDrive::advice));
};

struct UsbDrives {
  Verdict verdict;
  std::vector<UsbDrive> drives;
  /// Whether the USB Guard runs.
  std::optional<bool> usb_guard;

  static constexpr auto fields =
      record::fields(record::flattened(&UsbDrives::verdict), record::field("drives", &UsbDrives::drives),
                     record::field("usb_guard", &UsbDrives::usb_guard));
};

/// What is said of the first 16 USB drives.
UsbDrives usb_verdict(const std::vector<RawUsbDrive>& drives);

/// Whether a drive's file system needs a check, as the protection service says it: a letter, and an answer
/// unless it can't tell.
using NeedsCheck = std::pair<std::string, std::optional<bool>>;
/// Judges those drives anew of which it wasn't known.
UsbDrives with_needs_check(UsbDrives drives, const std::vector<NeedsCheck>& answers);

}  // namespace device_health
