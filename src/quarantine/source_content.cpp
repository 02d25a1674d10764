/*
 * Reads one piece of an opened file: directly if it is near, otherwise through a question whose
 * answer is awaited no longer than `longest_wait_`.
 */
#include "quarantine/source_content.h"

#include <algorithm>
#include <cerrno>
#include <string>

#include "base/unstoppable.h"

namespace quarantine {

namespace {

using Piece = Result<std::string>;

Piece read_up_to(std::size_t size, const OpenFile& file) {
  std::string piece(size, '\0');
  piece.resize(TRY(files::read_piece(file, piece)));
  return piece;
}

}  // namespace

Result<std::size_t> SourceContent::read(std::span<char> piece) const {
  if (!is_distant_) return files::read_piece(*file_, piece);
  // The question shares the file and fills a string of its own, since the caller's `piece` may be
  // gone before a late answer comes.
  auto question = TRY(unstoppable::Question<Piece>::ask(
      "distant-file", [file = file_, size = piece.size()](auto) { return read_up_to(size, *file); }));
  const auto answer = question.wait_until(std::chrono::steady_clock::now() + longest_wait_, {});
  if (!answer) return error::io(ETIMEDOUT);
  const std::string content = TRY(*answer);
  std::ranges::copy(content, piece.begin());
  return content.size();
}

}  // namespace quarantine
