/*
 * Asks platform::may_be_another_accounts about a file that exists, one that is missing and one
 * whose folder is missing too, in folders with different rights.
 */
#include "platform/accounts.h"

#include <gtest/gtest.h>

#include "private_folder.h"

namespace {

using std::filesystem::perms;

TEST(Accounts, TellWhereOthersMayHavePutAFile) {
  const PrivateFolder folder;
  const auto may_be_others = [&](const char* name, perms rights) {
    const auto place = folder.path() / name;
    put_file(place / "there", "");
    std::filesystem::permissions(place, rights);
    const auto ask = [&](const char* file) { return platform::may_be_another_accounts(place / file); };
    return std::string(ask("there") ? "there " : "") + (ask("gone") ? "gone " : "") +
           (ask("gone/with/folder") ? "folder" : "");
  };
  EXPECT_EQ(may_be_others("own", perms(0775)), "") << "a group may be the person's alone";
  EXPECT_EQ(may_be_others("shared", perms(0777)), "there gone folder") << "they can exchange files there";
  // The sticky bit keeps others from replacing a file that is there, but they can still create the
  // missing names.
  EXPECT_EQ(may_be_others("temporary", perms(01777)), "gone folder");
}

}  // namespace
