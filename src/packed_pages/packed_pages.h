#pragma once

#include "shell/context.h"

/// The pages as the build packed them into the program.
shell::Assets packed_pages();
