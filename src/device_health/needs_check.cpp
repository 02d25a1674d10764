/*
 * Asks the protection service about the drives whose state is still open, and merges its answers
 * through with_needs_check, which also renews the verdict.
 */
#include "device_health/needs_check.h"

#include "base/logging.h"

namespace device_health {

UsbDrives fill_needs_check(protection_service::ServiceLink& link, UsbDrives drives) {
  Json::Array letters;
  for (const UsbDrive& drive : drives.drives) {
    // A drive without a known file system is left out, because with_needs_check would ignore an
    // answer about it.
    if (!drive.needs_check && drive.file_system) letters.push_back(drive.letter);
  }
  if (letters.empty() || !link.delegated()) return drives;
  const auto answers =
      link.call<std::vector<NeedsCheck>>({"usb_needs_check", {{"letters", std::move(letters)}}});
  if (answers.ok()) return with_needs_check(std::move(drives), *answers);
  logging::warn("The protection service did not say whether the USB drives need a check: {}",
                answers.error().for_person());
  return drives;
}

}  // namespace device_health
