/*
 * Runs the vault against real files in a private folder and checks both what it returns and what
 * it leaves on disk. A quarantined file becomes a pair, id.vault and id.meta, under
 * data/quarantine_vault, sealed with the key in data/.vault_key, which lies outside that folder.
 * The tests follow an item from sealing through opening to its release, and in between they alter
 * the stored files, swap the key, change the source while it is being read or kill the work at
 * each step. Since the vault's state is on disk, edits there take effect on the same vault object.
 */
#include <fcntl.h>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <map>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include "apart.h"
#include "base/hasher.h"
#include "file_steps.h"
#include "private_folder.h"
#include "quarantine/vault.h"

namespace {

using namespace std::chrono_literals;
using quarantine::QuarantineVault;
using testing::HasSubstr;
namespace fs = std::filesystem;

// Compared as a whole, so the vault's message has to match it to the letter.
constexpr const char* kChanged =
    "The file has changed since it was scanned. Scan it again before quarantining it.";

class QuarantineVaultTest : public testing::Test {
 protected:
  // An absolute name replaces home.path() in the join, so a path that already lies in the folder
  // can be passed as it is.
  fs::path make(const fs::path& name, std::string_view content) {
    EXPECT_TRUE(files::replace(home.path() / name, content).ok());
    return home.path() / name;
  }
  // A failed read becomes a text that matches no expected content, so the comparison fails
  // visibly. The limit of 16 MiB is well above the largest content here, 4 MiB and a few bytes.
  std::string read(const fs::path& path) { return files::read(path, 1 << 24).value_or("unreadable"); }
  // Gives either the opened content or the error's message, so one string comparison covers both
  // outcomes. On success the digest the vault returns must be that of the plain content it wrote.
  // The target lies beside data, so it never counts among the vault's files.
  std::string open(std::string_view id) {
    const fs::path target = home.path() / "opened";
    fs::remove(target);
    const Result<std::string> sha256 = vault.open_item(id, *files::create_new(target));
    if (!sha256.ok()) return sha256.error().message;
    EXPECT_EQ(*sha256, hasher::sha256_bytes(read(target)));
    return read(target);
  }
  // An empty name gives the vault's folder itself.
  fs::path item(const std::string& name) { return data / "quarantine_vault" / name; }
  // A complete item counts as 2, its .vault and its .meta. A folder that was never made counts as
  // 0, as iterating over it would throw.
  std::size_t files_in_vault() {
    return fs::exists(item("")) ? std::distance(fs::directory_iterator(item("")), {}) : 0;
  }
  static quarantine::SourceFile hold(const fs::path& path) {
    return quarantine::SourceFile::hold(path).value();
  }
  // Takes a result of whatever type. Success gets a text of its own, so a test that expects an
  // error shows plainly that none came.
  static std::string failure(const auto& result) {
    return result.ok() ? "it succeeded" : result.error().message;
  }

  // The order matters: data is built from home, and vault from data.
  PrivateFolder home;
  fs::path data = home.path() / "data";
  QuarantineVault vault{data};
};

TEST_F(QuarantineVaultTest, KnowsTheDriveOfAFileAlsoWhereThatGoesMeanwhile) {
  const fs::path stick = home.path() / "stick";
  // The codes tell the outcomes apart: 2 means that mounting was refused and the test is skipped,
  // 3 that the wrong drive was noted.
  const int failed = apart([&] {
    fs::create_directory(stick);
    if (::mount("none", stick.c_str(), "tmpfs", 0, nullptr) != 0) return 2;
    // Held while the drive is still there. MNT_DETACH then takes the path away at once, while
    // files already open stay readable, so the drive can't be found by looking the path up later.
    const quarantine::SourceFile file = hold(make("stick/file", "bad"));
    ::umount2(stick.c_str(), MNT_DETACH);
    vault.quarantine_verified(file, "a", hasher::sha256_bytes("bad")).value();
    return vault.describe("a")->mount == stick ? 0 : 3;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(QuarantineVaultTest, AFileComesBackAsItWas) {
  // Empty, one piece, exactly two pieces, and a last one that is not full.
  for (const std::size_t size : {0u, 5u, 2u << 20, (3u << 20) + 7}) {
    std::string content(size, '\0');
    // 31 times 1 MiB is a multiple of 256, so without the added i >> 20 each MiB would hold the
    // same bytes and swapped pieces would go unnoticed. With it, the bytes at i and at i + 1 MiB
    // differ by one.
    for (std::size_t i = 0; i < size; ++i) content[i] = static_cast<char>(i * 31 + (i >> 20));
    // The byte ff is never valid in UTF-8, so the path survives only if the metadata keeps names
    // as bytes.
    const fs::path path = make("bad\xff name", content);
    fs::permissions(path, fs::perms(0741));
    const files::Facts before = *files::facts(path);

    ASSERT_EQ(*vault.quarantine_verified(hold(path), "a-1", hasher::sha256_bytes(content)), size);
    EXPECT_FALSE(fs::exists(path));
    // Sealing adds 16 bytes in total, however many pieces there are: an empty file becomes 16
    // bytes, one of 3145735 becomes 3145751.
    EXPECT_EQ(fs::file_size(item("a-1.vault")), size + 16);
    EXPECT_EQ(fs::status(item("")).permissions(), fs::perms(0700));
    for (const fs::path& file : {item("a-1.vault"), item("a-1.meta"), data / ".vault_key"})
      EXPECT_EQ(fs::status(file).permissions(), fs::perms(0600));

    EXPECT_EQ(open("a-1"), content);
    const quarantine::QuarantinedFile file = *vault.describe("a-1");
    EXPECT_EQ(file.path, path);
    EXPECT_EQ(file.size, size);
    EXPECT_EQ(file.rights->mode, 0741u);
    EXPECT_EQ(file.modified, before.modified);
    // Drops both files of the item. The next round uses the same id, which would be refused if
    // anything remained.
    vault.finish_restore("a-1", path);
    EXPECT_EQ(files_in_vault(), 0);
  }
}

TEST_F(QuarantineVaultTest, MarksWhoseNamesAreNoTextComeBack) {
  const fs::path path = make("marked", "content");
  // The first two names differ only in a byte that is not valid text. If each were replaced by the
  // same substitute character, the two would become one entry.
  std::map<std::string, std::string> marks = {
      {"user.\xe8", "1"}, {"user.\xe9", "2"}, {"user.\"plain\"", "\xff"}, {"user.\n", "4"}};
  std::erase_if(marks, [&](const auto& mark) {  // not every disk takes them
    // The predicate also does the work: it sets the mark and drops it from the expected ones if
    // the disk refuses. Each value is one byte long, hence the size of 1.
    return ::setxattr(path.c_str(), mark.first.c_str(), mark.second.data(), 1, 0) != 0;
  });
  vault.quarantine_file(path, "a-1").value();
  EXPECT_EQ(open("a-1"), "content");
  EXPECT_EQ(vault.describe("a-1").value().rights->attributes, marks);
}

TEST_F(QuarantineVaultTest, AFileOfAFarFutureGetsTheLastTimeThatCanBeKept) {
  const fs::path file = make("file", "x");
  // The seconds are those of 2300-01-01 UTC. A signed 64-bit count of nanoseconds since 1970 ends
  // in April 2262, so such a time has to be capped. UTIME_OMIT leaves the access time alone.
  const timespec in_2300[] = {{0, UTIME_OMIT}, {10'413'792'000, 0}};
  ASSERT_EQ(::utimensat(AT_FDCWD, file.c_str(), in_2300, 0), 0);
  ASSERT_TRUE(vault.quarantine_file(file, "a").ok());
  EXPECT_EQ(times::rfc3339(vault.describe("a")->modified.value()), "2261-12-31T23:59:59+00:00");
}

TEST_F(QuarantineVaultTest, TheMetadataHasItsFixedForm) {
  ASSERT_TRUE(vault.quarantine_file(make("f", "x"), "a").ok());
  const std::string sealed_digest = hasher::sha256_bytes(read(item("a.vault")));
  // The order of the leading fields is part of the form, and the nonce is a list of exactly 12
  // numbers. encrypted_hash is the digest of the sealed file, not of the original content. The
  // closing .* leaves the later fields open.
  EXPECT_THAT(read(item("a.meta")),
              testing::MatchesRegex("\\{\"original_path\":\"[^\"]*/f\",\"original_size\":1,\"nonce\":"
                                    "\\[([0-9]+,){11}[0-9]+\\],\"encrypted_hash\":\"" +
                                    sealed_digest + "\",.*"));
}

TEST_F(QuarantineVaultTest, OnlyAnItemsIdNamesFiles) {
  const fs::path file = make("file", "x");
  // Empty, one character too long, leading out of the folder, and holding a character that ids
  // don't have. 64 characters are still accepted below.
  for (const std::string& wrong :
       {std::string(), std::string(65, 'a'), std::string("../a"), std::string("a_b")}) {
    EXPECT_EQ(failure(vault.quarantine_file(file, wrong)), "That is not a quarantine item's id.");
    EXPECT_FALSE(vault.has_file(wrong));
  }
  // The id is checked before anything is made, and constructing a vault makes nothing either.
  EXPECT_FALSE(fs::exists(data));
  EXPECT_TRUE(vault.quarantine_file(file, std::string(64, 'a')).ok());
}

TEST_F(QuarantineVaultTest, AnIdInUseKeepsItsItem) {
  ASSERT_TRUE(vault.quarantine_file(make("first", "first"), "a").ok());
  const fs::path second = make("second", "second");
  // A refusal must leave both sides alone: the second file stays in place and the stored item
  // still opens.
  EXPECT_FALSE(vault.quarantine_file(second, "a").ok());
  EXPECT_EQ(read(second), "second");
  EXPECT_EQ(open("a"), "first");
}

TEST_F(QuarantineVaultTest, TakesOnlyTheFileThatWasScanned) {
  const fs::path file = make("file", "harmless by now");
  const std::string scanned = hasher::sha256_bytes("harmful");
  EXPECT_EQ(failure(vault.quarantine_verified(hold(file), "a", scanned)), kChanged);

  fs::create_symlink(file, home.path() / "link");
  // A link is refused even though it leads to a regular file, so neither the link nor its target
  // is touched.
  EXPECT_THAT(failure(vault.quarantine_file(home.path() / "link", "a")),
              HasSubstr("Failed to read file for quarantine: "));
  EXPECT_THAT(failure(vault.quarantine_file(home.path(), "a")),
              HasSubstr("Failed to read file for quarantine: "));
  EXPECT_TRUE(fs::is_symlink(home.path() / "link"));
  EXPECT_EQ(read(file), "harmless by now");
  EXPECT_FALSE(vault.has_file("a"));
  EXPECT_EQ(files_in_vault(), 0);
}

TEST_F(QuarantineVaultTest, TakesAFileWhoseRightsAreSetMeanwhile) {
  const std::string content(4 << 20, 'x');
  const fs::path file = make("file", content);
  // Setting rights changes the inode's change time but neither its content nor its modification
  // time, so it must not pass for a change of the file.
  file_steps::interrupt(2, [&] { fs::permissions(file, fs::perms::owner_all); });  // while it is sealed
  EXPECT_TRUE(vault.quarantine_verified(hold(file), "a", hasher::sha256_bytes(content)).ok());
  EXPECT_FALSE(fs::exists(file));
}

TEST_F(QuarantineVaultTest, RemovesNothingButWhatItRead) {
  ASSERT_TRUE(vault.quarantine_file(make("first", "x"), "first").ok());
  const std::string content(4 << 20, 'x');
  const auto interrupted = [&](const fs::path& file, const std::function<void()>& action) {
    file_steps::interrupt(2, action);  // the content is being sealed
    const std::string message = failure(vault.quarantine_file(file, "a"));
    // The 2 files belong to the item "first", so nothing of the failed attempt "a" is left behind.
    EXPECT_EQ(files_in_vault(), 2) << message;
    return message;
  };
  const fs::path file = make("file", content);
  const fs::path other = make("other", "another file");
  EXPECT_EQ(interrupted(file, [&] { std::ofstream(file, std::ios::app) << "more"; }), kChanged);
  EXPECT_EQ(read(file), content + "more");
  // The path now leads to a different file, which was never read and so must not be removed.
  EXPECT_EQ(interrupted(file, [&] { fs::rename(other, file); }), kChanged);
  EXPECT_EQ(read(file), "another file");

  const fs::path moved = make("moved", content);
  // The content is unchanged but its name is gone, so the complaint is about the removal. The name
  // other is free again, as the case before moved that file away.
  EXPECT_THAT(interrupted(moved, [&] { fs::rename(moved, other); }),
              testing::MatchesRegex("Could not remove " + moved.string() +
                                    ": .*\\. It may be in use; close the program using it and try again\\."));
  EXPECT_EQ(read(other), content);
}

TEST_F(QuarantineVaultTest, NothingAlteredOpens) {
  const auto alter = [&](const std::string& name, std::string_view from, std::string_view to) {
    std::string content = read(item(name));
    const std::size_t at = content.find(from);
    ASSERT_NE(at, std::string::npos);
    ASSERT_TRUE(files::replace(item(name), content.replace(at, from.size(), to)).ok());
  };
  // Deleting has to succeed for an id with no files at all, as on the first call, and for one that
  // lost its metadata.
  const auto fresh = [&] {
    ASSERT_TRUE(vault.delete_file("a").ok());
    ASSERT_TRUE(vault.quarantine_file(make("file", "content"), "a").ok());
  };
  EXPECT_EQ(open("a"), "Vault file not found");
  fresh();
  fs::remove(item("a.meta"));
  EXPECT_EQ(open("a"), "Vault metadata not found");
  fresh();
  const std::string sealed = read(item("a.vault"));
  for (const std::string& other : {sealed + "x", sealed.substr(1), std::string("short"), std::string()}) {
    ASSERT_TRUE(files::replace(item("a.vault"), other).ok());
    EXPECT_EQ(open("a"), "Vault file integrity check failed — file may be tampered");
  }
  fresh();
  // Makes 13 numbers of the 12.
  alter("a.meta", "\"nonce\":[", "\"nonce\":[1,");
  EXPECT_EQ(open("a"), "Invalid nonce in metadata");
  fresh();
  alter("a.meta", "encrypted_hash", "another_hash");
  EXPECT_THAT(open("a"), HasSubstr("Failed to parse meta: "));
  fresh();
  // A key of the right length but the wrong bytes. The digest of the sealed file still matches, as
  // it needs no key, so only the decryption can fail.
  ASSERT_TRUE(files::replace(data / ".vault_key", std::string(32, 'k')).ok());
  EXPECT_THAT(open("a"), HasSubstr("Decryption failed: "));
}

TEST_F(QuarantineVaultTest, ADamagedKeyIsKeptAside) {
  ASSERT_TRUE(vault.quarantine_file(make("first", "first"), "a").ok());
  const std::string key = read(data / ".vault_key");
  // One byte too many makes the key unusable. Opening merely reports that, while the next
  // quarantine sets the key aside and makes a new one.
  ASSERT_TRUE(files::replace(data / ".vault_key", key + "\n").ok());
  EXPECT_THAT(open("a"), HasSubstr("Failed to read vault key: "));

  ASSERT_TRUE(vault.quarantine_file(make("second", "second"), "b").ok());
  EXPECT_EQ(open("b"), "second");
  std::vector<std::string> aside;
  for (const auto& entry : fs::directory_iterator(data)) {
    if (entry.path().filename().string().starts_with(".vault_key.damaged-"))
      aside.push_back(read(entry.path()));
  }
  EXPECT_EQ(aside, std::vector{key + "\n"});
  // This overwrites the new key, so only the first item is opened from here on.
  ASSERT_TRUE(files::replace(data / ".vault_key", key).ok());
  EXPECT_EQ(open("a"), "first");
}

TEST_F(QuarantineVaultTest, AKeyThatTheDiskFailsToReadIsKeptForLater) {
  ASSERT_TRUE(vault.quarantine_file(make("first", "first"), "a").ok());
  const fs::path key = data / ".vault_key";
  const std::string before = read(key);
  fs::remove(key);
  fs::create_symlink("/proc/self/mem", key);  // has nothing at its beginning: as a bad sector, an EIO
  EXPECT_EQ(open("a"), "Failed to read vault key: Input/output error (os error 5)");

  ASSERT_EQ(failure(vault.quarantine_file(make("second", "second"), "b")), "it succeeded");
  EXPECT_EQ(open("b"), "second");
  for (const auto& entry : fs::directory_iterator(data)) {
    // The link was kept, not deleted. Giving the old key back in its place stands for a disk that
    // reads again, and then both items open although each was sealed with a different key.
    if (fs::is_symlink(entry)) make(entry.path(), before);
  }
  EXPECT_EQ(open("a"), "first");
  EXPECT_EQ(open("b"), "second");
}

TEST_F(QuarantineVaultTest, IsHandedOverAndRemovedWhenEmpty) {
  // Handing over an unused vault makes the key but not the folder.
  const QuarantineVault::HandOver handed = *vault.hand_over();
  EXPECT_EQ(handed.folder, data / "quarantine_vault");
  EXPECT_EQ(handed.key, hasher::hex_lower(read(data / ".vault_key")));
  EXPECT_FALSE(fs::exists(handed.folder));

  ASSERT_TRUE(vault.quarantine_file(make("file", "x"), "a").ok());
  EXPECT_EQ(vault.hand_over()->key, handed.key);
  EXPECT_FALSE(vault.remove_if_empty());
  EXPECT_EQ(open("a"), "x");
  ASSERT_TRUE(vault.delete_file("a").ok());
  EXPECT_TRUE(vault.remove_if_empty());
  // Nothing left to remove counts as success too. The key goes with the folder, while data itself
  // stays.
  EXPECT_TRUE(vault.remove_if_empty());
  EXPECT_TRUE(fs::is_empty(data));
}

TEST(RestoredPaths, AreRememberedForAMoment) {
  quarantine::RestoredPaths paths;
  const auto start = std::chrono::steady_clock::now();
  // The moments are passed in, so nothing waits. Paths match after normalizing, so a doubled slash
  // is no difference, but a longer name with the same beginning is no match.
  paths.add("/home/a//file", start);
  EXPECT_TRUE(paths.has("/home/a/file", start + 5s));
  EXPECT_FALSE(paths.has("/home/a/file.txt", start + 5s));
  EXPECT_FALSE(paths.has("/home/a/file", start + 31s));
  paths.add("/home/b", start);
  paths.remove("/home/b");
  EXPECT_FALSE(paths.has("/home/b", start));
}

TEST_F(QuarantineVaultTest, KilledAtAnyStepOfAQuarantineNoFileIsLost) {
  const std::string content(100'000, 'x');
  const std::string sha256 = hasher::sha256_bytes(content);
  int step = 0;
  // Each round kills the work one step later, until a round runs to its end unharmed and ends the
  // loop.
  for (bool killed = true; killed; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(data);
    const fs::path file = make("file", content);
    killed = file_steps::killed_at(step,
                                   [&] { (void)vault.quarantine_verified(hold(file), "a", sha256).value(); });

    // What the next start finds.
    const bool is_sealed = vault.has_file("a");
    // The rule at each step: if the vault has the item, it opens completely; if not, the source is
    // still whole.
    EXPECT_EQ(is_sealed ? open("a") : read(file), content);
    vault.tidy();
    // Tidying clears what a killed attempt left, so there is a full pair or nothing.
    EXPECT_EQ(files_in_vault(), is_sealed ? 2 : 0);
    EXPECT_EQ(vault.quarantine_verified(hold(file), "a", sha256).ok(), !is_sealed);
  }
  // If no steps were counted, the first round would already end the loop, with step at 1.
  EXPECT_GT(step, 15);  // it did count
}

TEST_F(QuarantineVaultTest, KilledAtAnyStepOfARestoreNoFileIsLost) {
  const std::string content(100'000, 'x');
  int step = 0;
  for (bool killed = true; killed; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(data);
    const fs::path file = make("file", content);
    ASSERT_TRUE(vault.quarantine_file(file, "a").ok());
    killed = file_steps::killed_at(step, [&] {
      const fs::path beside = home.path() / "file.restoring";
      // A killed round can leave this file behind, and clearing data doesn't reach it.
      fs::remove(beside);
      const OpenFile target = files::create_new(beside).value();
      (void)vault.open_item("a", target).value();
      // The order keeps the content: flushed beside, renamed into place, the folder flushed, and
      // only then is the item given up. Until that last call the vault still has it.
      files::flush(target).value();
      files::rename(beside, file).value();
      files::flush_folder(home.path()).value();
      vault.finish_restore("a", file);
    });

    EXPECT_EQ(vault.has_file("a") ? open("a") : read(file), content);
    vault.tidy();
    EXPECT_EQ(files_in_vault(), vault.has_file("a") ? 2 : 0);
  }
  EXPECT_GT(step, 7);
}

}  // namespace
