/*
 * Checks that clearing a browser's cache follows the person's own link to a cache kept elsewhere,
 * but no link below it and none that belongs to another account. The fixture points HOME at a
 * private folder, and the tests put a link where the cache would be.
 */
#include "cleanup/browser_caches.h"

#include <gtest/gtest.h>

#include "anothers_link.h"
#include "private_folder.h"

namespace {

namespace fs = std::filesystem;

/// A home whose cache lies elsewhere, as people have it to spare their disk.
class BrowserCaches : public testing::Test {
 protected:
  BrowserCaches() {
    ::setenv("HOME", (folder_.path() / "home").c_str(), 1);
    fs::create_directories(cache_.parent_path());
  }
  ~BrowserCaches() override { ::setenv("HOME", home_.c_str(), 1); }
  static uint64_t clean() { return cleanup::clean_browser_cache("Mozilla Firefox", {}).files_removed; }
  // Takes the last entry of the scan, so it depends on the order in which the scan lists the
  // browsers.
  static bool is_found() { return cleanup::scan_browser_data({}).back().found; }

  // Members are set before the constructor's body changes HOME, so this holds the real value for
  // the destructor.
  const std::string home_ = std::getenv("HOME");
  const PrivateFolder folder_;
  const fs::path cache_ = folder_.path() / "home/.cache/mozilla/firefox";
  const fs::path letter_ = put_file(folder_.path() / "documents/letter", "dear");
};

TEST_F(BrowserCaches, AnOwnLinkLeadsToOneAndNoneIsFollowedBelow) {
  const fs::path page = put_file(folder_.path() / "elsewhere/1/page", "page");
  fs::create_directory_symlink(folder_.path() / "elsewhere", cache_);
  fs::create_directory_symlink(letter_.parent_path(), folder_.path() / "elsewhere/2");
  EXPECT_TRUE(is_found());
  // `page` is the one file removed. Following the link `elsewhere/2` would have made it 2 and cost
  // the letter.
  EXPECT_EQ(clean(), 1u);
  EXPECT_FALSE(fs::exists(page));
  EXPECT_TRUE(fs::exists(letter_));
}

TEST_F(BrowserCaches, AnothersLinkLeadsToNone) {
  // This first link is the person's own, but it leads on to one of another account, so the whole
  // chain must be checked.
  fs::create_directory_symlink(folder_.path() / "elsewhere", cache_);
  if (!put_anothers_link(letter_.parent_path(), folder_.path() / "elsewhere"))
    GTEST_SKIP() << "only root can make another account's link";
  EXPECT_FALSE(is_found());
  EXPECT_EQ(clean(), 0u);
  EXPECT_TRUE(fs::exists(letter_));
}

}  // namespace
