/*
 * Turns two build macros into string constants, set before any dynamic initialization runs.
 */
#include "base/version.h"

constinit const std::string_view kVersion = QUELVANE_VERSION;
constinit const std::string_view kUpdatePublicKey = QUELVANE_UPDATE_PUBLIC_KEY;
