#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "base/locked.h"
#include "cleanup/deletion.h"
#include "cleanup/duplicates.h"
#include "cleanup/large_files.h"
#include "shell/app.h"

namespace cleanup {

/// Lets one search of a kind run at a time.
class OneSearch {
 public:
  /// Runs `search(stop)` on this thread. It is to end when stop() is called, and with `program`. Fails while
  /// another one runs.
  template <class Search>
  auto run(std::stop_token program, Search search) -> decltype(search(std::stop_token())) {
    std::stop_source source = TRY(begin());
    const Ended ended(*this);
    const std::stop_callback ends_too(program, [&source] { source.request_stop(); });
    return search(source.get_token());
  }
  /// The next search does not hear of it.
  void stop();

 private:
  struct Ended {
    explicit Ended(OneSearch& owner) : owner(owner) {}
    ~Ended() { owner.running_.lock_anyway()->reset(); }
    OneSearch& owner;
  };
  Result<std::stop_source> begin();

  Locked<std::optional<std::stop_source>> running_;
};

/// The searches for large files and for duplicates, and what they listed last: nothing else is deleted.
class FileSearches {
 public:
  /// Both give nothing when people are asked for a folder and choose none.
  Result<std::optional<LargeFiles>> find_large_files(shell::App& app, const std::optional<std::string>& drive,
                                                     uint64_t min_megabytes);
  Result<std::optional<Duplicates>> find_duplicate_files(shell::App& app, bool choose);

  /// The tools are called "large" and "duplicates".
  Result<> stop(const std::string& tool);
  Result<Deleting> delete_found_files(const std::string& tool, const std::vector<std::string>& ids);

 private:
  OneSearch large_, duplicates_;
  Locked<Listed> listed_;
};

}  // namespace cleanup
