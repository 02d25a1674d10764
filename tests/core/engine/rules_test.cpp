/*
 * Checks how engine::RuleSet reads rules from JSON and matches them against a name and its
 * content. A test states just the members that matter; rule() wraps them into an object, rules()
 * parses a list of these, and found() turns the match into a short string that a table can hold.
 * expect_found() runs such a table with a new rule set for each row, so no row depends on another.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/rule_set.h"

namespace {

using engine::RuleSet;
using testing::ElementsAre;

// The members are pasted in unchecked, so they must be valid JSON without braces around them or a
// comma at the end.
std::string rule(const std::string& members, const std::string& name = "Found") {
  return R"({"name": ")" + name + R"(", "description": "d", "severity": "high", "threat_type": "t", )" +
         members + "}";
}

RuleSet rules(const std::string& objects) {
  return RuleSet(record::read<std::vector<engine::YaraRule>>("[" + objects + "]").value());
}

/// The ids of the patterns found, or "-" when no rule fired.
std::string found(const RuleSet& rules, std::string_view name, std::string_view content) {
  const auto match = rules.match(name, content);
  if (!match) return "-";
  std::string ids;
  for (const std::string& id : match->patterns) ids += (ids.empty() ? "" : " ") + id;
  return ids;
}

// Puts a zero byte after each character, which for ASCII is UTF-16 in little-endian order.
std::string wide(std::string_view ascii) {
  std::string bytes;
  for (const char c : ascii) bytes += {c, '\0'};
  return bytes;
}

struct Case {
  std::string rule;
  std::string content;
  std::string found;
  std::string name = "notes.txt";
};

// Each rule stands alone in its set here, so a "-" means that this very rule did not fire.
void expect_found(const std::vector<Case>& cases) {
  for (const Case& one : cases) {
    EXPECT_EQ(found(rules(rule(one.rule)), one.name, one.content), one.found)
        << one.rule << " in " << testing::PrintToString(one.content);
  }
}

std::string repeated(std::string_view text, int times) {
  std::string all;
  while (times-- > 0) all += text;
  return all;
}

// In the content just the ASCII letters lose their case, while the rule's text is lowered beyond
// ASCII. So "GRÖSSE" in a rule finds "GröSSE" but not a capital Ö. Wide text needs its own flag.
TEST(Rules, FindTextsWhateverTheirCase) {
  const std::string client = R"("strings": [{"id": "a", "value": "Net.WebClient"}])";
  const std::string umlaut = R"("strings": [{"id": "a", "value": "GRÖSSE"}])";
  expect_found({
      {client, "x net.WEBCLIENTx", "a"},
      {client, "Net.WebClien", "-"},
      {client, "", "-"},
      {client, wide("Net.WebClient"), "-"},
      {umlaut, "GröSSE", "a"},
      {umlaut, "GRÖSSE", "-"},
  });
}

TEST(Rules, FindWideTexts) {
  const std::string both = R"("strings": [{"id": "a", "value": "Tox", "wide": true}])";
  const std::string wide_only = R"("strings": [{"id": "a", "value": "Tox", "wide": true, "ascii": false}])";
  const std::string neither = R"("strings": [{"id": "a", "value": "Tox", "ascii": false}])";
  const std::string polish = R"("strings": [{"id": "a", "value": "Hasło", "wide": true}])";
  // Wide text is found at odd offsets too, as behind the "?". With "ascii" off and "wide" not set
  // nothing is left to find, except in a batch file, where the plain text still counts.
  expect_found({
      {both, "tox", "a"},
      {both, wide("TOX"), "a"},
      {both, "?" + wide("tox"), "a"},
      {wide_only, "tox", "-"},
      {wide_only, wide("tox"), "a"},
      {neither, "tox" + wide("tox"), "-"},
      {neither, "tox", "a", "a.BAT"},
      {polish, wide("has") + "\x42\x01" + wide("o"), "a"},  // half of this letter looks like a capital B
  });
}

TEST(Rules, FindWholeWords) {
  const std::string word = R"("strings": [{"id": "a", "value": "btc", "word": true}])";
  const std::string wide_word = R"("strings": [{"id": "a", "value": "btc", "word": true, "wide": true}])";
  // ASCII letters and digits continue a word; an underscore or a byte beyond ASCII ends it. A
  // failed place doesn't stop the search, so "(btc)" is found after "btcpay xbtc". In wide text
  // the neighbours are units of two bytes: "x\x01" is another letter than x, and a lone byte is no
  // unit. The literal is split because the b would otherwise be read as part of \xA4.
  expect_found({
      {word, "btc", "a"},
      {word, "btcpay xbtc 1btc btc2", "-"},
      {word, "btcpay xbtc (btc)", "a"},
      {word, "btcbtc", "-"},
      {word, "btc_", "a"},
      {word,
       "\xC3\xA4"
       "btc\xC3\xA4",
       "a"},
      {wide_word, wide("btc"), "a"},
      {wide_word, wide("btcpay xbtc"), "-"},
      {wide_word, wide("xbtc"), "-"},
      {wide_word, wide("btcpay btc"), "a"},
      {wide_word, "x\x01" + wide("btc") + "y\x01", "a"},
      {wide_word, "x" + wide("btc") + "y", "a"},
  });
}

TEST(Rules, FindBytesInTheRawContent) {
  const std::string program = "\"hex_patterns\": [{\"id\": \"h\", \"value\": \"4d\\n5A\\u00a0 90\"}]";
  expect_found({
      {program, "__MZ\x90", "h"},
      {program, "mz\x90", "-"},
      {program, "rem MZ\x90", "h", "a.bat"},
      {R"("hex_patterns": [{"id": "h", "value": "4D5"}, {"id": "i", "value": "4D ?? 00"}])", "M5", "-"},
      {R"("hex_patterns": [{"id": "h", "value": " "}])", "", "h"},
      {R"("hex_patterns": [{"id": "h", "value": "4D"}, {"id": "i", "value": "4"}], "condition": "all")", "M",
       "-"},
  });
}

TEST(Rules, HeedTheirCondition) {
  // The hex value 33 is the character "3", so these contents can meet it as text.
  const std::string patterns = R"("strings": [{"id": "a", "value": "one"}, {"id": "b", "value": "two"}],
                                  "hex_patterns": [{"id": "h", "value": "33"}], "condition": )";
  const std::string groups = R"("strings": [{"id": "a", "value": "one", "group": "g"},
      {"id": "b", "value": "two", "group": "g"}, {"id": "c", "value": "three", "group": "h"},
      {"id": "d", "value": "four"}], "condition": "all_groups")";
  const std::string telltale =
      R"("strings": [{"id": "a", "value": "one"}, {"id": "b", "value": "two", "telltale": true}])";
  // The ids come in the rule's order, not the content's. "ALL" is not "all" and fires on a single
  // pattern. "all_groups" wants one pattern from every group: "two three" serves g and h, "one two
  // four" misses h, and without groups it can't fire. A telltale pattern must be among those
  // found. A rule without patterns doesn't fire.
  expect_found({
      {patterns + R"("any")", "two", "b"},
      {patterns + R"("2 of them")", "3 two", "b h"},
      {patterns + R"("ALL")", "two", "b"},
      {patterns + R"("all")", "two one", "-"},
      {patterns + R"("all")", "3 two one", "a b h"},
      {patterns + R"("all_groups")", "3 two one", "-"},
      {groups, "one two four", "-"},
      {groups, "two three", "b c"},
      {telltale, "one", "-"},
      {telltale, "one two", "a b"},
      {R"("condition": "all")", "", "-"},
  });
}

TEST(Rules, KeepTheirLimits) {
  // An empty text is found in any content, so the limit added after it decides alone.
  const std::string any_content = R"("strings": [{"id": "a", "value": ""}], )";
  const std::string seldom = any_content + R"("at_most": {"value": "aA", "times": 10})";
  // The size limit is inclusive. Extensions are compared without case, are written without a dot,
  // and "" means none. Occurrences for "at_most" don't overlap: "aaa" counts once, so ten of them
  // pass and one more "Aa" makes eleven. Wide ones count as well: nine plain and two in
  // wide("aaaa") are eleven too. An empty value sets no limit.
  expect_found({
      {any_content + R"("max_file_size": 3)", "abc", "a"},
      {any_content + R"("max_file_size": 3)", "abcd", "-"},
      {any_content + R"("target_extensions": ["Ps1"])", "", "a", "/a.b/X.pS1"},
      {any_content + R"("target_extensions": ["ps1"])", "", "-", "/a.ps1/X"},
      {any_content + R"("target_extensions": ["ps1"])", "", "-", ".ps1"},
      {any_content + R"("target_extensions": [".ps1"])", "", "-", "X.ps1"},
      {any_content + R"("target_extensions": [""])", "", "a", "X"},
      {seldom, repeated("aaa ", 10), "a"},
      {seldom, repeated("aaa ", 10) + "Aa", "-"},
      {seldom, repeated("aa", 10) + "a", "a"},
      {seldom, repeated("aa ", 9) + wide("aaaa"), "-"},
      {any_content + R"("at_most": {"value": "", "times": 0})", "abc", "a"},
      {R"("strings": [{"id": "a", "value": "", "word": true}])", "abc", "-"},
  });
}

TEST(Rules, TheFirstThatFiresIsReported) {
  // The second and third rule both fit the text, so the order in the list settles which is
  // reported.
  const RuleSet three = rules(rule(R"("strings": [{"id": "a", "value": "missing"}])", "First") + "," +
                              rule(R"("strings": [{"id": "b", "value": "text"}])", "Second") + "," +
                              rule(R"("strings": [{"id": "c", "value": "text"}])", "Third"));
  const auto match = three.match("a", "some text");
  ASSERT_TRUE(match);
  EXPECT_EQ(match->name, "Second");
  EXPECT_EQ(match->severity, "high");
  EXPECT_THAT(match->patterns, ElementsAre("b"));
}

TEST(Rules, AdmitOnlyFilesThatOneCouldFireOn) {
  // The first rule takes any name up to 1024 bytes, the second just "vbs" files but of any size.
  // The third has no patterns and must not count; if it did, "a" with 1025 bytes would be
  // admitted.
  const RuleSet some =
      rules(rule(R"("strings": [{"id": "a", "value": "x"}], "max_file_size": 1024)") + "," +
            rule(R"("hex_patterns": [{"id": "a", "value": "00"}], "target_extensions": ["vbs"])") + "," +
            rule(R"("condition": "any")"));
  EXPECT_TRUE(some.admits("a", 1024));
  EXPECT_FALSE(some.admits("a", 1025));
  EXPECT_TRUE(some.admits("a.VBS", 1025));
  EXPECT_FALSE(rules("").admits("a", 1));
}

}  // namespace
