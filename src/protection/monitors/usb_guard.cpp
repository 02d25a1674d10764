/*
 * Looks at the list of mounted drives every few seconds and has each new one scanned, unless it is
 * trusted. start() takes the drives that are there at that moment as known, then hands a Watch to
 * the monitor's thread. The Watch compares each list with known_, forgets drives that are gone and
 * greets the others. Scans run on that same thread, so a second new drive waits until the first is
 * done.
 */
#include "protection/monitors/usb_guard.h"

#include "base/logging.h"
#include "base/text.h"
#include "platform/mounts.h"
#include "protection/monitors/usb_drive_scan.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;
using Drives = std::set<std::filesystem::path>;

constexpr auto kBetweenLooks = 3s;

/// A list that can't be read trusts nobody.
bool is_trusted(const std::filesystem::path& drive, const std::string& label, db::Database& store) {
  // Read anew for each drive, so a changed list counts from the next one on. For /media/STICK, the
  // entry "STICK" trusts that label wherever it is mounted, while "/media/STICK" trusts whatever
  // is mounted there.
  const auto trusted = trusted_drives(store).all();
  return trusted.ok() && (trusted->contains(label) || trusted->contains(text::valid_utf8(drive.native())));
}

/// The life of the guard's thread.
class Watch {
 public:
  Watch(const scans::Services& with, const UsbGuard::ListDrives& list_drives, Drives known,
        const Clock& clock)
      : with_(with), list_drives_(list_drives), known_(std::move(known)), clock_(clock) {}

  void run(const std::stop_token& stop) {
    // Done before the first look, since a scan that this thread had begun would be unfinished as
    // well.
    if (const auto closed = with_.store->close_unfinished_scans(); !closed.ok()) {
      logging::warn("USB Guard: could not close the scans left unfinished: {}", closed.error().display());
    }
    while (clock_.wait(stop, kBetweenLooks)) look(stop);
  }

 private:
  void look(const std::stop_token& stop) {
    const auto current = list_drives_();
    // Keeps known_ as it is; an unreadable list taken as empty would have every drive scanned
    // again later.
    if (!current.ok()) return;
    std::erase_if(known_, [&](const std::filesystem::path& drive) { return !current->contains(drive); });
    for (const std::filesystem::path& drive : *current) {
      if (known_.contains(drive) || platform::is_real_place_distant(drive)) continue;
      greet(drive, stop);
      // One that was pulled out meanwhile is new when it comes back, however soon.
      if (is_mounted(drive)) known_.insert(drive);
    }
  }

  bool is_mounted(const std::filesystem::path& drive) const {
    const auto drives = list_drives_();
    // When the list can't be read, the drive counts as mounted, so that a passing failure doesn't
    // end its scan as removed.
    return !drives.ok() || drives->contains(drive);
  }

  void greet(const std::filesystem::path& drive, const std::stop_token& stop) {
    const std::string label = text::valid_utf8(drive.filename().native());
    logging::info("USB Guard: new drive detected: {} (label: {})", drive.native(), label);
    if (is_trusted(drive, label, *with_.store)) {
      logging::info("USB Guard: drive {} is trusted, skipping scan", drive.native());
      return;
    }
    scan_drive(
        drive, [&] { return is_mounted(drive); }, with_, clock_, stop);
  }

  const scans::Services& with_;
  const UsbGuard::ListDrives& list_drives_;
  Drives known_;
  const Clock& clock_;
};

}  // namespace

Result<Drives> UsbGuard::get_mounted_drives() { return platform::mounts_in(platform::media_folders()); }

// The 6 repeats the depth that usb_drive_scan.cpp gives to engine::walk; change both together.
Coverage UsbGuard::coverage(db::Database&) const {
  return {.watches = {"USB sticks and USB hard disks, when they are plugged in"},
          .how = "Scans each new USB drive up to 6 folders deep and quarantines known threats."};
}

Result<> UsbGuard::start(scans::Services services) {
  if (is_running()) return {};
  // The closure owns its copies because Watch only refers to the services, the lister and the
  // clock. If the first list fails, known is empty and drives already plugged in are scanned as
  // new.
  const auto watch = [services = std::move(services), list_drives = list_drives_, clock = clock_,
                      known = list_drives_().value_or({})](const std::stop_token& stop) {
    Watch(services, list_drives, known, *clock).run(stop);
  };
  TRY(run(watch));
  logging::info("USB Guard started");
  return {};
}

void UsbGuard::stop() {
  PollingMonitor::stop();
  logging::info("USB Guard stopped");
}

}  // namespace monitors
