#include "platform/file_events.h"

#include <algorithm>
#include <atomic>
#include <sys/eventfd.h>

#include "base/clock.h"
#include "base/locked.h"
#include "platform/linux/folder_trees.h"
#include "platform/mounts.h"

namespace platform {

namespace {

using namespace std::chrono_literals;

/// The system's queue costs whoever writes files a little each time that somebody waits for it. So it is read
/// in gulps, with this pause between them.
constexpr auto kBetweenGulps = 5ms;
constexpr auto kBetweenRetries = 10s;
/// A turn of the thread that takes longer hangs in a folder that answers no more, and nobody hears of any
/// file.
constexpr auto kLongestTurn = 60s;

class FolderEvents;

/// One monitor's watch.
struct Subscription : FileWatch {
  ~Subscription() override;
  std::optional<UnwatchedFolder> unwatched() const override;

  std::shared_ptr<FolderEvents> events;
  FileEventReceiver receiver;
  /// From here on it belongs to the thread.
  std::optional<ToldUntil> since;
  std::atomic<bool> has_begun = false;
};
using Subscriptions = std::vector<std::shared_ptr<Subscription>>;

struct Shared {
  std::vector<std::weak_ptr<Subscription>> subscriptions;
  /// When the first of those came that the thread doesn't know yet.
  std::optional<times::Time> asked_at;
  std::optional<UnwatchedFolder> unwatched;
  bool has_thread = false;
  /// For the thread, once another has taken its place.
  std::stop_source replaced;
  /// Of elsewhere, on which the folder lay when the latest turn began.
  std::string mount;
};

/// One folder, for all who watch it.
class FolderEvents : public std::enable_shared_from_this<FolderEvents> {
 public:
  /// The one that reaches here starts the one for elsewhere as soon as the folder lies there.
  FolderEvents(std::filesystem::path folder, Tasks::Start start_thread,
               std::vector<std::filesystem::path> left_out, std::shared_ptr<FolderEvents> elsewhere = nullptr)
      : folder_(std::move(folder)),
        start_thread_(std::move(start_thread)),
        left_out_(std::move(left_out)),
        elsewhere_(std::move(elsewhere)),
        reach_(elsewhere_ == nullptr ? Reach::Elsewhere : Reach::Here) {}

  Result<std::shared_ptr<FileWatch>> watch(FileEventReceiver receiver, std::optional<ToldUntil> since,
                                           Reach reach);
  std::optional<UnwatchedFolder> unwatched();
  void wake() {
    const auto held = shared_.lock_anyway();  // start() may be about to open it
    ::eventfd_write(wake_up_.number(), 1);
  }

 private:
  Result<> start();
  void run(const std::stop_token& stop, const std::stop_token& replaced);
  bool begin_turn(const std::stop_token& replaced);
  std::chrono::nanoseconds turn_so_far() const {
    return std::chrono::steady_clock::now() - last_turn_.load();
  }
  Subscriptions subscriptions();
  void take_subscriptions(FolderTrees& trees);
  void tell(FolderTrees& trees);
  void tell_unwatched(const std::optional<UnwatchedFolder>& unwatched);

  const std::filesystem::path folder_;
  const Tasks::Start start_thread_;
  const std::vector<std::filesystem::path> left_out_;
  const std::shared_ptr<FolderEvents> elsewhere_;
  const Reach reach_;
  OpenFile wake_up_;
  std::atomic<std::chrono::steady_clock::time_point> last_turn_;
  Locked<Shared> shared_;
};

Subscription::~Subscription() { events->wake(); }
std::optional<UnwatchedFolder> Subscription::unwatched() const { return events->unwatched(); }

Result<std::shared_ptr<FileWatch>> FolderEvents::watch(FileEventReceiver receiver,
                                                       std::optional<ToldUntil> since, Reach reach) {
  if (reach != reach_) return elsewhere_->watch(std::move(receiver), std::move(since), reach);
  const auto subscription = std::make_shared<Subscription>();
  subscription->events = shared_from_this();
  subscription->receiver = std::move(receiver);
  subscription->since = std::move(since);
  {
    const auto shared = shared_.lock_anyway();
    shared->subscriptions.push_back(subscription);
    if (!shared->asked_at) shared->asked_at = times::now();
  }
  if (reach == Reach::Here) TRY(start());
  wake();
  return std::shared_ptr<FileWatch>(subscription);
}

/// The thread stays for as long as somebody watches the folder. One that hangs in what has been mounted anew
/// since then may do so for ever: another takes its place, and tells what it has missed.
Result<> FolderEvents::start() {
  const auto shared = shared_.lock_anyway();
  if (shared->subscriptions.empty()) return {};
  if (shared->has_thread) {
    if (turn_so_far() < kLongestTurn || mount_elsewhere(folder_) == shared->mount) return {};
    const times::Time missed_since = times::now() - turn_so_far();
    shared->asked_at = std::min(shared->asked_at.value_or(missed_since), missed_since);
  } else if (wake_up_.number() < 0) {
    wake_up_ = TRY(files::opened(::eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)));
  }
  const std::stop_source replaced;
  last_turn_ = std::chrono::steady_clock::now();
  TRY(start_thread_("file-events", [=, mine = shared_from_this()](const std::stop_token& stop) {
    mine->run(stop, replaced.get_token());
  }));
  std::exchange(shared->replaced, replaced).request_stop();
  shared->has_thread = true;
  return {};
}

/// False when the thread has to end: nobody watches the folder, or another has taken its place.
bool FolderEvents::begin_turn(const std::stop_token& replaced) {
  last_turn_ = std::chrono::steady_clock::now();
  const auto shared = shared_.lock_anyway();
  if (replaced.stop_requested()) return false;
  if (reach_ == Reach::Elsewhere) shared->mount = mount_elsewhere(folder_);
  std::erase_if(shared->subscriptions, [](const auto& subscription) { return subscription.expired(); });
  shared->has_thread = !shared->subscriptions.empty();
  return shared->has_thread;
}

std::optional<UnwatchedFolder> FolderEvents::unwatched() {
  const auto shared = shared_.lock_anyway();
  if (shared->has_thread && turn_so_far() < kLongestTurn) return shared->unwatched;
  if (leads_elsewhere(folder_) != (reach_ == Reach::Elsewhere)) return std::nullopt;
  const char* const why =
      shared->has_thread ? "the folder does not answer" : "the system has no watcher left";
  return UnwatchedFolder{folder_, {error::Kind::Io, why}};
}

void FolderEvents::run(const std::stop_token& stop, const std::stop_token& replaced) {
  const std::stop_callback wake_to_end(stop, [this] { wake(); });
  Result<FolderTrees> trees = FolderTrees::open(folder_, left_out_, reach_);
  for (; !trees.ok(); trees = FolderTrees::open(folder_, left_out_, reach_)) {
    tell_unwatched(UnwatchedFolder{folder_, trees.error()});
    if (!system_clock().wait(stop, kBetweenRetries) || !begin_turn(replaced)) return;
  }
  auto next_retry = std::chrono::steady_clock::now() + kBetweenRetries;
  std::chrono::nanoseconds last_gulp{0};  // folders are looked through for as long, whatever comes in
  while (!stop.stop_requested() && begin_turn(replaced)) {
    take_subscriptions(*trees);
    if (!trees->is_looking()) {
      trees->wait(wake_up_, kBetweenRetries);
      eventfd_t raised = 0;
      ::eventfd_read(wake_up_.number(), &raised);
    }
    trees->follow_mounts();
    if (elsewhere_ != nullptr && trees->lies_elsewhere()) elsewhere_->start().ignore();  // unwatched() tells
    const auto next_gulp = std::chrono::steady_clock::now() + kBetweenGulps;
    trees->look_on(std::max<std::chrono::nanoseconds>(kBetweenGulps, last_gulp));
    system_clock().wait(stop, next_gulp - std::chrono::steady_clock::now());
    const auto gulp = std::chrono::steady_clock::now();
    trees->read_queue();
    last_gulp = std::chrono::steady_clock::now() - gulp;
    if (std::chrono::steady_clock::now() >= next_retry) {
      trees->retry();
      next_retry = std::chrono::steady_clock::now() + kBetweenRetries;
    }
    tell(*trees);
  }
}

Subscriptions FolderEvents::subscriptions() {
  const auto shared = shared_.lock_anyway();
  Subscriptions all;
  for (const auto& subscription : shared->subscriptions) {
    if (auto held = subscription.lock()) all.push_back(std::move(held));
  }
  return all;
}

void FolderEvents::take_subscriptions(FolderTrees& trees) {
  const auto asked_at = std::exchange(shared_.lock_anyway()->asked_at, std::nullopt);
  if (!asked_at) return;
  std::optional<ToldUntil> since;
  for (const auto& subscription : subscriptions()) {
    if (!subscription->has_begun.exchange(true)) subscription->receiver.begin();
    if (subscription->since) since = std::exchange(subscription->since, std::nullopt);
  }
  trees.watch(since, *asked_at);
}

/// No lock is held during the calls.
void FolderEvents::tell(FolderTrees& trees) {
  const std::vector<FileEvent> events = trees.take_events();
  tell_unwatched(trees.unwatched());
  for (const auto& subscription : subscriptions()) {
    if (!subscription->has_begun) continue;
    if (!events.empty()) subscription->receiver.events(events);
    if (!trees.is_looking()) subscription->receiver.told_until(trees.told_until());
  }
}

void FolderEvents::tell_unwatched(const std::optional<UnwatchedFolder>& unwatched) {
  const auto known = std::exchange(shared_.lock_anyway()->unwatched, unwatched);
  if (!unwatched || (known && known->folder == unwatched->folder)) return;
  for (const auto& subscription : subscriptions()) subscription->receiver.unwatched(*unwatched);
}

class InotifyEvents : public FileEvents {
 public:
  InotifyEvents(Tasks& tasks, std::vector<std::filesystem::path> left_out)
      : awaited_(tasks.awaited()), unawaited_(tasks.unawaited()), left_out_(std::move(left_out)) {}

  Result<std::shared_ptr<FileWatch>> watch(const std::filesystem::path& folder, FileEventReceiver receiver,
                                           std::optional<ToldUntil> since, Reach reach) override {
    const auto folders = folders_.lock_anyway();
    std::shared_ptr<FolderEvents>& events = (*folders)[folder];
    if (events == nullptr) {
      auto elsewhere = std::make_shared<FolderEvents>(folder, unawaited_, left_out_);
      events = std::make_shared<FolderEvents>(folder, awaited_, left_out_, std::move(elsewhere));
    }
    return events->watch(std::move(receiver), std::move(since), reach);
  }

 private:
  const Tasks::Start awaited_;
  const Tasks::Start unawaited_;
  const std::vector<std::filesystem::path> left_out_;
  Locked<std::map<std::filesystem::path, std::shared_ptr<FolderEvents>>> folders_;
};

}  // namespace

std::shared_ptr<FileEvents> FileEvents::make(Tasks& tasks, std::vector<std::filesystem::path> left_out) {
  return std::make_shared<InotifyEvents>(tasks, std::move(left_out));
}

}  // namespace platform
