/*
 * Checks on real files that an opened HeldFolder stays the same folder whatever later takes its
 * name, and that links are followed only if their owner and their surroundings allow it. Paths
 * from at() lead through the held folder, and errors carry the system's errno. find_place and
 * make_place apply the same caution to the place of a file, and remove_exactly lets a callback
 * judge the file it has found before that file goes.
 */
#include "platform/held_folder.h"

#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "anothers_link.h"
#include "private_folder.h"

namespace {

namespace fs = std::filesystem;
using platform::HeldFolder, platform::LinksOf, platform::Removal;

// A file that cannot be read gives "none", so a failed comparison shows a text and no test may use
// "none" as content.
std::string content_of(const fs::path& path) { return files::read(path, 1000).value_or("none"); }

TEST(HeldFolder, StaysTheSameWhenALinkTakesItsPlace) {
  const PrivateFolder folder;
  put_file(folder.path() / "shared/file", "theirs");
  put_file(folder.path() / "mine/file", "mine");
  const auto held = HeldFolder::open(folder.path() / "shared", LinksOf::Anybody);
  ASSERT_TRUE(held.ok());
  // The held folder moves away and a link to "mine" takes its name. Whoever looked it up by name
  // again would now read, and below even remove, mine/file.
  fs::rename(folder.path() / "shared", folder.path() / "moved");
  fs::create_directory_symlink("mine", folder.path() / "shared");

  EXPECT_EQ(content_of(held->at("file")), "theirs");
  // The real path is where the folder is now, not the name it was opened by.
  EXPECT_EQ(held->real_path()->filename(), "moved");
  ASSERT_TRUE(files::remove(held->at("file")).ok());
  EXPECT_EQ(content_of(folder.path() / "mine/file"), "mine");
}

TEST(HeldFolder, FollowsOnlyWhoseLinksItShould) {
  const PrivateFolder folder;
  put_file(folder.path() / "real/file", "content");
  if (!put_anothers_link("real", folder.path() / "theirs") ||
      !put_anothers_link("real/file", folder.path() / "theirs-to-file"))
    GTEST_SKIP() << "only root can make another account's link";
  // Relative targets count from the folder that the link is in. "own-to-nothing" leads to a name
  // that does not exist in a folder that does, and "circle" leads to itself.
  const std::pair<fs::path, const char*> own_links[] = {{"real", "own"},
                                                        {folder.path() / "own", "own-to-own"},
                                                        {"theirs", "own-to-theirs"},
                                                        {"real/file", "own-to-file"},
                                                        {"real/nothing", "own-to-nothing"},
                                                        {"circle", "circle"}};
  for (const auto& [target, name] : own_links) fs::create_symlink(target, folder.path() / name);

  // The last one is walked as the system does it: own leads to real, ".." goes up from real, own
  // leads to real again and "." stays there.
  for (const char* name : {"own", "own-to-own", "own/../own/."}) {
    const auto held = HeldFolder::open(folder.path() / name, LinksOf::PersonAndRoot);
    ASSERT_TRUE(held.ok()) << name;
    EXPECT_EQ(content_of(held->at("file")), "content") << name;
  }
  // Every link of a chain counts: "own-to-theirs" belongs to the person, but it leads on to a link
  // that does not.
  for (const char* name : {"theirs", "own-to-theirs"}) {
    EXPECT_EQ(HeldFolder::open(folder.path() / name, LinksOf::PersonAndRoot).error().system_error, ELOOP);
    EXPECT_TRUE(HeldFolder::open(folder.path() / name, LinksOf::Anybody).ok()) << name;
  }
  EXPECT_EQ(HeldFolder::open(folder.path() / "circle", LinksOf::Anybody).error().system_error, ELOOP);
  EXPECT_EQ(HeldFolder::open(folder.path() / "own-to-file", LinksOf::Anybody).error().system_error, ENOTDIR);

  // The name is that of the file at the end of the links. That file may be missing, as "nothing"
  // is, but its folder may not, as "new" shows, and a slash after a file's name asks for a folder.
  EXPECT_EQ(platform::find_place(folder.path() / "own-to-file")->name, "file");
  EXPECT_EQ(platform::find_place(folder.path() / "own-to-nothing")->name, "nothing");
  EXPECT_EQ(platform::find_place(folder.path() / "theirs-to-file").error().system_error, ELOOP);
  EXPECT_EQ(platform::find_place(folder.path() / "new/file").error().system_error, ENOENT);
  EXPECT_EQ(platform::find_place(folder.path() / "real/file/").error().system_error, ENOTDIR);
  // The refusal must come before any folder is made, or "new" would appear in the folder behind
  // the other account's link.
  EXPECT_FALSE(platform::make_place(folder.path() / "theirs/new/file").ok());
  EXPECT_FALSE(fs::exists(folder.path() / "real/new"));
  EXPECT_TRUE(platform::make_place(folder.path() / "own/new/file").ok());
  EXPECT_TRUE(fs::is_directory(folder.path() / "real/new"));
}

TEST(HeldFolder, FollowsOwnLinksOnlyWhereNobodyElseCanMoveThem) {
  const PrivateFolder folder;
  put_file(folder.path() / "real/file", "");
  fs::create_directories(folder.path() / "place/deeper");
  fs::create_symlink(folder.path() / "real", folder.path() / "place/link");
  fs::create_symlink(folder.path() / "real", folder.path() / "place/deeper/link");
  // With 0777 any account can rename what is in "place" and put a link of the person's elsewhere.
  // The sticky bit in 01777 leaves that to the owners and root. "deeper" keeps its own mode, yet
  // its link is judged alike, since the whole folder could be moved out of "place".
  const struct {
    unsigned mode;
    bool is_followed;
  } cases[] = {{0755, true}, {0777, false}, {01777, true}};
  for (const auto& [mode, is_followed] : cases) {
    fs::permissions(folder.path() / "place", fs::perms(mode));
    for (const char* link : {"place/link", "place/deeper/link"})
      EXPECT_EQ(HeldFolder::open(folder.path() / link, LinksOf::PersonAndRoot).ok(), is_followed) << mode;
  }
}

TEST(RemoveExactly, LeavesWhatTookTheNameMeanwhile) {
  const PrivateFolder folder;
  const auto held = HeldFolder::open(folder.path(), LinksOf::Anybody);
  const fs::path file = put_file(folder.path() / "file", "old");
  const auto old_one = files::facts(file)->identity;
  const auto is_old = [&](const files::Facts& found) { return found.identity == old_one; };

  // The rename puts a file with another identity under the same name, as if it came between the
  // look and the removal.
  fs::rename(put_file(folder.path() / "new", "new"), file);
  EXPECT_EQ(platform::remove_exactly(*held, "file", "aside", is_old).value(), Removal::NotMeant);
  EXPECT_EQ(content_of(file), "new");

  // The callback runs while "new" lies under "aside". It fills the free name with "newest" and
  // then refuses, so "new" cannot go back without overwriting that file. It stays aside, and the
  // outcome is Displaced.
  const auto another_comes = [&](const files::Facts&) {
    put_file(file, "newest");
    return false;
  };
  EXPECT_EQ(platform::remove_exactly(*held, "file", "aside", another_comes).value(), Removal::Displaced);
  EXPECT_EQ(content_of(file), "newest");
  EXPECT_EQ(content_of(folder.path() / "aside"), "new");

  const auto is_any = [](const files::Facts&) { return true; };
  EXPECT_EQ(platform::remove_exactly(*held, "file", "aside2", is_any).value(), Removal::Removed);
  EXPECT_FALSE(fs::exists(file));
}

TEST(RemoveExactly, NeedsNoSecondName) {
  const PrivateFolder folder;
  const auto held = HeldFolder::open(folder.path(), LinksOf::Anybody);
  const fs::path file = put_file(folder.path() / "file", "content");
  put_file(folder.path() / "taken", "another");
  // Neither name can be used to move the file aside: 300 characters are more than the 255 that
  // Linux file systems usually allow, and "taken" belongs to a file that must survive. The
  // callback still has to decide.
  for (const std::string& aside : {std::string(300, 'x'), std::string("taken")}) {
    EXPECT_EQ(platform::remove_exactly(*held, "file", aside, [](const auto&) { return false; }).value(),
              Removal::NotMeant);
    EXPECT_EQ(content_of(file), "content");
    EXPECT_EQ(platform::remove_exactly(*held, "file", aside, [](const auto&) { return true; }).value(),
              Removal::Removed);
    EXPECT_FALSE(fs::exists(file));
    put_file(file, "content");
  }
  EXPECT_EQ(content_of(folder.path() / "taken"), "another");
}

}  // namespace
