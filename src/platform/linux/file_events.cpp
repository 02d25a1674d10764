#include "platform/file_events.h"

#include <algorithm>
#include <atomic>
#include <set>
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

/// One monitor's watch, as the thread sees it.
struct Subscription {
  std::set<std::string> folders;
  FileEventReceiver receiver;
  /// Until the folders are taken over.
  std::optional<ToldUntil> since;
  bool has_begun = false;
  std::vector<UnwatchedFolder> unwatched;
};

struct Shared {
  std::vector<std::shared_ptr<Subscription>> subscriptions;
  /// When somebody first asked for other folders than the thread knows.
  std::optional<times::Time> folders_changed;
  bool has_thread = false;
  /// For the thread, once another has taken its place.
  std::stop_source replaced;
  /// Of elsewhere, on which the folders lay when its latest turn began.
  std::set<std::string> mounts;
};

std::set<std::string> mounts_of(const Shared& shared) {
  std::set<std::string> found;
  for (const auto& subscription : shared.subscriptions) {
    for (const std::string& folder : subscription->folders) found.insert(mount_elsewhere(folder));
  }
  return found;
}

class InotifyEvents : public FileEvents, public std::enable_shared_from_this<InotifyEvents> {
 public:
  /// The one that reaches here starts the one for elsewhere as soon as a folder lies there.
  InotifyEvents(Tasks::Start start_thread, std::vector<std::filesystem::path> left_out,
                std::shared_ptr<InotifyEvents> elsewhere = nullptr)
      : start_thread_(std::move(start_thread)),
        left_out_(std::move(left_out)),
        elsewhere_(std::move(elsewhere)),
        reach_(elsewhere_ == nullptr ? Reach::Elsewhere : Reach::Here) {}

  Result<std::unique_ptr<FileWatch>> watch(const std::vector<std::filesystem::path>& folders,
                                           FileEventReceiver receiver, std::optional<ToldUntil> since,
                                           Reach reach) override;

  /// Changes what is shared, and has the thread look at it.
  template <class Change>
  void change(Change change_it) {
    const auto shared = shared_.lock_anyway();
    change_it(*shared);
    if (!shared->folders_changed) shared->folders_changed = times::now();
    wake();
  }
  std::vector<UnwatchedFolder> unwatched(const Subscription& subscription);

 private:
  void wake() const { ::eventfd_write(wake_up_.number(), 1); }
  Result<> start();
  void run(FolderTrees& trees, const std::stop_token& stop, const std::stop_token& replaced);
  void begin_turn();
  std::chrono::nanoseconds turn_so_far() const {
    return std::chrono::steady_clock::now() - last_turn_.load();
  }
  void take_folders(FolderTrees& trees);
  void deliver(FolderTrees& trees);
  void tell_unwatched(const FolderTrees& trees);
  void tell_until(const FolderTrees& trees);

  const Tasks::Start start_thread_;
  const std::vector<std::filesystem::path> left_out_;
  const std::shared_ptr<InotifyEvents> elsewhere_;
  const Reach reach_;
  OpenFile wake_up_;
  std::atomic<std::chrono::steady_clock::time_point> last_turn_;
  Locked<Shared> shared_;
};

class InotifyWatch : public FileWatch {
 public:
  InotifyWatch(std::shared_ptr<InotifyEvents> events, std::shared_ptr<Subscription> subscription)
      : events_(std::move(events)), subscription_(std::move(subscription)) {}
  ~InotifyWatch() override {
    events_->change([&](Shared& shared) { std::erase(shared.subscriptions, subscription_); });
  }

  void add(const std::filesystem::path& folder) override {
    events_->change([&](Shared&) { subscription_->folders.insert(folder); });
  }
  void remove(const std::filesystem::path& folder) override {
    events_->change([&](Shared&) { subscription_->folders.erase(folder); });
  }
  std::vector<UnwatchedFolder> unwatched() const override { return events_->unwatched(*subscription_); }

 private:
  const std::shared_ptr<InotifyEvents> events_;
  const std::shared_ptr<Subscription> subscription_;
};

Result<std::unique_ptr<FileWatch>> InotifyEvents::watch(const std::vector<std::filesystem::path>& folders,
                                                        FileEventReceiver receiver,
                                                        std::optional<ToldUntil> since, Reach reach) {
  if (reach != reach_) return elsewhere_->watch(folders, std::move(receiver), std::move(since), reach);
  if (reach == Reach::Here) TRY(start());
  auto subscription = std::make_shared<Subscription>();
  subscription->folders.insert(folders.begin(), folders.end());
  subscription->receiver = std::move(receiver);
  subscription->since = std::move(since);
  change([&](Shared& shared) { shared.subscriptions.push_back(subscription); });
  return std::unique_ptr<FileWatch>(std::make_unique<InotifyWatch>(shared_from_this(), subscription));
}

/// The thread then stays until the program ends. One that hangs in a folder which has been mounted anew since
/// then may do so for ever: another takes its place, and tells what it has missed.
Result<> InotifyEvents::start() {
  const auto shared = shared_.lock_anyway();
  if (shared->has_thread) {
    if (turn_so_far() < kLongestTurn || mounts_of(*shared) == shared->mounts) return {};
    const times::Time missed_since = times::now() - turn_so_far();
    shared->folders_changed = std::min(shared->folders_changed.value_or(missed_since), missed_since);
  } else {
    wake_up_ = TRY(files::opened(::eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)));
  }
  auto trees = std::make_shared<FolderTrees>(TRY(FolderTrees::open(left_out_, reach_)));
  const std::stop_source replaced;
  last_turn_ = std::chrono::steady_clock::now();
  TRY(start_thread_("file-events", [=, mine = shared_from_this()](const std::stop_token& stop) {
    mine->run(*trees, stop, replaced.get_token());
  }));
  std::exchange(shared->replaced, replaced).request_stop();
  shared->has_thread = true;
  return {};
}

void InotifyEvents::begin_turn() {
  last_turn_ = std::chrono::steady_clock::now();
  if (reach_ == Reach::Here) return;
  const auto shared = shared_.lock_anyway();
  shared->mounts = mounts_of(*shared);
}

std::vector<UnwatchedFolder> InotifyEvents::unwatched(const Subscription& subscription) {
  const auto shared = shared_.lock_anyway();
  const bool hangs = turn_so_far() >= kLongestTurn;
  if (shared->has_thread && !hangs) return subscription.unwatched;
  const AppError why{error::Kind::Io,
                     shared->has_thread ? "the folder does not answer" : "the system has no watcher left"};
  std::vector<UnwatchedFolder> all;
  for (const std::string& folder : subscription.folders) {
    if (leads_elsewhere(folder) == (reach_ == Reach::Elsewhere)) all.push_back({folder, why});
  }
  return all;
}

void InotifyEvents::run(FolderTrees& trees, const std::stop_token& stop, const std::stop_token& replaced) {
  const std::stop_callback wake_to_end(stop, [this] { wake(); });
  auto next_retry = std::chrono::steady_clock::now() + kBetweenRetries;
  std::chrono::nanoseconds last_gulp{0};  // folders are looked through for as long, whatever comes in
  while (!stop.stop_requested() && !replaced.stop_requested()) {
    begin_turn();
    take_folders(trees);
    if (!trees.is_looking()) {
      trees.wait(wake_up_, kBetweenRetries);
      eventfd_t raised = 0;
      ::eventfd_read(wake_up_.number(), &raised);
    }
    trees.follow_mounts();
    if (elsewhere_ != nullptr && trees.has_top_elsewhere())
      elsewhere_->start().ignore();  // unwatched() tells
    const auto next_gulp = std::chrono::steady_clock::now() + kBetweenGulps;
    trees.look_on(std::max<std::chrono::nanoseconds>(kBetweenGulps, last_gulp));
    system_clock().wait(stop, next_gulp - std::chrono::steady_clock::now());
    const auto gulp = std::chrono::steady_clock::now();
    trees.read_queue();
    last_gulp = std::chrono::steady_clock::now() - gulp;
    if (std::chrono::steady_clock::now() >= next_retry) {
      trees.retry();
      next_retry = std::chrono::steady_clock::now() + kBetweenRetries;
    }
    deliver(trees);
    tell_unwatched(trees);
    tell_until(trees);
  }
}

void InotifyEvents::take_folders(FolderTrees& trees) {
  FolderTrees::Tops folders;
  std::optional<times::Time> asked_at;
  std::vector<std::shared_ptr<Subscription>> news;
  {
    const auto shared = shared_.lock_anyway();
    asked_at = std::exchange(shared->folders_changed, std::nullopt);
    if (!asked_at) return;
    for (const auto& subscription : shared->subscriptions) {
      if (!std::exchange(subscription->has_begun, true)) news.push_back(subscription);
      const auto since = std::exchange(subscription->since, std::nullopt);
      for (const std::string& folder : subscription->folders) {
        std::optional<ToldUntil>& known = folders[folder];
        if (since) known = since;
      }
    }
  }
  for (const auto& subscription : news) subscription->receiver.begin();
  trees.set_tops(folders, *asked_at);
}

/// Where the subscription's folders lie. One that was added a moment ago is not known yet.
std::vector<std::string> places_of(const Subscription& subscription, const FolderTrees& trees) {
  std::vector<std::string> places;
  for (const std::string& folder : subscription.folders) {
    if (const std::string* place = trees.place_of(folder)) places.push_back(*place);
  }
  return places;
}

bool lies_in_any(const std::string& path, const std::vector<std::string>& places) {
  return std::ranges::any_of(places, [&](const std::string& place) { return files::lies_in(path, place); });
}

/// No lock is held during the calls.
void InotifyEvents::deliver(FolderTrees& trees) {
  const std::vector<FileEvent> events = trees.take_events();
  if (events.empty()) return;
  std::vector<std::pair<std::shared_ptr<Subscription>, std::vector<FileEvent>>> batches;
  {
    const auto shared = shared_.lock_anyway();
    for (const auto& subscription : shared->subscriptions) {
      const std::vector<std::string> places = places_of(*subscription, trees);
      std::vector<FileEvent> batch;
      std::ranges::copy_if(events, std::back_inserter(batch),
                           [&](const FileEvent& event) { return lies_in_any(event.path.native(), places); });
      if (!batch.empty()) batches.emplace_back(subscription, std::move(batch));
    }
  }
  for (const auto& [subscription, batch] : batches) subscription->receiver.events(batch);
}

void InotifyEvents::tell_unwatched(const FolderTrees& trees) {
  const std::vector<UnwatchedFolder> all = trees.unwatched();
  std::vector<std::pair<std::shared_ptr<Subscription>, UnwatchedFolder>> news;
  {
    const auto shared = shared_.lock_anyway();
    for (const auto& subscription : shared->subscriptions) {
      const std::vector<std::string> places = places_of(*subscription, trees);
      std::vector<UnwatchedFolder> now;
      for (const UnwatchedFolder& one : all) {
        if (!lies_in_any(one.folder.native(), places)) continue;
        const bool is_known = std::ranges::any_of(
            subscription->unwatched, [&](const auto& known) { return known.folder == one.folder; });
        if (!is_known) news.emplace_back(subscription, one);
        now.push_back(one);
      }
      subscription->unwatched = std::move(now);
    }
  }
  for (const auto& [subscription, unwatched] : news) subscription->receiver.unwatched(unwatched);
}

void InotifyEvents::tell_until(const FolderTrees& trees) {
  if (trees.is_looking()) return;
  std::vector<std::shared_ptr<Subscription>> subscriptions;
  {
    const auto shared = shared_.lock_anyway();
    if (!shared->folders_changed) subscriptions = shared->subscriptions;
  }
  for (const auto& subscription : subscriptions) subscription->receiver.told_until(trees.told_until());
}

}  // namespace

std::shared_ptr<FileEvents> FileEvents::make(Tasks& tasks, std::vector<std::filesystem::path> left_out) {
  auto elsewhere = std::make_shared<InotifyEvents>(tasks.unawaited(), left_out);
  return std::make_shared<InotifyEvents>(tasks.awaited(), std::move(left_out), std::move(elsewhere));
}

}  // namespace platform
