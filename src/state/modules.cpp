/*
 * Holds the one table of protection modules and answers questions from it.
 */
#include "state/modules.h"

#include <algorithm>

namespace state {

namespace {

// What an entry doesn't name keeps the default of Module: available, and not run by the service.
constexpr Module kModules[] = {
    {.id = "realtime",
     .name = "Real-Time Protection",
     .alerts = {"source", "realtime"},
     .runs_in_service = true},
    {.id = "ransomware", .name = "Ransomware Alert", .alerts = {"threat_type", "ransomware"}},
    {.id = "usb-guard", .name = "USB Guard", .alerts = {"source", "usb"}, .runs_in_service = true},
    {.id = "webcam", .name = "Webcam Alert", .alerts = {"threat_type", "Privacy"}, .is_available = false},
    {.id = "process",
     .name = "Process Monitor",
     .alerts = {"threat_type", "Suspicious Process"},
     .is_available = false,
     .runs_in_service = true}};

}  // namespace

// The span views static storage, so callers may keep it.
std::span<const Module> all_modules() { return kModules; }

bool runs_in_service(std::string_view id) {
  // An unknown id gives the end, which must not be dereferenced.
  const auto module = std::ranges::find(kModules, id, &Module::id);
  return module != std::end(kModules) && module->runs_in_service;
}

}  // namespace state
