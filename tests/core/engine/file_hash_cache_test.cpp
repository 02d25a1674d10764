/*
 * Checks when engine::FileHashCache may hand out a stored digest and when it must not: after
 * changes that hide behind size and time, during a scan, through a memory mapping, and with a
 * damaged or overfull table. Files and database share one private folder, and the test clock is
 * turned forward because a file changed a moment ago is not kept. cached() asks with the file's
 * present facts, so each call shows whether an entry still fits the file on disk.
 */
#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

#include "db/database.h"
#include "engine/cache.h"
#include "engine/scan_file.h"
#include "private_folder.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using engine::FileHashCache;

class Cache : public testing::Test {
 protected:
  std::filesystem::path write(const std::string& name, const std::string& content) {
    const auto path = folder_.path() / name;
    files::replace(path, content).value();
    return path;
  }
  std::optional<hasher::FileHashes> cached(const std::filesystem::path& path) {
    return cache_->get_cached_hashes(path, files::facts(path).value());
  }
  // Stores the digest of "content" whatever the file holds, so that a hit is known to come from
  // the cache and not from hashing. The facts are read before may_keep() is asked, and nothing is
  // stored if it says no.
  void remember(const std::filesystem::path& path) {
    const auto facts = files::facts(path).value();
    if (cache_->may_keep(path, files::open_regular(path).value(), facts))
      cache_->update(path, facts, hasher::hash_bytes("content"));
  }

  PrivateFolder folder_;
  TestClock clock_;
  std::shared_ptr<db::Database> store_ = db::Database::open(folder_.path()).value();
  std::shared_ptr<FileHashCache> cache_ = FileHashCache::open(*store_, clock_);
};

TEST_F(Cache, LastsBeyondTheProgramUntilTheFileChanges) {
  const auto path = write("file", "one");
  clock_.turn(1h);
  remember(path);
  cache_->save(*store_);
  // The new cache has nothing but the saved table to read from.
  cache_ = FileHashCache::open(*store_, clock_);
  EXPECT_EQ(cached(path), hasher::hash_bytes("content"));

  // Another content of the same size, and the time of the old one.
  struct stat before {};
  ASSERT_EQ(::stat(path.c_str(), &before), 0);
  // Opened without O_TRUNC and written in place, so the inode and the size of three bytes stay the
  // same.
  const OpenFile file(::open(path.c_str(), O_WRONLY | O_CLOEXEC));
  files::write_all(file, "two").value();
  const timespec times[] = {before.st_atim, before.st_mtim};
  // This restores the modification time, but the system sets the change time itself and lets no
  // program choose it, so that is what still gives the new content away.
  ASSERT_EQ(::futimens(file.number(), times), 0);
  EXPECT_EQ(cached(path), std::nullopt);
}

TEST_F(Cache, NeverKeepsTheOldDigestOfAFileThatChangedMeanwhile) {
  constexpr uint64_t kSize = 4 << 20;
  const auto path = write("file", std::string(kSize, 'a'));
  clock_.turn(1h);
  for (int round = 0; round < 20; ++round) {
    std::this_thread::sleep_for(30ms);  // long enough for the disk's clock to have moved on
    std::jthread writer([&] {
      // Starting half a millisecond later each round, up to 9.5 ms, lets the write fall before,
      // within or after the hashing of the 4 MiB.
      std::this_thread::sleep_for(round * 500us);
      const OpenFile file(::open(path.c_str(), O_WRONLY | O_CLOEXEC));
      files::write_all(file, std::to_string(round)).value();
    });
    engine::scan_file(path, {.cache = cache_.get(), .store = store_.get()});
    writer.join();
    // Hashed after the join, so this is the final content. No entry is as good as a right one,
    // which is why value_or() falls back on the same digest; just a stale one fails.
    const auto now = hasher::hash_file(files::open_regular(path).value(), kSize).value();
    EXPECT_EQ(cached(path).value_or(now), now);
  }
}

TEST_F(Cache, KeepsNoDigestOfWhatMayChangeUnseen) {
  const auto path = write("file", "one");
  const OpenFile file(::open(path.c_str(), O_RDWR | O_CLOEXEC));
  // The first write to a clean shared page updates the file's times, but later writes to the same
  // dirty page need not. A digest taken between two such writes could go stale with no sign of it.
  auto* const mapped =
      static_cast<char*>(::mmap(nullptr, 3, PROT_READ | PROT_WRITE, MAP_SHARED, file.number(), 0));
  ASSERT_NE(mapped, MAP_FAILED);
  mapped[0] = 'O';
  std::this_thread::sleep_for(30ms);
  // Brings the test clock to the real time, so the file counts as changed 30 ms ago, too recently
  // to be kept.
  clock_.turn(times::now() - clock_.now());
  engine::scan_file(path, {.cache = cache_.get(), .store = store_.get()});
  mapped[0] = 'o';
  EXPECT_EQ(cached(path), std::nullopt);

  // Some systems take minutes to write a file back.
  clock_.turn(1h);
  engine::scan_file(path, {.cache = cache_.get(), .store = store_.get()});
  EXPECT_EQ(cached(path), hasher::hash_bytes("one"));
  // By now this write shows in the file's facts again, so the digest kept a moment ago no longer
  // applies.
  mapped[0] = 'O';
  EXPECT_EQ(cached(path), std::nullopt);
  ::munmap(mapped, 3);

  // Files here live in memory and are not written back to a disk, so even an hour's age does not
  // make them fit to keep. The process number keeps parallel runs apart.
  const std::filesystem::path in_memory = "/dev/shm/quelvane-test-" + std::to_string(::getpid());
  files::replace(in_memory, "one").value();
  clock_.turn(1h);
  remember(in_memory);
  EXPECT_EQ(cached(in_memory), std::nullopt);
  files::remove(in_memory).value();
}

// The byte 0xFF occurs in no UTF-8 text, so this path is left out rather than stored in a changed
// form that another path might share.
TEST_F(Cache, DoesNotMixUpPathsThatAreNoText) {
  const auto path = write("file\xFF", "one");
  clock_.turn(1h);
  remember(path);
  EXPECT_EQ(cache_->size(), 0u);
}

TEST_F(Cache, BeginsAnewWhenItsTableIsDamaged) {
  std::vector<std::pair<std::string, db::CacheEntry>> rows;
  for (int i = 0; i < 5000; ++i)
    rows.push_back({"/marked/" + std::to_string(i), {std::string(64, 'a'), {}, 1, 0, 1}});
  store_->upsert_cache_entries(rows).value();
  store_->set_setting("theme", "light").value();
  // Both are let go first, so that nobody has the database open while its file is rewritten.
  cache_.reset();
  store_.reset();
  const auto file = folder_.path() / "quelvane.db";
  std::string bytes = files::read(file, 100 << 20).value();
  constexpr std::size_t kPage = 4096;
  // Starts at the second page and spoils just those that hold a marked path, so the database still
  // opens and the setting survives.
  for (std::size_t page = kPage; page < bytes.size(); page += kPage) {
    if (std::string_view(bytes).substr(page, kPage).find("/marked/") != std::string::npos)
      bytes.replace(page, 200, 200, '\xFF');
  }
  files::replace(file, bytes).value();

  store_ = db::Database::open(folder_.path()).value();
  // Makes sure that the damage really hit the table; otherwise the checks below would prove
  // nothing.
  ASSERT_FALSE(store_->get_all_cache_entries([](auto, const auto&) {}).ok());
  cache_ = FileHashCache::open(*store_);
  EXPECT_EQ(cache_->size(), 0u);
  EXPECT_EQ(store_->setting_or("theme", ""), "light");
  // The table must take rows again, not merely look empty.
  store_->upsert_cache_entries(rows).value();
  EXPECT_EQ(store_->cache_count().value(), rows.size());
}

TEST_F(Cache, PrunesWhatIsGoneAndThenTheOldest) {
  std::filesystem::create_symlink("nowhere", folder_.path() / "link");
  std::vector<std::pair<std::string, db::CacheEntry>> rows;
  const auto hashes = hasher::hash_bytes("");
  // The order of insertion is the age: "oldest" goes in first and "newest" last.
  for (const auto& path :
       {write("oldest", ""), folder_.path() / "gone", folder_.path() / "link", write("newest", "")}) {
    rows.push_back({path.native(), {hashes.sha256, hashes.md5, 1, 0, 1}});
  }
  store_->upsert_cache_entries(rows).value();
  cache_ = FileHashCache::open(*store_, clock_);
  ASSERT_EQ(cache_->size(), 4u);

  // Room for two of four: "gone" has no file and goes first, which leaves three, so "oldest" is
  // forgotten as well. The link stays although its target is missing, because the link itself
  // exists.
  const auto counts = cache_->prune(*store_, 2, 0ns, {}).value();
  EXPECT_EQ(counts.gone, 1u);
  EXPECT_EQ(counts.forgotten, 1u);
  EXPECT_EQ(counts.kept, 2u);
  EXPECT_EQ(cache_->size(), 2u);
  std::vector<std::string> left;
  for (const auto& [row, path] : store_->cache_paths_after(0, 10).value()) left.push_back(path);
  EXPECT_THAT(left, testing::ElementsAre(folder_.path() / "link", folder_.path() / "newest"));
}

}  // namespace
