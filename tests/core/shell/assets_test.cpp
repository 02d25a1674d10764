/*
 * Serves a small table of compressed files and compares what comes out with the known text and
 * type. The table also holds two damaged entries, so that the same `serve` can be seen to fail.
 */
#include "shell/assets.h"

#include <gtest/gtest.h>

namespace {

using namespace std::literals;

constexpr std::string_view kIndex = "\x0b\x05\x80<p>Quelvane\x03"sv;
constexpr std::string_view k200000Letters = "\x5b\x3f\x0d\x83\x5f\x02\x2f\x1e\x0b\x04\xf2\x09\x06\x00"sv;

// "/cut.css" holds only the first nine bytes of the index page, "/longer.css" all of it and four
// bytes more; both must fail.
const shell::Assets kAssets = {{"/index.html", kIndex},
                               {"/assets/main-Ab1.js", k200000Letters},
                               {"/cut.css", kIndex.substr(0, 9)},
                               {"/longer.css", "\x0b\x05\x80<p>Quelvane\x03more"sv}};

TEST(Assets, ServesFilesWithTheirTypeAndTheIndexPageForTheRest) {
  const auto script = shell::serve(kAssets, "/assets/main-Ab1.js");
  EXPECT_EQ(script->type, "text/javascript; charset=utf-8");
  EXPECT_EQ(script->content, std::string(200000, 'x'));

  // Only the first path is in the table; "/assets/main-Ab2.js" misses its neighbour by one digit
  // and still gets the page.
  for (const std::string path :
       {"/index.html", "/", "", "/threat/4711", "/assets/main-Ab2.js", "/../index.html"}) {
    const auto page = shell::serve(kAssets, path);
    ASSERT_TRUE(page.ok()) << path;
    EXPECT_EQ(page->type, "text/html; charset=utf-8") << path;
    EXPECT_EQ(page->content, "<p>Quelvane") << path;
  }
}

TEST(Assets, DamagedFilesAreErrors) {
  for (const std::string path : {"/cut.css", "/longer.css"})
    EXPECT_FALSE(shell::serve(kAssets, path).ok()) << path;
  EXPECT_FALSE(shell::serve({}, "/").ok());
}

}  // namespace
