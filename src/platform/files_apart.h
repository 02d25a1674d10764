#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <type_traits>

#include "base/files.h"

/// A thread that waits in a folder of another computer may hang for ever. The system then keeps the process
/// after its end, and with it every file that its threads share. So there are threads with open files of
/// their own, for what others wait for: locks held there end with the process, however it ends. Programs
/// start there, too, as each start closes a copy of every open file, and closing such a distant one may hang
/// as well.
///
/// Nothing that is done there may itself look into such a folder, and no open file is of use on the other
/// side.
namespace files_apart {

/// Carries out `work` there and waits for it.
void run(const std::function<void()>& work);

template <class Work>
auto answer_of(Work work) {
  std::optional<std::invoke_result_t<Work>> answer;
  run([&] { answer = work(); });
  return std::move(*answer);
}

struct Close {
  void operator()(OpenFile* file) const {
    run([file] { delete file; });
  }
};
/// Open there, for work that is done there.
using File = std::unique_ptr<OpenFile, Close>;

/// `open` returns a Result<OpenFile>.
template <class Open>
Result<File> open(Open open) {
  OpenFile opened = TRY(answer_of(std::move(open)));
  return File(new OpenFile(std::move(opened)));
}

}  // namespace files_apart
