/*
 * Checks the searches for large files and for duplicates, and the rules that decide which of the
 * files found may be deleted. The fixture builds a small tree in a private folder, and the tests
 * compare results by their paths relative to it. Searches report their progress to a callback on
 * the way, which the tests use to stop a search or change files at a chosen phase. The later tests
 * take listed files, change some of them on disk and check that only what is still as listed can
 * go.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/fsuid.h>
#include <sys/stat.h>

#include "base/hasher.h"
#include "cleanup/deletion.h"
#include "cleanup/large_files.h"
#include "cleanup/search_roots.h"
#include "private_folder.h"

namespace {

using namespace std::chrono_literals;
using namespace cleanup;
using std::filesystem::path;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::size_t kLarge = 100 * 1024;

class FileSearch : public testing::Test {
 protected:
  // Sets the time of modification as well, `age` hours before `long_ago_`, so a greater `age`
  // means an older file. Writing the same name again with the same age leaves the time as it was.
  path put(const path& name, const std::string& content, int age = 0) {
    const path file = put_file(top_ / name, content);
    files::set_modified(*files::open_regular(file), long_ago_ - std::chrono::hours(age)).value();
    return file;
  }
  // `top_ / "kept"` is protected in every search that uses these terms, whether or not a test
  // creates it.
  SearchTerms terms(std::function<void(const Progress&)> tell = [](const auto&) {}) {
    return {recycle::Protected({top_ / "kept"}), stop_.get_token(), std::move(tell)};
  }
  std::vector<std::string> names(const std::vector<FoundFile>& files) {
    std::vector<std::string> found;
    for (const FoundFile& file : files) found.push_back(path(file.path).lexically_relative(top_));
    return found;
  }
  std::vector<std::vector<std::string>> groups(const Duplicates& found) {
    std::vector<std::vector<std::string>> all;
    for (const DuplicateGroup& group : found.groups) all.push_back(names(group.files));
    return all;
  }

  // Not below the project: where that lies in a folder of our name, no search looks at anything.
  const PrivateFolder folder_{"/var/tmp"};
  const path top_ = folder_.path() / "home";
  const times::Time long_ago_ = times::now() - 1000h;
  std::stop_source stop_;
};

TEST_F(FileSearch, ListsTheLargestFilesAndCountsTheRest) {
  put("b", "12345");
  put("a", "12345");
  put("c/.hidden", "123456789");
  put("small", "1234");
  put("kept/large", "1234567890");
  std::filesystem::create_symlink(top_ / "c", top_ / "link");
  // Files of at least 5 bytes count, and the two largest are listed. `c/.hidden` has 9 bytes, `a`
  // and `b` have 5, so one is left over for `more`. `kept/large` would be the largest but is
  // protected.
  const LargeFiles found = large_files_up_to(top_, 5, 2, terms());
  EXPECT_THAT(names(found.files), ElementsAre("c/.hidden", "b"));
  EXPECT_EQ(record::write(found.counts), R"({"looked_at":4,"not_read":0,"left_out":1})");
  EXPECT_EQ(found.more, 1u);
  EXPECT_FALSE(found.stopped);

  // A root that is missing counts as not read. A root that is a file, a link or a protected folder
  // counts as left out, and nothing below it is looked at.
  const struct {
    path root;
    Counts counts;
  } kNotSearched[] = {{"missing", {0, 1, 0}}, {"b", {0, 0, 1}}, {"link", {0, 0, 1}}, {"kept", {0, 0, 1}}};
  for (const auto& [root, counts] : kNotSearched) {
    EXPECT_EQ(record::write(large_files_up_to(top_ / root, 1, 2, terms()).counts), record::write(counts))
        << root;
  }
}

TEST_F(FileSearch, GivesWhatItFoundWhenStopped) {
  put("large", "12345");
  put("a/larger", "123456");
  put("b/largest", "1234567");
  // The stop request comes while `a` is being reported. Its file is still listed, but the search
  // never gets to `b`, which holds the largest.
  const auto stop_in_a = [&](const Progress& progress) {
    if (progress.folder == top_ / "a") stop_.request_stop();
  };
  const LargeFiles found = large_files_up_to(top_, 1, 9, terms(stop_in_a));
  EXPECT_TRUE(found.stopped);
  EXPECT_THAT(names(found.files), ElementsAre("a/larger", "large"));
}

TEST_F(FileSearch, LeavesOutWhatLiesOnNoDisk) {
  // Everything directly under `/` except `/proc` is protected, which keeps the search off the real
  // disks. `/proc` is then passed over for what it is, so `/` is the only folder reported.
  std::vector<std::string> all_but_proc, seen;
  for (const auto& entry : std::filesystem::directory_iterator("/")) {
    if (entry.path() != "/proc") all_but_proc.push_back(entry.path());
  }
  const auto see = [&](const Progress& progress) { seen.push_back(progress.folder); };
  large_files_up_to("/", 1, 9, {recycle::Protected(all_but_proc), {}, see});
  EXPECT_THAT(seen, ElementsAre("/"));
}

TEST_F(FileSearch, FindsWhatIsReallyTheSame) {
  // Three true copies and two near copies have the same size of 204,800 bytes. The near copies
  // differ in one byte, at the very end or the very start, so neither size nor a look at one end
  // is enough.
  const std::string film(2 * kLarge, 'f');
  std::string other_end = film, other_start = film;
  other_end.back() = other_start.front() = 'x';
  put("Movies/film", film, 1);
  put("Desktop/film", film, 3);
  put("Desktop/to send/film", film, 2);
  put("near-copies/end", other_end);
  put("near-copies/start", other_start);
  put("pictures/a", std::string(kLarge, 'p'), 5);
  put("pictures/another", std::string(kLarge, 'p'), 5);
  put("small/a", "1234", 2);
  put("small/b", "1234", 1);
  // Two names of one file are no duplicates: deleting one of them would free no space.
  std::filesystem::create_hard_link(put("linked", std::string(kLarge + 1, 'l')), top_ / "linked too");
  std::filesystem::create_symlink(top_ / "linked", top_ / "link");
  // Opening a pipe to read waits until somebody writes, so a search that opened it would hang.
  ASSERT_EQ(::mkfifo((top_ / "pipe").c_str(), 0600), 0);

  std::vector<Phase> phases;
  Progress last;
  // `Movies` lies within the first root and is dropped as a root of its own. Otherwise its film
  // would be met twice.
  const Duplicates found = duplicates({top_, top_ / "Movies"}, 1, terms([&](const Progress& progress) {
                                        if (phases.empty() || phases.back() != progress.phase)
                                          phases.push_back(progress.phase);
                                        last = progress;
                                      }));
  // The oldest copy comes first in its group: the films are 3, 2 and 1 hours older than
  // `long_ago_`. The tie in `pictures` falls in the order of the paths.
  EXPECT_THAT(groups(found),
              ElementsAre(ElementsAre("Desktop/film", "Desktop/to send/film", "Movies/film"),
                          ElementsAre("pictures/a", "pictures/another"), ElementsAre("small/a", "small/b")));
  // A large group is named by its size and the first 16 hex digits of its SHA-256, a small one by
  // its size and the id of its first file.
  EXPECT_EQ(found.groups[0].id, "204800-" + hasher::sha256_bytes(film).substr(0, 16));
  EXPECT_EQ(found.groups[2].id, "4-" + found.groups[2].files[0].id);
  EXPECT_EQ(record::write(found.counts), R"({"looked_at":11,"not_read":0,"left_out":1})");
  EXPECT_THAT(found.roots, ElementsAre(top_.native()));
  EXPECT_THAT(phases, ElementsAre(Phase::Looking, Phase::Comparing, Phase::Reading));
  EXPECT_EQ(last.bytes_done, last.bytes_total);
  // Four of the five film-sized files are read whole, as one near copy was told apart before, and
  // so are both pictures: 4 * 204,800 + 2 * 102,400 = 1,024,000 bytes. The small files add nothing
  // to this phase.
  EXPECT_EQ(last.bytes_total, 4 * film.size() + 2 * kLarge);
}

TEST_F(FileSearch, LeavesOutWhatChangesMeanwhile) {
  const std::string film(2 * kLarge, 'f');
  const std::string small(2000, 's');
  const auto make_pair = [&](const path& name, const std::string& content) {
    put(name / "a", content);
    put(name / "b", content);
  };
  // Each pair ends in its own name, so pairs of equal length, such as `becomes a pipe` and
  // `becomes a link`, don't form one group. The pairs under `small` repeat the cases for files
  // that aren't read in the last phase.
  for (const char* name : {"grows", "vanishes", "becomes a pipe", "becomes a link", "changes late"}) {
    make_pair(name, film + name);
    make_pair("small" / path(name), small + name);
  }
  make_pair("stays", film);

  const auto change = [&](const path& top) {
    std::ofstream(top / "grows/a", std::ios::app) << "more";
    for (const char* name : {"vanishes", "becomes a pipe", "becomes a link"})
      std::filesystem::remove(top / name / "a");
    ASSERT_EQ(::mkfifo((top / "becomes a pipe/a").c_str(), 0600), 0);
    std::filesystem::create_symlink(top / "becomes a link/b", top / "becomes a link/a");
  };
  bool changed = false, changed_late = false;
  const Duplicates found =
      duplicates({top_}, 1, terms([&](const Progress& progress) {
                   // By this phase the files have been listed. The callback runs many times, and
                   // `std::exchange` lets the change happen only on the first call.
                   if (progress.phase == Phase::Comparing && !std::exchange(changed, true)) {
                     change(top_);
                     change(top_ / "small");
                     // The capitals keep the length, and `put` sets the same time again, so
                     // neither size nor time of modification gives the change away.
                     put("small/changes late/a", small + "CHANGES LATE");
                   }
                   if (progress.phase == Phase::Reading && !std::exchange(changed_late, true))
                     put("changes late/a", film + "CHANGES LATE");
                 }));
  EXPECT_THAT(groups(found), ElementsAre(ElementsAre("stays/a", "stays/b")));
}

TEST_F(FileSearch, PassesOverWhatMayNotBeRead) {
  ::chmod(folder_.path().c_str(), 0755);
  const auto make = [&](const path& name, uint32_t mode) { ::chmod(put(name, "1234").c_str(), mode); };
  make("a", 0644);
  make("b", 0644);
  make("secret", 0600);
  make("locked/c", 0644);
  ::chmod((top_ / "locked").c_str(), 0700);
  // Nobody keeps root from reading, so this thread is somebody else for a moment.
  ::setfsuid(65534);
  // setfsuid reports no failure, so opening a file that only its owner may read shows whether the
  // change of user took effect.
  const bool is_another = !files::open_regular(top_ / "secret").ok();
  const Duplicates found = duplicates({top_}, 1, terms());
  ::setfsuid(::geteuid());
  // Checked only after the thread has its own user back, so that leaving the test early can't keep
  // the other one.
  if (!is_another) GTEST_SKIP() << "this account can't become another";
  EXPECT_THAT(groups(found), ElementsAre(ElementsAre("a", "b")));
  EXPECT_EQ(found.counts.not_read, 1u);
}

TEST_F(FileSearch, GivesNoGroupsWhenStopped) {
  put("a", "1234");
  put("b", "1234");
  const Duplicates found = duplicates({top_}, 1, terms([&](const Progress& progress) {
                                        if (progress.phase == Phase::Comparing) stop_.request_stop();
                                      }));
  // Unlike the search for large files, a stopped one gives no groups at all, though both files had
  // been looked at.
  EXPECT_TRUE(found.stopped);
  EXPECT_EQ(found.counts.looked_at, 2u);
  EXPECT_THAT(found.groups, IsEmpty());
}

TEST(FoundFile, HasAnIdOfItsOwn) {
  std::set<std::string> ids;
  // Two names differ only in case, and two only in a byte that is not valid UTF-8. An id made from
  // cleaned-up text could give the last two the same one.
  for (const char* name : {"/a.iso", "/A.iso", "/\xff.iso", "/\xfe.iso"}) {
    ids.insert(FoundFile::make(name, 1, {}).id);
  }
  EXPECT_EQ(ids.size(), 4u);
}

TEST(SearchRoots, AreOutermost) {
  const struct {
    // What stays keeps its order and its first spelling, trailing slash included. Case is ignored,
    // but `/Users/ab` is not inside `/Users/a`, because whole path components are compared.
    std::vector<path> given, kept;
  } kCases[] = {{{"/Users/a", "/Users/a/Documents"}, {"/Users/a"}},
                {{"/Users/a/Documents", "/Users/b", "/Users/a"}, {"/Users/b", "/Users/a"}},
                {{"/Users/A/", "/users/a"}, {"/Users/A/"}},
                {{"/Users/a", "/Users/ab"}, {"/Users/a", "/Users/ab"}},
                {{"/home", "/"}, {"/"}}};
  for (const auto& [given, kept] : kCases) EXPECT_EQ(outermost(given), kept);
}

TEST_F(FileSearch, OneCopyAlwaysStaysAsItWasListed) {
  const auto listed = [&](const path& name) { return FoundFile::make(put(name, "1234"), 4, long_ago_); };
  const DuplicateGroup group{.files = {listed("a"), listed("b"), listed("c")}};
  const std::string a = group.files[0].id, b = group.files[1].id, c = group.files[2].id;
  constexpr const char* kAllChosen = "Every copy was chosen: one is always kept.";
  constexpr const char* kChanged =
      "The copy kept is no longer as it was listed, so the others were kept too. Look again first.";
  // Deleting needs at least one copy that was not chosen and is still as listed. With `c` chosen
  // and `a` changed, `b` vouches for the group and `c` may go; with `b` changed too, nothing may.
  // Ids from elsewhere are ignored, and what goes follows the order of the group, not of the
  // choice.
  const struct {
    std::set<std::string> chosen;
    std::vector<std::string> changed, going;
    std::string why;
  } kCases[] = {{{}, {}, {}, ""},
                {{"another"}, {"a", "b", "c"}, {}, ""},
                {{b, a}, {}, {"a", "b"}, ""},
                {{a, b, c}, {}, {}, kAllChosen},
                {{a, b}, {"c"}, {}, kChanged},
                {{c}, {"a"}, {"c"}, ""},
                {{c}, {"a", "b"}, {}, kChanged}};
  for (const auto& [chosen, changed, going, why] : kCases) {
    for (const char* name : {"a", "b", "c"}) put(name, "1234");
    // The new content is also 4 bytes long, so it is the time, one hour earlier, that shows the
    // change.
    for (const std::string& name : changed) put(name, "5678", 1);
    auto others = others_to_delete(group, chosen);
    EXPECT_EQ(others.ok() ? "" : others.error().message, why);
    EXPECT_EQ(names(std::move(others).value_or({})), going);
  }

  put("c", "5678", 1);
  // The only copy not chosen has changed, so `a` and `b` are refused one by one. `gone` belongs to
  // no group and comes last, and the second group, of which nothing was chosen, adds nothing.
  const Plan plan = plan_duplicates({"gone", b, a}, {group, {.files = {listed("d"), listed("e")}}});
  EXPECT_THAT(plan.files, IsEmpty());
  std::vector<std::string> refused;
  for (const NotDeleted& each : plan.refused) refused.push_back(each.id + " " + each.why);
  EXPECT_THAT(refused, ElementsAre(a + " " + kChanged, b + " " + kChanged,
                                   "gone It is no longer on the list. Look again first."));
}

TEST_F(FileSearch, AFileIsDeletableOnlyAsItWasListed) {
  // A path that begins with a drive's letter lies in the working folder here.
  const path before = std::filesystem::current_path();
  put("C:/file", "1234");
  // `put` wrote the file below `top_`, so the relative path `C:/file` finds it only from there.
  std::filesystem::current_path(top_);
  const FoundFile file = FoundFile::make("C:/file", 4, long_ago_);
  const auto why = [&](const FoundFile& of, const recycle::Protected& kept = recycle::Protected({})) {
    const Result<> allowed = deletable(of, kept);
    return allowed.ok() ? "" : allowed.error().message;
  };
  EXPECT_EQ(why(file), "");
  // This is the same file, but its full path doesn't begin with a drive's letter, and the path is
  // what is judged.
  EXPECT_EQ(why(FoundFile::make(top_ / "C:/file", 4, long_ago_)),
            "Only a file on this computer's own drives is deleted from here.");
  EXPECT_EQ(why(file, recycle::Protected({"C:/file"})),
            "Files in Windows, Program Files and Quelvane's own folders are not deleted from here.");
  put("C:/file", "5678", 1);
  EXPECT_EQ(why(file), "It changed since it was listed, so it was not deleted. Look again first.");
  std::filesystem::remove("C:/file");
  EXPECT_EQ(why(file), "It is no longer there.");
  // The working folder belongs to the whole process, and this one is inside the test's private
  // folder, so it is put back for the tests that follow.
  std::filesystem::current_path(before);
}

}  // namespace
