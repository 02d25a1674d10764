#pragma once

#include "base/result.h"

namespace sign_in {

/// How a sign-in ends that somebody gave up, began anew or overtook. The pages know it by this text.
inline AppError cancelled() { return error::config("Sign-in cancelled."); }

}  // namespace sign_in
