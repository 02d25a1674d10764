/*
 * Builds a protection::Engines for tests that keeps its files in temporary folders. PrivateEvents
 * turns a folder that a monitor asks for into one of the same name below its private folder and
 * passes the request on. PrivateEngines gives these events to the file watcher and the ransomware
 * shield, and uses the folder of its base for vault, rules and models. The callbacks for cloud and
 * quarantine are stubs that detect and move nothing.
 */
#pragma once

#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/yara.h"
#include "private_store.h"
#include "protection/engines.h"
#include "quarantine/vault.h"

/// Watches folders of its own in place of those that are asked for, which belong to whoever runs the test.
class PrivateEvents : public platform::FileEvents {
 public:
  explicit PrivateEvents(Tasks& tasks) : events_(platform::FileEvents::make(tasks, {})) {
    std::filesystem::create_directory(folder());
  }
  Result<std::shared_ptr<platform::FileWatch>> watch(const std::filesystem::path& folder,
                                                     platform::FileEventReceiver receiver,
                                                     std::optional<platform::ToldUntil> since,
                                                     platform::Reach reach) override {
    // Only the last part of the path is kept: "/home/someone/Documents" becomes "Documents" below
    // the private folder, and two folders with the same last part share one. The constructor makes
    // just "Documents"; a test that needs another has to make it.
    return events_->watch(folder_.path() / folder.filename(), std::move(receiver), std::move(since), reach);
  }
  /// One that every monitor watches.
  std::filesystem::path folder() const { return folder_.path() / "Documents"; }

 private:
  PrivateFolder folder_;
  std::shared_ptr<platform::FileEvents> events_;
};

/// The real monitors, over a folder of their own. No service stands behind the link.
class PrivateEngines : public PrivateStore {
 protected:
  // Stops the tasks while the monitors, events and store still exist, since the members are
  // destroyed only after TearDown.
  void TearDown() override { tasks_.stop(); }

  bool watches() { return engines_.watcher->lock_anyway()->is_running(); }
  bool shields() { return engines_.shield->lock_anyway()->is_running(); }
  bool guards_usb() { return engines_.usb->lock_anyway()->is_running(); }

  // The order of these members matters: events_ and engines_ are built from those above them, and
  // destruction runs the other way, so tasks_ goes last, after the engines that were given it.
  Tasks tasks_;
  const std::shared_ptr<PrivateEvents> events_ = std::make_shared<PrivateEvents>(tasks_);
  const std::shared_ptr<db::Database> store_ = open();
  const std::shared_ptr<state::AppState> state_ = std::make_shared<state::AppState>();
  protection::Engines engines_{
      .watcher = std::make_shared<Locked<monitors::FileWatcher>>(monitors::FileWatcher(tasks_, events_)),
      .shield =
          std::make_shared<Locked<monitors::RansomwareShield>>(monitors::RansomwareShield(tasks_, events_)),
      .usb = std::make_shared<Locked<monitors::UsbGuard>>(
          monitors::UsbGuard(tasks_, [] { return std::set<std::filesystem::path>(); })),
      .webcam = std::make_shared<Locked<monitors::WebcamGuard>>(monitors::WebcamGuard(tasks_)),
      .process = std::make_shared<Locked<monitors::ProcessMonitor>>(monitors::ProcessMonitor(tasks_)),
      .link = std::make_shared<protection_service::ServiceLink>(
          std::make_unique<protection_service::NoService>(), true),
      .services = {.state = state_,
                   .store = store_,
                   .vault = std::make_shared<quarantine::QuarantineVault>(folder_.path()),
                   .cache = engine::FileHashCache::open(*store_),
                   .rules = std::make_shared<engine::YaraEngine>(folder_.path() / "rules"),
                   .classifier = std::make_shared<engine::AiEngine>(folder_.path() / "models"),
                   .cloud = [](const auto&, const auto&) -> Result<engine::CloudDetections> {
                     return engine::CloudDetections();
                   },
                   .quarantine = [](const auto&, auto) { return false; }}};
};
