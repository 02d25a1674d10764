#pragma once

#include <filesystem>
#include <stop_token>

namespace cleanup {

/// Calls `look` with everything that lies directly in the folder, until `stop` is requested. What each entry
/// is comes with the list, without a question to the disk. False when the folder can't be listed.
template <class Look>
bool for_each_entry(const std::filesystem::path& folder, const std::stop_token& stop, Look look) {
  std::error_code unreadable;
  std::filesystem::directory_iterator entry(folder, unreadable);
  if (unreadable) return false;
  for (; !unreadable && entry != std::filesystem::directory_iterator() && !stop.stop_requested();
       entry.increment(unreadable)) {
    look(*entry);
  }
  return true;
}

}  // namespace cleanup
