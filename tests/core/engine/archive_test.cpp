/*
 * Builds zip archives, from sound ones to damaged and ambiguous ones, and checks what look_inside
 * finds and whether it claims to have examined everything. The helper look() saves the content and
 * passes it on with the known digest and the rules. The Inside that comes back holds a finding,
 * the digests of entries and looked_inside. Damage or a limit has to clear looked_inside, so that
 * an archive read only in part does not pass for a clean one. The last tests cover the limits on
 * entries, bytes and memory, and cancelling.
 */
#include "engine/archive.h"

#include <atomic>
#include <fcntl.h>
#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <malloc.h>
#include <thread>

#include "db/database.h"
#include "db/exclusions.h"
#include "engine/yara.h"
#include "harmful_files.h"
#include "private_folder.h"
#include "zip_fixture.h"

namespace {

using engine::archive::Inside;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::size_t kMebibyte = 1024 * 1024;
// Makes the content of eicar() count as known malware.
constexpr std::array kKnown{kEicarDigest};

class Archive : public testing::Test {
 protected:
  // Each call overwrites the same file, so a test has one archive at a time.
  OpenFile saved(const std::string& content) {
    files::replace(file_, content).value();
    return files::open_regular(file_).value();
  }
  // Passes no store, so no exclusion applies; the test of exclusions calls look_inside itself.
  Inside look(const std::string& content, std::stop_token stop = {}) {
    return engine::archive::look_inside(saved(content),
                                        {.known_digests = kKnown, .rules = &rules_, .stop = stop});
  }

  PrivateFolder folder_;
  // Built from folder_, as is rules_, so both have to stay declared after it.
  std::filesystem::path file_ = folder_.path() / "a.zip";
  engine::YaraEngine rules_{folder_.path() / "rules"};
};

std::string name_of_finding(const Inside& inside) { return inside.found ? inside.found->entry : "nothing"; }

/// An archive with its end record taken apart.
struct Parts {
  std::string entries;
  std::string directory;
  uint64_t count = 0;

  // Writes a new end record: the signature, two disk numbers of zero, the count twice, then the
  // size and offset of the directory and the comment with its length. The offset is taken from
  // entries, so a test may lengthen them and the record still fits. The length has two bytes, so a
  // comment can have at most 65535.
  std::string whole(const std::string& comment = "") const {
    return entries + directory + "PK\5\6" + little_endian(0, 4) + little_endian(count, 2) +
           little_endian(count, 2) + little_endian(directory.size(), 4) + little_endian(entries.size(), 4) +
           little_endian(comment.size(), 2) + comment;
  }
};

Parts parts_of(const std::vector<ZipFixtureEntry>& entries) {
  const std::string archive = zip_fixture(entries);
  // The first match is taken, so the entries given here must not contain these signatures in their
  // content.
  const std::size_t directory = archive.find("PK\1\2");
  const std::size_t end = archive.find("PK\5\6");
  return {archive.substr(0, directory), archive.substr(directory, end - directory), entries.size()};
}

TEST(ArchiveName, DecidesWhatIsOpened) {
  EXPECT_TRUE(engine::archive::is_zip("/a.b/c.ZiP"));
  // A name that is nothing but ".zip" has no extension, and a folder's extension does not count.
  for (const char* name : {"a.zipx", "a.tar.gz", "zip", ".zip", "a.zip/b", ""})
    EXPECT_FALSE(engine::archive::is_zip(name)) << name;
}

TEST_F(Archive, FindsMalwareUpToTwoLevelsDeep) {
  // The program behind the malware would leave a digest if it were examined, so empty hashes show
  // that the look ends at the first finding.
  const std::string bare =
      zip_fixture({{"first.txt", "clean"}, {"x/eicar.com", eicar()}, {"later.exe", "MZ"}});
  const Inside found = look(bare);
  ASSERT_EQ(name_of_finding(found), "x/eicar.com");
  EXPECT_EQ(found.found->name, "Malware.Known.Signature");
  EXPECT_EQ(found.found->severity, "critical");
  EXPECT_EQ(found.found->verdict, types::Verdict::Malicious);
  EXPECT_THAT(found.hashes, IsEmpty()) << "nothing behind a finding is examined";

  // The name told is that of the innermost entry, and the extension counts in capitals too.
  const std::string inner = zip_fixture({{"inner.ZIP", bare}});
  EXPECT_EQ(name_of_finding(look(inner)), "x/eicar.com");

  // At the third level the malware is not reached, and the look has to admit it.
  const Inside too_deep = look(zip_fixture({{"outer.zip", inner}}));
  EXPECT_FALSE(too_deep.found);
  EXPECT_FALSE(too_deep.looked_inside);
}

TEST_F(Archive, PassesOverWhatThePersonTrusts) {
  const auto store = db::Database::open(folder_.path()).value();
  // The digest is both known as malware and excluded. The exclusion has to win, and the digest is
  // not kept either. Passing over trusted content is no gap, so looked_inside stays true.
  store->add_exclusion("file", "/eicar.exe", std::string(kEicarDigest)).value();
  const OpenFile file = saved(zip_fixture({{"eicar.exe", eicar()}}));
  const Inside inside =
      engine::archive::look_inside(file, {.known_digests = kKnown, .store = store.get(), .rules = &rules_});
  EXPECT_FALSE(inside.found);
  EXPECT_THAT(inside.hashes, IsEmpty());
  EXPECT_TRUE(inside.looked_inside);
}

TEST_F(Archive, AppliesTheRulesToEntries) {
  const std::string command = "certutil -url";
  // The text file comes first and holds part of the same command but must not match, so the
  // finding has to name the second entry.
  const Inside inside =
      look(zip_fixture({{"b.txt", command + "cache"}, {"b.bat", command + "cache http://a/b"}}));
  ASSERT_EQ(name_of_finding(inside), "b.bat");
  EXPECT_THAT(inside.found->name, testing::StartsWith("YARA."));
  EXPECT_EQ(inside.found->verdict, types::Verdict::Suspicious);
}

TEST_F(Archive, TellsWhetherEveryEntryWasExamined) {
  const ZipFixtureEntry clean{"a.txt", "text"};
  // The first four count as fully examined: compressed, stored and empty entries, the longest
  // possible comment, folders with either kind of slash, and an archive with nothing in it. In the
  // others something contradicts itself, cannot be read or lies outside the archive.
  const struct {
    const char* what;
    std::string archive;
    bool looked_inside;
  } cases[] = {
      {"sound", zip_fixture({clean, {.name = "stored", .content = "bytes", .method = 0}, {"empty", ""}}),
       true},
      {"with the longest comment", parts_of({clean}).whole(std::string(65535, 'c')), true},
      {"folders",
       zip_fixture({{.name = "folder/", .content = "", .method = 0},
                    {.name = "other\\", .content = "", .method = 0},
                    clean}),
       true},
      {"no entry", zip_fixture({}), true},
      {"behind other bytes", "#!/bin/sh\n" + zip_fixture({clean}), false},
      {"encrypted", zip_fixture({{.name = "a", .content = "secret", .says_encrypted = true}}), false},
      {"wrong checksum", zip_fixture({{.name = "a", .content = "bytes", .has_wrong_checksum = true}}), false},
      {"shorter than stated", zip_fixture({{.name = "a", .content = "bytes", .wrong_size = 1}}), false},
      {"longer than stated", zip_fixture({{.name = "a", .content = "bytes", .wrong_size = -1}}), false},
      {"longer than size and checksum tell", zip_fixture({{.name = "a", .content = "b", .hidden = "c"}}),
       false},
      {"stored and longer", zip_fixture({{.name = "a", .content = "b", .hidden = "c", .method = 0}}), false},
      {"empty, it says", zip_fixture({{.name = "a", .content = "", .hidden = eicar()}}), false},
      {"unknown method", zip_fixture({{.name = "a", .content = "bytes", .method = 12}}), false},
      {"fewer entries than stated", zip_fixture({clean}, 2), false},
      {"cut", zip_fixture({clean}).substr(0, 60), false},
      {"another kind of file", "Rar!\x1a\x07", false},
      {"damaged archive inside", zip_fixture({{"b.zip", "PK"}}), false},
      {"nothing", "", false},
  };
  for (const auto& [what, archive, looked_inside] : cases) {
    const Inside inside = look(archive);
    EXPECT_EQ(inside.looked_inside, looked_inside) << what;
    // Holds for the entry with hidden malware as well: it states a size of 0, so its content is
    // not reported, but the look does not count as complete.
    EXPECT_FALSE(inside.found) << what;
  }
}

TEST_F(Archive, ExaminesWhatStandsBesideDamageOrIsHidden) {
  const ZipFixtureEntry malware{"eicar.com", eicar()};
  // An entry that cannot be read is passed over, and the search goes on with the next.
  EXPECT_EQ(
      name_of_finding(look(zip_fixture({{.name = "a", .content = "b", .says_encrypted = true}, malware}))),
      "eicar.com");
  EXPECT_EQ(name_of_finding(
                look(zip_fixture({{.name = "a", .content = "b", .has_wrong_checksum = true}, malware}))),
            "eicar.com");
  // The end record states one entry, then none, though the directory lists more. The directory has
  // to be followed, not the count.
  EXPECT_EQ(name_of_finding(look(zip_fixture({{"a", "b"}, malware}, 1))), "eicar.com");
  EXPECT_EQ(name_of_finding(look(zip_fixture({malware}, 0))), "eicar.com");
  // The slash at the end suggests a folder, but there is content, so it has to be examined as a
  // file.
  EXPECT_EQ(name_of_finding(look(zip_fixture({{"Folder.class/", eicar()}}))), "Folder.class/");
}

// Programs disagree about which part of an odd archive counts. Each case here shows something
// harmful or ambiguous to one way of reading and may look clean to another.
TEST_F(Archive, IsNeverCleanWhenAnotherProgramFindsMore) {
  const ZipFixtureEntry clean{"a.txt", "text"};
  const ZipFixtureEntry malware{"eicar.com", eicar()};
  const Parts bad = parts_of({clean, malware});
  // An archive without entries consists of the end record alone.
  const std::string bare_end = zip_fixture({});

  Parts unlisted = parts_of({clean, malware});
  // The search starts at 4 to skip the first header's own signature, and cutting at the second
  // takes the malware out of the directory while its bytes stay among the entries.
  unlisted.directory.resize(unlisted.directory.find("PK\1\2", 4));
  unlisted.count = 1;
  Parts renamed = parts_of({{"get.bat", "certutil -urlcache http://a/b"}});
  // Both names have 7 letters, so no length has to change. The entry's own header still says
  // get.bat, for which the rules would match.
  renamed.directory.replace(renamed.directory.find("get.bat"), 7, "get.txt");
  Parts named_twice = parts_of({{"get.txt", "certutil -urlcache http://a/b"}});
  // The length is given because the text contains a zero: 7 letters, the zero and 4 more make 12.
  // A program that stops at the zero sees get.bat.
  const std::string second_name("get.bat\0.txt", 12);
  // The extra field for a name in Unicode: its id, its length, a version, the checksum of the
  // ordinary name and the second name. The checksum has to be that of get.txt, or readers would
  // ignore the field as outdated.
  const std::string unicode = little_endian(0x7075, 2) + little_endian(5 + second_name.size(), 2) + "\1" +
                              little_endian(crc32(0, reinterpret_cast<const Bytef*>("get.txt"), 7), 4) +
                              second_name;
  // At 30 stands the length of the extra fields, which follow the name. With a single entry they
  // can simply be appended.
  named_twice.directory.replace(30, 2, little_endian(unicode.size(), 2)) += unicode;
  Parts commented = parts_of({clean});
  // At 32 stands the length of the entry's comment, which comes last in the header.
  commented.directory.replace(32, 2, little_endian(bare_end.size(), 2)) += bare_end;
  // Stored, with checksum and sizes behind the content, which seems to end earlier.
  Parts shorter = parts_of({{.name = "a", .content = "text PK\7\10 and more", .method = 0}});
  // Sets the flag, at 6 in the entry and at 8 in the directory, which says that the checksum and
  // sizes follow the content.
  shorter.entries[6] = shorter.directory[8] = 8;
  // Appends that record: its signature and the 12 bytes of checksum and sizes from the directory.
  // The content holds the same signature, so a program that reads from front to back may stop
  // there.
  shorter.entries += "PK\7\10" + shorter.directory.substr(16, 12);
  // The first entry's extra field makes the file's beginning a tape archive's header.
  Parts tape = parts_of({{.name = "a", .content = "text", .method = 0}});
  const std::string field = little_endian(0x9999, 2) + little_endian(600, 2) + std::string(600, '\0');
  // The name takes the one byte at 30, so the field goes in at 31. It is longer than the 512 bytes
  // of a tape header, whose checksum at 148 falls inside it and has to count as spaces during the
  // sum.
  tape.entries.replace(28, 2, little_endian(field.size(), 2)).insert(31, field).replace(148, 8, 8, ' ');
  unsigned sum = 0;
  for (const char c : tape.entries.substr(0, 512)) sum += static_cast<unsigned char>(c);
  // The form a tape archive expects: six octal digits, a zero and a space.
  tape.entries.replace(148, 8, fmt::format("{:06o}", sum) + std::string("\0 ", 2));

  const struct {
    const char* what;
    std::string archive;
  } cases[] = {
      {"a signature in the comment", bad.whole("PK\5\6")},
      {"an end record in the comment", bad.whole(bare_end)},
      {"an end record cut off", bad.whole("PK\5\6" + std::string(10, '\0'))},
      {"a clean archive behind it", bad.whole() + zip_fixture({clean})},
      {"a clean archive in the comment", bad.whole(zip_fixture({clean}))},
      {"an end record in an entry's comment", commented.whole()},
      {"an entry that is not listed", unlisted.whole()},
      {"another name in the directory", renamed.whole()},
      {"a name that loses a character", zip_fixture({{"get.b\1at", "certutil -urlcache http://a/b"}})},
      {"a second name that ends at a zero", named_twice.whole()},
      {"an entry that may end early", shorter.whole()},
      {"a tape archive too", tape.whole()},
  };
  for (const auto& [what, archive] : cases) {
    const Inside inside = look(archive);
    // Either answer will do, a finding or the admission that not everything was examined; only a
    // clean result is wrong.
    EXPECT_TRUE(inside.found || !inside.looked_inside) << what;
  }
  // For a comment that imitates an end record the admission is not enough: the true record has to
  // be used and the malware found.
  EXPECT_EQ(name_of_finding(look(bad.whole("PK\5\6"))), "eicar.com");
  EXPECT_EQ(name_of_finding(look(bad.whole(bare_end))), "eicar.com");
}

TEST_F(Archive, ReadsOldNames) {
  // The byte 0x81 is ü in the old DOS character set, and the name has to come out as UTF-8. The
  // literal is split because b and e would otherwise be read as part of the hex number.
  EXPECT_EQ(name_of_finding(look(zip_fixture({{"\x81"
                                               "ber.com",
                                               eicar()}}))),
            "über.com");
  EXPECT_EQ(name_of_finding(look(zip_fixture({{"über.com", eicar()}}))), "über.com");
}

TEST_F(Archive, KeepsDigestsOfWhatAQuickScanWants) {
  const std::string program = "MZ program";
  const Inside inside = look(zip_fixture({{"readme.txt", "#!"}, {"setup.exe", program}}));
  // Only the program's digest is kept, made from its unpacked content; the text file leaves none.
  EXPECT_THAT(inside.hashes, ElementsAre(hasher::hash_bytes(program)));
}

TEST_F(Archive, CountsEntriesOfBothLevels) {
  const ZipFixtureEntry malware{"eicar.com", eicar()};
  // The first entry is listed 4999 times, so the malware is number 5000 and still fits. With one
  // more the archive is over the limit and nothing in it is reported.
  EXPECT_EQ(name_of_finding(look(zip_fixture({{.name = "a", .content = "b", .listed = 4999}, malware}))),
            "eicar.com");
  const Inside outer = look(zip_fixture({{.name = "a", .content = "b", .listed = 5000}, malware}));
  EXPECT_FALSE(outer.found || outer.looked_inside);
  const std::string inner = zip_fixture({{.name = "a", .content = "b", .listed = 4000}});
  // Each inner archive alone stays below 5000, but 3 outer entries and twice 4000 inner ones make
  // 8003.
  const Inside both = look(zip_fixture({{"a.zip", inner}, {"b.zip", inner}, malware}));
  EXPECT_FALSE(both.found || both.looked_inside);
}

TEST_F(Archive, ExaminesEntriesUpToTheirLimit) {
  const std::string largest(32 * kMebibyte, 'a');
  // Exactly 32 MiB is still examined. One byte more is skipped, but the next entry gets its turn.
  EXPECT_TRUE(look(zip_fixture({{"a.exe", largest}})).looked_inside);
  const ZipFixtureEntry malware{"eicar.com", eicar()};
  ZipFixtureEntry larger{"a.exe", largest + "a"};
  EXPECT_EQ(name_of_finding(look(zip_fixture({larger, malware}))), "eicar.com");
  // Skipped bytes count too: the eighth entry uses up all that one look may read.
  larger.listed = 8;
  const Inside used_up = look(zip_fixture({larger, malware}));
  EXPECT_FALSE(used_up.found || used_up.looked_inside);
  EXPECT_THAT(used_up.hashes, IsEmpty());
}

/// The most memory that the process had since the last call of forget_peak, in bytes.
std::size_t memory(const char* which) {
  // The kernel writes a label, spaces and a number in kB; stoul skips the spaces, and 1024 turns
  // the number into bytes.
  const std::string status = files::read("/proc/self/status", kMebibyte).value();
  return std::stoul(status.substr(status.find(which) + std::string_view(which).size())) * 1024;
}
void forget_peak() {
  const OpenFile file(::open("/proc/self/clear_refs", O_WRONLY));
  // Writing 5 sets the recorded peak back to the present use. Without it the memory that building
  // the archive took would count as the look's.
  files::write_all(file, "5").value();
}

TEST_F(Archive, HoldsLittleOfABomb) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "the checks keep freed memory";
#endif
  // Built in an inner block, so that the large strings are freed before anything is measured.
  std::string bomb;
  {
    const std::string zeros(32 * kMebibyte - 8192, '\0');
    // An archive that is as large as one may be, with entries as large as they may be.
    const std::string inner = zip_fixture({{.name = "zeros.ps1", .content = zeros, .listed = 100},
                                           {.name = "pad", .content = "", .method = 0}});
    // Zeros in front bring the inner archive to the size of the other content, just below the
    // limit for an entry. Its end record stays at the end, where it is looked for.
    bomb = zip_fixture({{"inner.zip", std::string(zeros.size() - inner.size(), '\0') + inner}, {"b", zeros}});
  }
  const OpenFile file = saved(bomb);
  malloc_trim(0);  // or the look would use what the archive's making left free
  forget_peak();
  const std::size_t before = memory("VmRSS:");
  const Inside inside = engine::archive::look_inside(file, {.known_digests = kKnown, .rules = &rules_});
  const std::size_t held = memory("VmHWM:") - before;
  EXPECT_FALSE(inside.looked_inside);
  EXPECT_GE(inside.hashes.size(), 1u) << "the inner archive was opened";
  // Room for the inner archive and one of its entries at the same time, each just under 32 MiB.
  // Keeping a second entry would go over.
  EXPECT_LE(held, 64 * kMebibyte);
  RecordProperty("held", static_cast<int>(held));
}

TEST_F(Archive, ManyLooksShareTheMemory) {
  // Two of the inner archives fit into memory at a time; the others wait for their turn.
  const std::string large(24 * kMebibyte, 'a');
  const std::string inner =
      zip_fixture({{"eicar.com", eicar()}, {.name = "a", .content = large, .method = 0}});
  // All six threads share this open file, so a look must not depend on the file's current
  // position.
  const OpenFile file = saved(zip_fixture({{"inner.zip", inner}}));
  std::atomic<int> found = 0;
  {
    // Leaving the block joins the threads, so the count is final when it is compared.
    std::vector<std::jthread> workers;
    for (int i = 0; i < 6; ++i)
      workers.emplace_back(
          [&] { found += engine::archive::look_inside(file, {.known_digests = kKnown}).found.has_value(); });
  }
  // A look that finds no room has to wait and must not skip the inner archive, or its thread would
  // miss the malware.
  EXPECT_EQ(found, 6);
}

TEST_F(Archive, EndsWhenTheScanIsCancelled) {
  std::stop_source cancelled;
  // Stopped before the look begins. The result may claim neither a finding nor a complete
  // examination, so a cancelled scan is not taken for a clean one.
  cancelled.request_stop();
  const Inside inside = look(zip_fixture({{"eicar.com", eicar()}}), cancelled.get_token());
  EXPECT_FALSE(inside.found || inside.looked_inside);
}

}  // namespace
