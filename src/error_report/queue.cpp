/*
 * Merges repeated problems, limits how many wait and hands them out one program version at a time.
 * Everything enters through add, also what put_in_front brings back from the file or an unsent
 * batch, so merging and the limit hold there too. Nothing here locks; Reporter holds its state's
 * lock while it uses the shared queue.
 */
#include "error_report/queue.h"

#include <algorithm>
#include <limits>

#include "base/text.h"
#include "base/version.h"

namespace error_report {

namespace {

constexpr std::size_t kMostProblems = 30;
/// A problem that comes back with ever new facts must not grow without end.
constexpr std::size_t kMostFactsTogether = 100;

template <class Number>
void add_up(Number& sum, Number more) {
  // Compares with the room that is left, since the sum itself could wrap around.
  sum = more > std::numeric_limits<Number>::max() - sum ? std::numeric_limits<Number>::max() : sum + more;
}

/// The message in lower case, with "#" for every run of hexadecimal digits that begins with a decimal one.
/// Messages that differ only in a number or an address have one shape.
std::string shape_of(std::string_view message) {
  const std::string lowered = text::lower(message);
  std::string shape;
  for (std::size_t at = 0; at < lowered.size();) {
    // "Timeout after 30s" becomes "timeout after #s", and "at 0x7FFE12" becomes "at #x#".
    if (!text::is_ascii_digit(lowered[at])) {
      shape += lowered[at++];
      continue;
    }
    shape += '#';
    at = std::min(lowered.find_first_not_of("0123456789abcdef", at), lowered.size());
  }
  return shape;
}

// The level is not compared: a repeat with another level joins too, and the waiting problem keeps
// its own.
bool is_same(const Problem& a, const Problem& b) {
  return a.kind == b.kind && a.shape == b.shape && a.screen == b.screen && a.written_by == b.written_by;
}

void join(Problem& waiting, Problem again) {
  add_up(waiting.count, again.count);
  waiting.last_at = std::move(again.last_at);
  waiting.message = std::move(again.message);
  if (again.detail) waiting.detail = std::move(again.detail);
  if (again.reference) waiting.reference = std::move(again.reference);
  for (auto& [name, value] : again.context) {
    // At the limit, names already known still take their newer values.
    if (waiting.context.size() < kMostFactsTogether || waiting.context.contains(name)) {
      waiting.context[name] = std::move(value);
    }
  }
}

}  // namespace

void Queue::add(Problem problem) {
  // Computed on every add, because a queue read from its file comes without shapes.
  problem.shape = shape_of(problem.message);
  const auto waiting = std::find_if(problems.begin(), problems.end(),
                                    [&](const Problem& other) { return is_same(other, problem); });
  if (waiting != problems.end()) join(*waiting, std::move(problem));
  else if (problems.size() < kMostProblems) problems.push_back(std::move(problem));
  else add_up(suppressed, uint64_t{problem.count});
}

void Queue::put_in_front(Queue earlier) {
  // Emptied first, so that the earlier problems are added first and the later ones join them with
  // their newer message and time. With 25 earlier and 10 other problems, 30 wait and the
  // occurrences of the last 5 are only counted.
  Queue later = std::exchange(*this, {});
  for (Queue* part : {&earlier, &later}) {
    for (Problem& problem : part->problems) add(std::move(problem));
    add_up(suppressed, part->suppressed);
  }
}

void Queue::drop_old(times::Time cutoff) {
  std::erase_if(problems, [&](const Problem& problem) {
    const auto last = times::parse_rfc3339(problem.last_at);
    return !last || *last < cutoff;
  });
}

std::optional<Batch> Queue::take() {
  if (problems.empty() && suppressed == 0) return std::nullopt;
  Batch batch;
  batch.suppressed = std::exchange(suppressed, 0);
  // With nothing but suppressed occurrences to send, the batch names the running version.
  batch.version = problems.empty() ? std::string(kVersion) : problems.front().written_by;
  // Stable, so both groups keep their order: of versions 1, 2, 1 the batch gets both 1s, and 2
  // waits for the next take.
  const auto others = std::stable_partition(problems.begin(), problems.end(), [&](const Problem& problem) {
    return problem.written_by == batch.version;
  });
  std::move(problems.begin(), others, std::back_inserter(batch.problems));
  problems.erase(problems.begin(), others);
  return batch;
}

bool is_the_update_itself(const Problem& problem, times::Time now) {
  constexpr std::chrono::seconds kUpdateTakes{300};
  if (problem.kind != "service_no_answer" || problem.written_by == kVersion) return false;
  const auto last = times::parse_rfc3339(problem.last_at);
  // A time in the future doesn't count, nor does one more than 300 seconds ago.
  return last && *last <= now && *last >= now - kUpdateTakes;
}

}  // namespace error_report
