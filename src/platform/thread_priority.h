#pragma once

namespace platform {

/// Lets every other thread of the computer go first, from now on: for long work that nobody watches closely.
void let_others_go_first();

}  // namespace platform
