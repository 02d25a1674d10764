#pragma once

#include "shell/commands.h"

namespace findings {

/// What a person decides on a row of the detection history: its file is deleted, or it is marked reviewed.
void add_detection_decision_commands(shell::Commands& commands);

}  // namespace findings
