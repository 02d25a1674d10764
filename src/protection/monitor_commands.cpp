/*
 * Registers the commands of four monitors and sends each to where the work is done. For the USB
 * guard and the process monitor the service link is asked first: while it is delegated, questions
 * and changes go to the service, otherwise to the monitor or the database here. Commands of the
 * shield and the camera guard stay in this process throughout. The small functions at the top
 * answer the reading commands, and the add functions only bind names to handlers.
 */
#include "protection/monitor_commands.h"

#include "base/text.h"
#include "protection/monitors/process_monitor.h"
#include "protection/monitors/ransomware_shield.h"
#include "protection/monitors/usb_guard.h"
#include "protection/monitors/webcam_guard.h"
#include "protection_service/link.h"

namespace protection {

namespace {

using monitors::ProcessMonitor;
using monitors::RansomwareShield;
using monitors::UsbGuard;
using monitors::WebcamGuard;
using protection_service::ServiceLink;

// The lock is held just for the question. When it can't be had, the caller gets that error and not
// false.
template <class Monitor>
Result<bool> is_running(Locked<Monitor>& monitor) {
  return TRY(monitor.lock())->is_running();
}

/// The same for a monitor that the protection service runs while it carries the protection work.
template <class Monitor>
Result<bool> is_running(Locked<Monitor>& monitor, ServiceLink& link) {
  // Decided anew on each call, because the work can pass to the service or back between two of
  // them.
  if (!link.delegated()) return is_running(monitor);
  const auto run = link.module(Monitor::kModule);
  // A module that the link knows nothing of is told as not running, which is no error.
  return run && run->running;
}

Result<std::vector<std::string>> protected_dirs(Locked<RansomwareShield>& shield) {
  return monitors::as_texts(TRY(shield.lock())->protected_dirs());
}

Result<std::vector<std::string>> trusted_drives(db::Database& store, ServiceLink& link) {
  // The service's list is given alone, not merged with the one in the local store.
  if (link.delegated()) return link.call<std::vector<std::string>>({"usb_trusted_drives"});
  const std::set<std::string> drives = TRY(monitors::trusted_drives(store).all());
  // The set holds each drive once and in sorted order, and the list keeps that order.
  return std::vector<std::string>(drives.begin(), drives.end());
}

Result<std::vector<std::string>> apps_that_may_watch(db::Database& store) {
  // The expected names come first, then the allowed ones in sorted order. Only the second part
  // lies in the store, so remove_webcam_whitelist can't take away an expected name.
  std::vector<std::string> names = monitors::expected_names();
  const std::set<std::string> allowed = TRY(monitors::allowed_apps(store).all());
  names.insert(names.end(), allowed.begin(), allowed.end());
  return names;
}

void add_shield_commands(shell::Commands& commands) {
  using Shield = Shared<Locked<RansomwareShield>>;
  commands.add("add_protected_dir",
               [](shell::App& app, Shield shield, Arg<"dir", std::string> folder) -> Result<> {
                 // The shield stays locked until the folder has been added, so its other commands,
                 // the status among them, wait that long.
                 return TRY(shield->lock())->add_protected_dir(*folder, app.tasks().stopping());
               });
  commands.add("remove_protected_dir", [](Shield shield, Arg<"dir", std::string> folder) -> Result<> {
    // The answer is success once the lock is had; nothing tells the caller whether the folder was
    // on the list.
    TRY(shield->lock())->remove_protected_dir(*folder);
    return {};
  });
  commands.add("get_protected_dirs", [](Shield shield) { return protected_dirs(*shield); });
  // Takes the overload without the link, so this is the state of the shield in this process.
  commands.add("get_ransomware_shield_status", [](Shield shield) { return is_running(*shield); });
}

void add_usb_commands(shell::Commands& commands) {
  commands.add("add_usb_trusted_drive",
               [](Shared<db::Database> store, Shared<ServiceLink> link, Arg<"label", std::string> label) {
                 // While delegated, only the service learns of the drive and the local store stays
                 // as it is. get_usb_trusted_drives makes the same choice, so it reads the list
                 // that was changed here.
                 if (link->delegated()) return link->call({"usb_trust", {{"label", *label}}});
                 return monitors::trusted_drives(*store).add(label);
               });
  commands.add("remove_usb_trusted_drive",
               [](Shared<db::Database> store, Shared<ServiceLink> link, Arg<"label", std::string> label) {
                 // Has to choose by the same test as adding; otherwise a drive would be removed
                 // from a list that it isn't on.
                 if (link->delegated()) return link->call({"usb_distrust", {{"label", *label}}});
                 return monitors::trusted_drives(*store).remove(label);
               });
  commands.add("get_usb_trusted_drives", [](Shared<db::Database> store, Shared<ServiceLink> link) {
    return trusted_drives(*store, *link);
  });
  // Passes the link along, so that the guard in the service is asked while that carries the work.
  commands.add("get_usb_guard_status", [](Shared<Locked<UsbGuard>> guard, Shared<ServiceLink> link) {
    return is_running(*guard, *link);
  });
}

void add_webcam_commands(shell::Commands& commands) {
  using Guard = Shared<Locked<WebcamGuard>>;
  commands.add("add_webcam_whitelist", [](Shared<db::Database> store, Arg<"process", std::string> app) {
    // Names are stored in lower case: "Camera.EXE" becomes "camera.exe".
    return monitors::allowed_apps(*store).add(text::lower(*app));
  });
  commands.add("remove_webcam_whitelist", [](Shared<db::Database> store, Arg<"process", std::string> app) {
    // Lowered just as when adding, so that any spelling of the name finds the stored entry.
    return monitors::allowed_apps(*store).remove(text::lower(*app));
  });
  commands.add("get_webcam_whitelist",
               [](Shared<db::Database> store) { return apps_that_may_watch(*store); });
  commands.add("get_webcam_events", [](Guard guard) -> Result<std::vector<monitors::DeviceAccessEvent>> {
    // The events come from the guard in this process, read under its lock, and not from the
    // database.
    return TRY(guard->lock())->get_recent_events();
  });
  commands.add("get_webcam_guard_status", [](Guard guard) { return is_running(*guard); });
}

}  // namespace

void add_monitor_commands(shell::Commands& commands) {
  add_shield_commands(commands);
  add_usb_commands(commands);
  add_webcam_commands(commands);
  // Like the USB guard's status, this one follows the work to the service.
  commands.add("get_process_monitor_status",
               [](Shared<Locked<ProcessMonitor>> monitor, Shared<ServiceLink> link) {
                 return is_running(*monitor, *link);
               });
}

}  // namespace protection
