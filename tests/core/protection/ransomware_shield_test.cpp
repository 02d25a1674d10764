/*
 * Runs the shield against real files in a private folder and reads what it decided from the threat
 * log in the store. The fixture starts the shield before each test and waits until file events
 * arrive, so whatever a test then does counts as activity. The tests write, rename or build files
 * and look at the log some time later, since the verdict doesn't come with the event itself.
 * Teardown stops the shield before the tasks that it was given.
 */
#include "protection/monitors/ransomware_shield.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "db/threat_log.h"
#include "private_store.h"
#include "random_bytes.h"
#include "soon.h"
#include "without_privileges.h"
#include "zip_fixture.h"

namespace {

using namespace std::chrono_literals;
using monitors::RansomwareShield;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

/// The shield over a folder of documents that things really happen in.
class RansomwareShieldTest : public PrivateStore {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(documents_);
    ASSERT_TRUE(shield_.start(store_).ok());
    wait_until_watched();
  }
  void TearDown() override {
    shield_.stop();
    tasks_.stop();
  }

  /// What lies there before is not told as something that happens.
  void wait_until_watched() {
    // The callback holds its own copy of this pointer, so a late call still has a flag to write to
    // after the function has returned.
    const auto is_watched = std::make_shared<std::atomic<bool>>(false);
    // The shield asked for its watch in start(), before this one, so the first word that this
    // later watch gets is taken as the sign that both are in place.
    const auto after_the_shields = events_->watch(
        documents_, {.events = [](const auto&) {}, .told_until = [=](const auto&) { *is_watched = true; }});
    ASSERT_TRUE(soon([&] { return is_watched->load(); }));
  }

  /// Everything that the shell does in the documents' folder.
  void run(const std::string& command) const {
    // The braces put the whole command behind the cd and its output into /dev/null. Each call
    // starts a new shell, so a cd inside one command doesn't carry over to the next. A command
    // must not end in a semicolon, because one is appended.
    const std::string all = "cd '" + documents_.native() + "' && { " + command + "; } > /dev/null 2>&1";
    ASSERT_EQ(std::system(all.c_str()), 0) << command;
  }
  std::vector<db::ThreatLogEntry> alerts() {
    return store_->threat_log_rows(db::ThreatFilter::Everything, 100).value();
  }
  /// After the time that the shield takes to make up its mind.
  std::vector<db::ThreatLogEntry> alerts_in_the_end() {
    // A fixed wait, because the absence of an alert can't be polled for. After a first alert it
    // also gives a wrong second one the time to appear.
    std::this_thread::sleep_for(2500ms);
    return alerts();
  }
  /// On a busy computer it takes longer; after half a minute of quiet it looks again.
  std::vector<db::ThreatLogEntry> alerts_once_there_are_any() {
    // The result is dropped on purpose: if no alert comes, the caller's matcher fails on the empty
    // list.
    soon([&] { return !alerts().empty(); });
    return alerts_in_the_end();
  }

  // The order of these fields matters: each is built from those above it, and the shield is
  // destroyed before the events, tasks and store that it uses.
  const std::filesystem::path documents_ = folder_.path() / "Documents";
  const std::shared_ptr<db::Database> store_ = open();
  Tasks tasks_;
  const std::shared_ptr<platform::FileEvents> events_ = platform::FileEvents::make(tasks_, {});
  // The second folder doesn't exist, so SetUp() also shows that a missing folder doesn't keep the
  // shield from starting.
  RansomwareShield shield_{tasks_, events_, {documents_, folder_.path() / "missing"}};
};

std::string numbered(const std::string& name, int number) { return name + std::to_string(number); }

TEST_F(RansomwareShieldTest, DocumentsThatBecomeRandomBytesRaiseOneAlert) {
  // The same twenty names are used each time, so a later call overwrites the earlier documents.
  const auto write_all = [&](const std::string& content) {
    for (int i = 0; i < 20; ++i) put_file(documents_ / (numbered("letter", i) + ".txt"), content);
  };
  write_all(std::string(5000, 'a'));
  EXPECT_THAT(alerts_in_the_end(), IsEmpty());
  shield_.stop();  // no half minute of quiet for this test
  ASSERT_TRUE(shield_.start(store_).ok());

  // A look at files that are just being written may find them harmless, and the next one comes in half a
  // minute.
  for (int turn = 0; turn < 500 && alerts().empty(); ++turn) {
    write_all(random_bytes(5000));
    // With 500 turns of 200 ms this gives up after somewhat more than 100 seconds if no alert
    // comes.
    std::this_thread::sleep_for(200ms);
  }
  // One more round of damage after the alert must not add a second one.
  write_all(random_bytes(5000));
  const auto alerts = alerts_in_the_end();
  ASSERT_THAT(alerts, SizeIs(1));
  EXPECT_EQ(alerts[0].name, "Ransomware Behavior Detected");
  EXPECT_EQ(alerts[0].path, documents_);
  EXPECT_EQ(alerts[0].action, "alerted");
  EXPECT_EQ(store_->module_alerts()->at("ransomware").count, 1);
}

TEST_F(RansomwareShieldTest, ThreeRandomFilesWithTheNamesOfRansomwareAreEnough) {
  for (int i = 0; i < 3; ++i) {
    const auto photo = documents_ / numbered("photo", i);
    // The content opens like a JPEG, so the random rest has to count in spite of a known
    // signature, given the name that follows.
    put_file(photo, "\xFF\xD8\xFF" + random_bytes(5000));
    std::filesystem::rename(photo, photo.native() + ".jpg.locked");
  }
  EXPECT_THAT(alerts_once_there_are_any(), SizeIs(1));
}

TEST_F(RansomwareShieldTest, EverydayWorkRaisesNone) {
  // An office program writes the new document beside the old one and renames it.
  for (int i = 0; i < 20; ++i) {
    const auto document = documents_ / "office" / (numbered("report", i) + ".docx");
    put_file(document, "old");
    // A document is a ZIP whose packed content is random bytes, so it is as irregular as an
    // encrypted file behind its signature.
    put_file(document.native() + ".tmp", zip_fixture({{"word/document.xml", random_bytes(5000)}}));
    std::filesystem::rename(document.native() + ".tmp", document);
  }
  // The data files are 3000 random bytes as base64, which is text of about 4000 characters. The
  // commit brings its own name and address, so it doesn't depend on the settings of the computer.
  run("mkdir project && cd project && git init && for i in $(seq 30); do "
      "  echo \"int f$i() { return $i; }\" > f$i.cpp; head -c 3000 /dev/urandom | base64 > data$i.txt; done "
      "&&"
      "git add . && git -c user.name=a -c user.email=a@b.invalid commit -m all");
  run("git clone project cloned");
  // Four files get an ending that suggests encryption, more than the three that suffice above, but
  // their content is still base64 text.
  run("for i in 1 2 3 4; do cp project/data$i.txt project/settings$i.yml.enc; done");
  // Thirty compilers at once, and then the removal of all their objects, make a burst of new and
  // deleted files.
  run("cd cloned && for i in $(seq 30); do g++ -c f$i.cpp & done; wait; ar rc all.a *.o && rm *.o");
  EXPECT_THAT(alerts_in_the_end(), IsEmpty());
}

TEST_F(RansomwareShieldTest, AFolderThatCantBeWatchedIsNotListed) {
  // Root may open a folder whatever its permissions, so the refusal below needs an ordinary
  // account.
  const WithoutPrivileges as_anybody;
  Tasks tasks;
  RansomwareShield shield(tasks, platform::FileEvents::make(tasks, {}), {});
  ASSERT_TRUE(shield.start(store_).ok());
  const auto closed = folder_.path() / "closed", missing = folder_.path() / "missing";
  std::filesystem::create_directory(closed);
  std::filesystem::permissions(closed, std::filesystem::perms::none);
  const auto add = [&](const std::filesystem::path& folder) {
    const Result<> added = shield.add_protected_dir(folder, {});
    return added.ok() ? "" : added.error().for_person();
  };
  EXPECT_EQ(add(closed), "Failed to watch " + closed.native() + ": Permission denied (os error 13)");
  EXPECT_EQ(add(missing), "");
  EXPECT_EQ(add(documents_), "");
  // The folder that was refused is left out, while the one that doesn't exist yet is kept, in the
  // order of adding.
  EXPECT_THAT(shield.protected_dirs(), ElementsAre(missing, documents_));

  shield.stop();
  EXPECT_EQ(add(closed), "") << "the next start tries it";
  // Removing an empty folder needs rights on its parent only, so this works although the folder
  // itself can't be read.
  std::filesystem::remove(closed);
  tasks.stop();
}

TEST_F(RansomwareShieldTest, IsRunningOnlyWhileItWatches) {
  EXPECT_TRUE(shield_.is_running());
  shield_.stop();
  EXPECT_FALSE(shield_.is_running());
  // Without running tasks a start has to fail and leave the shield stopped. TearDown() then stops
  // both a second time, which they must bear.
  tasks_.stop();
  EXPECT_FALSE(shield_.start(store_).ok());
  EXPECT_FALSE(shield_.is_running());
}

}  // namespace
