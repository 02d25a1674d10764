#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/tasks.h"
#include "platform/files_apart.h"

namespace platform {

/// One running application for one data folder: a lock in the folder, and a socket beside it that later
/// launches hand their arguments to. Held for as long as the application runs, and free however it ends.
class SingleInstance {
 public:
  using SecondLaunch = std::function<void(const std::vector<std::string>& arguments)>;

  /// Takes the folder. nullptr when a running application has it: that one took the arguments, and this
  /// process should end. Fails when the folder can't be used, or when the running application does not
  /// answer.
  static Result<std::unique_ptr<SingleInstance>> claim(const std::filesystem::path& folder,
                                                       const std::vector<std::string>& arguments);

  /// Once a running application took the arguments: whether it is another build than this program, such as
  /// the one from before an update by hand.
  static bool another_build_runs(const std::filesystem::path& folder);

  /// Calls `second_launch` for every later launch, on a thread of `tasks`. Launches since claim() are not
  /// lost. While no socket can be made, as on a full disk, they wait.
  Result<> listen(Tasks& tasks, SecondLaunch second_launch);

 private:
  SingleInstance(std::filesystem::path folder, files_apart::File lock, Result<OpenFile> socket)
      : folder_(std::move(folder)), lock_(std::move(lock)), socket_(std::move(socket)) {}

  std::filesystem::path folder_;
  files_apart::File lock_;
  Result<OpenFile> socket_;
};

}  // namespace platform
