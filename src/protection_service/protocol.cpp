/*
 * Gives requests and replies the forms that the link needs: a request becomes one JSON object and
 * tells whether the status must be asked for again after it, and a reply becomes a line of text
 * for logs and errors. Nothing here keeps state or talks to the service.
 */
#include "protection_service/protocol.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>

namespace protection_service {

namespace {

// Operations after which ServiceLink::exchange() asks for the status anew. One that changes
// something but is missing here leaves the kept status old until the next refresh. The size has to
// grow with the list: too small doesn't compile, and too large leaves empty entries that would
// match an empty op.
constexpr std::array<std::string_view, 35> kChanging = {"module",
                                                        "approve",
                                                        "quarantine_restore",
                                                        "quarantine_delete",
                                                        "scan_start",
                                                        "scan_custom",
                                                        "scan_recheck",
                                                        "scan_pause",
                                                        "scan_resume",
                                                        "scan_cancel",
                                                        "reported_quarantine",
                                                        "reported_trust",
                                                        "reported_exclude",
                                                        "exclude_folder",
                                                        "remove_exclusion",
                                                        "reload_rules",
                                                        "clear_cache",
                                                        "usb_trust",
                                                        "usb_distrust",
                                                        "gaming_mode",
                                                        "schedule_set",
                                                        "fleet_enroll",
                                                        "fleet_leave",
                                                        "fleet_report_now",
                                                        "fleet_share_programs",
                                                        "fleet_programs",
                                                        "fleet_watching",
                                                        "fleet_watching_told",
                                                        "uninstall_lock_set",
                                                        "uninstall_lock_remove",
                                                        "uninstall_lock_reset",
                                                        "mark_reviewed",
                                                        "record_alert",
                                                        "import_done",
                                                        "import_exclusions"};

// Needs one overload for each kind in Reply, because std::visit must be able to call it with any
// of them; a new kind without one doesn't compile.
struct Describe {
  // Written out whole, folders and findings included, so the text can be long.
  std::string operator()(const Status& status) const { return "Status " + record::write(status); }
  std::string operator()(const Done&) const { return "Done"; }
  // Carries the full data of the reply into whatever message uses it.
  std::string operator()(const Data& reply) const { return "Data " + json::write(reply.data); }
  std::string operator()(const Refused& reply) const { return fmt::format("Refused \"{}\"", reply.reason); }
  std::string operator()(const NeedsAdmin& reply) const {
    return fmt::format("NeedsAdmin \"{}\"", reply.reason);
  }
};

}  // namespace

// Puts the arguments beside the op, not under a key of their own: switching on "webcam" gives
// {"op": "webcam's request is "module"", "id": "webcam", "enabled": true} in that order. No
// argument may therefore be called "op".
Json Request::to_json() const {
  Json::Object members = {{"op", op}};
  members.insert(members.end(), arguments.begin(), arguments.end());
  return members;
}

// Compares the whole name, case included: "module" is found, while "status" is not and so causes
// no further question.
bool Request::changes_something() const {
  return std::find(kChanging.begin(), kChanging.end(), op) != kChanging.end();
}

std::string describe(const Reply& reply) { return std::visit(Describe(), reply); }

}  // namespace protection_service
