#pragma once

#include <vector>

#include "db/threat_log.h"
#include "shell/desktop.h"

/// What a person reads of new findings.
namespace alerts {

/// Not for cameras in use, which have alerts of their own, nor for what the person allowed.
bool worth_telling(const db::ThreatLogEntry& finding);

/// The alert that somebody encrypts files.
bool is_attack(const db::ThreatLogEntry& finding);

/// One notification for all of them; there must be one. An attack can't wait until people have read a list:
/// then it is the one that is told.
shell::Notification notice_of(const std::vector<db::ThreatLogEntry>& findings);

}  // namespace alerts
