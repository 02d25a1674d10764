/*
 * Checks that a pasted path loses outer white space, Unicode spaces included, then one matching
 * pair of quotes and the white space within, while unpaired or differing quotes stay.
 */
#include "base/text.h"

#include <gtest/gtest.h>

namespace {

TEST(Text, CleansAPastedPath) {
  const struct {
    const char* pasted;
    const char* path;
  } cases[] = {
      {"\u3000 /home/a b/c \r\n", "/home/a b/c"},
      {"\" /home/a b/c\u00A0\" ", "/home/a b/c"},
      {"'/it's mine'", "/it's mine"},
      {"\"'/a'\"", "'/a'"},  // one pair alone
      {" '/a\" ", "'/a\""},
      {"/a\"", "/a\""},
      {"'", "'"},
      {"''", ""},
      {"\" \"", ""},
      {" \t", ""},
      {"", ""},
  };
  for (const auto& [pasted, path] : cases) EXPECT_EQ(text::clean_pasted_path(pasted), path) << pasted;
}

}  // namespace
