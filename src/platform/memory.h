#pragma once

namespace platform {

/// Lets the system have large blocks of memory back as soon as they are free. To be called at the start of
/// the process: without it they stay with a program that runs for weeks, and each scan adds some.
void give_back_large_blocks();

}  // namespace platform
