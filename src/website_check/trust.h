#pragma once

#include "website_check/handshake.h"

namespace website_check {

/// Whether this computer trusts these certificates as those of `host` (without brackets) at that time, judged
/// as strictly as browsers do. Nothing when it does. Reads the system's list of makers.
std::optional<Refused> judge_chain(const Chain& chain, const std::string& host, std::chrono::sys_seconds now);

}  // namespace website_check
