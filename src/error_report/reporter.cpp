#include "error_report/reporter.h"

#include "base/files.h"

namespace error_report {

namespace {

/// More than a full queue can take, whatever is in it.
constexpr uint64_t kLargestFile = 8 * 1024 * 1024;
/// A burst of problems costs one write of the file in this time.
constexpr std::chrono::seconds kBetweenWrites{1};

Result<Queue> read_queue(const std::filesystem::path& file) {
  return record::read<Queue>(TRY(files::read(file, kLargestFile)));
}

}  // namespace

void Reporter::init(const std::filesystem::path& data_folder) {
  const std::filesystem::path file = data_folder / "error-reports.json";
  const times::Time now = times::now();
  Queue earlier = read_queue(file).value_or({});
  earlier.drop_old(now - kLongestWait);
  std::erase_if(earlier.problems, [&](const Problem& problem) { return is_the_update_itself(problem, now); });
  {
    const auto state = state_.lock_anyway();
    state->file = file;
    state->queue.put_in_front(std::move(earlier));
  }
  save();
}

void Reporter::record(Problem problem) {
  state_.lock_anyway()->queue.add(std::move(problem));
  save();
}

void Reporter::record_unless_busy(Problem problem) {
  {
    const auto state = state_.try_lock();
    if (!state) return;
    (*state)->queue.add(std::move(problem));
  }
  save();
}

std::optional<Batch> Reporter::take() {
  std::optional<Batch> batch;
  {
    const auto state = state_.lock_anyway();
    state->queue.drop_old(times::now() - kLongestWait);
    batch = state->queue.take();
  }
  if (batch) save();
  return batch;
}

void Reporter::put_back(Batch batch) {
  state_.lock_anyway()->queue.put_in_front({std::move(batch.problems), batch.suppressed});
  save();
}

void Reporter::save_in_background(std::stop_token stop) {
  has_saver_ = true;
  while (system_clock().wait(stop, std::chrono::hours(24), {&changed_})) {
    write_file();
    system_clock().wait(stop, kBetweenWrites);
  }
  has_saver_ = false;
  // Whoever changed the queue before this line left the writing to us; whoever comes later does it himself.
  write_file();
}

void Reporter::save() {
  if (has_saver_) changed_.raise();
  else write_file();
}

/// A failure changes nothing: the queue stays in memory, and the next change writes it again.
void Reporter::write_file() {
  const std::lock_guard one_writer(writing_);
  const State now = *state_.lock_anyway();
  if (!now.file.empty()) files::replace(now.file, record::write(now.queue)).ignore();
}

Reporter& reporter() {
  // Never destroyed: threads may report until the very end.
  static Reporter& reporter = *new Reporter;
  return reporter;
}

void record_problem(Problem problem) { reporter().record(std::move(problem)); }
void init(const std::filesystem::path& data_folder) { reporter().init(data_folder); }
void save_in_background(std::stop_token stop) { reporter().save_in_background(std::move(stop)); }
std::optional<Batch> take() { return reporter().take(); }
void put_back(Batch batch) { reporter().put_back(std::move(batch)); }

}  // namespace error_report
