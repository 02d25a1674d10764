/*
 * Checks that files are compared with the fingerprints taken of them earlier, and that inspection
 * tools are known by name. build_baseline() leaves the fingerprints in the folder, where every
 * later SelfProtection over the same folder finds them. The test therefore makes a new object for
 * each step, as a new start of the program would.
 */
#include "protection/integrity.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "private_folder.h"

namespace {

using integrity::IntegrityReport;
using integrity::SelfProtection;

TEST(Integrity, TellsWhichFilesChangedSinceTheyWereFingerprinted) {
  const PrivateFolder folder;
  const auto path = [&](const char* name) { return folder.path() / name; };
  for (const char* name : {"same", "changed", "gone"}) ASSERT_TRUE(files::replace(path(name), "abc").ok());
  {
    SelfProtection own(folder.path());
    // One name comes twice and one file does not exist; the baseline holds neither the repetition
    // nor the missing file, so three remain.
    for (const char* name : {"same", "changed", "same", "gone", "never there"})
      own.add_monitored_file(path(name));
    ASSERT_TRUE(own.build_baseline().ok());
  }
  SelfProtection moved(folder.path());
  EXPECT_TRUE(moved.has_baseline());
  moved.add_monitored_file(path("the program's new place"));
  // A file that the baseline does not know makes it count as none, so that a new one can be built.
  EXPECT_FALSE(moved.has_baseline());

  ASSERT_TRUE(files::replace(path("changed"), "").ok());
  ASSERT_TRUE(files::remove(path("gone")).ok());

  // No files are added here: the list to check comes from the baseline alone.
  const IntegrityReport report = SelfProtection(folder.path()).verify_integrity();
  const std::string abc = "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad";
  const std::string nothing = "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855";
  const auto check = [&](const char* name, const std::string& actual, const char* status) {
    return R"({"file":")" + path(name).string() + R"(","expected_hash":")" + abc + R"(","actual_hash":")" +
           actual + R"(","status":")" + status + R"("})";
  };
  // In the order of the paths, not of their adding; a missing file has an empty actual hash.
  EXPECT_EQ(record::write(report.checks), "[" + check("changed", nothing, "Modified") + "," +
                                              check("gone", "", "Missing") + "," + check("same", abc, "Ok") +
                                              "]");
  EXPECT_EQ(report.total, 3u);
  EXPECT_EQ(report.passed, 1u);
  EXPECT_EQ(report.failed, 2u);
  EXPECT_TRUE(report.tampered);

  // Valid JSON of another shape is no baseline either.
  ASSERT_TRUE(files::replace(path("integrity_baseline.json"), "{\"same\": 1}").ok());
  EXPECT_FALSE(SelfProtection(folder.path()).has_baseline());
}

TEST(Integrity, KnowsInspectionToolsByTheirNames) {
  // The tool's name must stand at the start, in any case. A digit, a dot, a hyphen or a space may
  // follow but no further letter: ida2 is one, idafree is not.
  for (const char* name : {"IDA64", "ida-free", "ida2", "x64dbg.exe", "Wireshark", "ghidra 11"}) {
    EXPECT_TRUE(integrity::is_inspection_tool(name)) << name;
  }
  for (const char* name : {"idafree", "idaho.exe", "wiresharks", "not-wireshark", ".exe", ""}) {
    EXPECT_FALSE(integrity::is_inspection_tool(name)) << name;
  }
}

}  // namespace
