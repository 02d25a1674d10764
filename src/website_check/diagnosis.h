#pragma once

#include "website_check/seen.h"
#include "website_check/verdict.h"

namespace website_check {

/// Makes the verdict from what this computer and the cloud service saw of a website. It asks nobody anything.
Verdict diagnose(const Seen& seen);

}  // namespace website_check
