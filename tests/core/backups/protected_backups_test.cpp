/*
 * Checks how file versions reach the service's vault, and what happens when the service refuses or
 * stays silent. The first tests drive ServiceVault over a scripted service, which hands out
 * prepared replies and records the requests as text. The later ones start from versions in a local
 * BackupManager and try to move them, counting the attempts that reach a fake service or vault. In
 * those, the versions must stay counted locally for as long as moving fails.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "backups/backups.h"
#include "backups/service_vault.h"
#include "private_folder.h"
#include "scripted_service.h"
#include "test_clock.h"

namespace {

using namespace protection_service;
using namespace std::chrono_literals;
using testing::HasSubstr;

// The SHA-256 digest expected for a file with no bytes, in the version record as well as in the
// request that ends the upload.
constexpr std::string_view kNothing = "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855";

backups::KeptVersion empty_version() {
  return {.id = "1", .original_path = "/a/plan.txt", .version = 1, .sha256 = std::string(kNothing)};
}

TEST(ProtectedBackups, AnEmptyFileHasNoPieces) {
  PrivateFolder folder;
  const auto file = folder.path() / "empty";
  std::ofstream(file).close();
  // Two replies suffice for an empty file: one for backup_begin, which names the upload, and one
  // for backup_keep. A request to send a piece between them would take the second reply and break
  // the expected text.
  const auto service = std::make_shared<ScriptedService>(std::deque<Result<Reply>>{
      Reply(Data{"upload"}), Reply(Data{record::to_json(backups::Kept{empty_version(), {}})})});
  ServiceLink link(service, true);
  backups::ServiceVault vault(link);
  EXPECT_EQ(vault.keep_file("/a/plan.txt", file, {}, {})->version.file_name(), "plan.txt");
  EXPECT_EQ(service->asked,
            R"({"op":"backup_begin","original_path":"/a/plan.txt","size":0,"backed_up_at":null,)"
            R"("restoring":null}{"op":"backup_keep","upload":"upload","sha256":")" +
                std::string(kNothing) + "\"}");
  // Clearing the record first shows that reading an empty version back asks the service nothing at
  // all.
  service->asked.clear();
  EXPECT_TRUE(vault.read_into(empty_version(), files::create_new(folder.path() / "back").value()).ok());
  EXPECT_EQ(service->asked, "");
}

TEST(ProtectedBackups, OnlyAnUploadThatMayGoOnIsAbandoned) {
  PrivateFolder folder;
  const auto file = folder.path() / "file";
  std::ofstream(file) << "x";
  const Reply begun = Data{"upload"}, refused = Refused{"No room."};
  // The refusal moves one step later in each case. Refused at the beginning, there is no upload to
  // abandon. Refused at the piece holding "x", the upload is still open and must be abandoned.
  // Refused at the final keep, after the piece was accepted, no abandon request may follow.
  const std::pair<std::deque<Result<Reply>>, bool> cases[] = {
      {{refused}, false}, {{begun, refused}, true}, {{begun, Reply(Done()), refused}, false}};
  for (const auto& [replies, is_abandoned] : cases) {
    const auto service = std::make_shared<ScriptedService>(replies);
    ServiceLink link(service, true);
    EXPECT_EQ(backups::ServiceVault(link).keep_file(file, file, {}, {}).error().message, "No room.");
    EXPECT_EQ(service->asked.find("backup_abandon") != std::string::npos, is_abandoned) << replies.size();
  }
}

/// Lists nothing, and has no room.
class FullService : public Ipc {
 public:
  // Requests for the status and the list succeed, so the service looks usable; whatever else is
  // asked adds to the count. That makes refused the number of attempts to move a version.
  Result<Reply> ask(const Request& request) override {
    if (request.op == "status") return Reply(Status());
    if (request.op == "backup_list") return Reply(Data{Json::Array()});
    ++refused;
    return Reply(Refused{"No room."});
  }
  Result<> approve_as_admin(const Request&) override { return {}; }
  int refused = 0;
};

TEST(ProtectedBackups, MovingIsTriedAgainAfterTenMinutes) {
  PrivateFolder folder;
  const auto file = folder.path() / "file";
  std::ofstream(file) << "x";
  backups::BackupManager(folder.path()).backup_keeping(file).value();
  const auto service = std::make_shared<FullService>();
  const auto link = std::make_shared<ServiceLink>(service, true);
  TestClock clock;
  backups::Backups all(folder.path(), link, {}, clock);
  EXPECT_EQ(all.stats()->total_versions, 1u);  // nobody has asked the service yet
  link->refresh();
  // The clock moves by the given step, not to a given time, so the steps add up. Asking for the
  // statistics is what sets off an attempt, and the version must still count as not moved
  // afterwards.
  const auto tries_after = [&](std::chrono::nanoseconds later) {
    clock.turn(later);
    EXPECT_EQ(all.stats()->not_moved, 1u);
    return service->refused;
  };
  // The first attempt is at 0 s. At 599 s it is too early for another, and one second more makes
  // 600 s, the full ten minutes.
  EXPECT_EQ(tries_after(0s), 1);
  EXPECT_EQ(tries_after(599s), 1);
  EXPECT_EQ(tries_after(1s), 2);
  EXPECT_EQ(tries_after(-1h), 3);  // somebody set the clock back
}

/// Lists nothing, and answers to nothing else.
class SilentVault : public backups::Vault {
 public:
  Result<backups::Kept> keep_file(const std::string&, const std::filesystem::path&, std::optional<uint32_t>,
                                  std::optional<std::string>) override {
    // From here on list() fails too, though it answered with an empty list before.
    is_silent = true;
    return ask();
  }
  Result<> read_into(const backups::KeptVersion&, const OpenFile&) override { return ask(); }
  Result<std::vector<backups::KeptVersion>> list() override {
    if (is_silent) return ask();
    return std::vector<backups::KeptVersion>();
  }
  Result<> remove(const std::string&) override { return ask(); }
  // Returns the bare error, which converts to whichever Result the caller returns, so one helper
  // counts the waits for all of them.
  AppError ask() {
    ++waits;
    return error::config("It did not answer.");
  }
  bool is_silent = false;
  int waits = 0;
};

TEST(ProtectedBackups, MovingWaitsNotForEachVersionOnceNobodyAnswers) {
  PrivateFolder folder;
  backups::BackupManager local(folder.path());
  const auto file = folder.path() / "file";
  for (const char* content : {"1", "2", "3", "4"}) {
    std::ofstream(file) << content;
    local.backup_keeping(file).value();
  }
  SilentVault vault;
  const backups::Moved done = move_into_protected(local, vault, {});
  // Nothing moved and four left: versions that were not tried are reported as left too.
  EXPECT_EQ(std::pair(done.moved, done.left), std::pair(std::size_t(0), std::size_t(4)));
  // Two unanswered requests for four versions: the move gives up instead of waiting once for each.
  EXPECT_EQ(vault.waits, 2);
  EXPECT_EQ(local.get_stats().total_versions, 4u);
}

}  // namespace
