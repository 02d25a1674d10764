/*
 * Takes an update along its whole path: asking the feed, downloading, checking the signature,
 * trying the new program and putting it in the place of the running one. A small local server
 * plays the feed and the download, and a key made for the test signs the releases. The lower
 * fixture replaces files without a signature; the upper one adds server, key and updater. After
 * nearly every attempt the tests look at the same two things: the program in place is whole, the
 * old or the new one, and no other file is left beside it. Some tests fork, interrupt or kill a
 * replacement to reach the moments between its steps.
 */
#include "updates/signed_updater.h"

#include <csignal>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <sys/mount.h>

#include "apart.h"
#include "file_steps.h"
#include "maker.h"
#include "number_from.h"
#include "private_folder.h"
#include "small_server.h"
#include "soon.h"
#include "updates/put_in_place.h"
#include "updates/version_order.h"
#include "without_privileges.h"

namespace {

using namespace std::chrono_literals;
using namespace testing;
using namespace updates;

/// A program that runs, and a few megabytes of what makes it large.
std::string program(const std::string& name, std::size_t size = 1 << 20) {
  // The shell exits in its second line, and everything after that is one comment, so the size
  // doesn't change what the program does.
  return "#!/bin/sh\nexit 0\n# " + name + std::string(size, 'x');
}

/// A running program that can be replaced.
class ReplacedProgram : public Test {
 protected:
  /// Without looking at the signature.
  Result<> put(const std::string& bytes) {
    // The identity is read at the time of the call, so this replaces whatever is there now. The
    // updater in the tests below holds on to the program it began with instead.
    return put_in_place(running_, files::facts(running_).value().identity, bytes);
  }
  std::string running() { return files::read(running_, 64 << 20).value(); }
  // Counts the program too: 1 means that nothing is left over.
  std::size_t files_beside() {
    return static_cast<std::size_t>(std::distance(std::filesystem::directory_iterator(place_), {}));
  }

  PrivateFolder folder_;
  // The order of these members matters, as the last one is written from the two before it.
  const std::filesystem::path place_ = folder_.path() / "place";
  const std::string old_ = program("old");
  const std::filesystem::path running_ = put_program(place_ / "quelvane", old_);
};

/// The same with a feed that offers one release.
class SignedUpdaterTest : public ReplacedProgram {
 protected:
  Release release(const std::string& bytes, const std::string& signature,
                  const std::string& version = "1.5.0") {
    // The server gives out the bytes of the latest call, whichever release is asked for
    // afterwards.
    program_ = SmallServer::ok(bytes);
    return {.version = version, .url = server_.url("/program"), .signature = signature};
  }
  /// As the program does it: first the download, then the install.
  Result<> update(const Release& release) {
    // A failed download leaves the function here, so nothing is installed.
    const Program fetched =
        TRY(updater_.download(release, [&](int percent) { percents_.push_back(percent); }));
    return updater_.install(release, *fetched);
  }

  Maker maker_{folder_.path() / "maker"};
  // Both answers are declared before the server, whose handler reads them. They exist before it
  // starts and outlast it.
  std::string feed_ = "HTTP/1.1 204 No Content\r\n\r\n";
  std::string program_;
  SmallServer server_{
      [this](const std::string& request) { return request.starts_with("GET /program") ? program_ : feed_; }};
  api::http::Client http_{"Test", {}};
  SignedUpdater updater_{
      {.address = server_.url("/{{target}}/{{arch}}/{{current_version}}?b={{bundle_type}}"),
       .public_key = maker_.public_key(),
       .running_version = "1.4.0",
       .program = running_},
      http_};
  std::vector<int> percents_;
};

TEST(VersionOrder, ComparesThreeNumbers) {
  for (const auto& [newer, older] :
       {std::pair("1.10.0", "1.9.9"), {"2.0.0", "1.99.99"}, {"1.2.4", "1.2.3.9"}}) {
    EXPECT_TRUE(is_newer(newer, older)) << newer;
    EXPECT_FALSE(is_newer(older, newer)) << newer;
  }
  // Neither side is newer in any of these. The first three come to the same three numbers; the
  // others can't be read as a version, the last because its number is too large, and such a
  // version is no update in either direction.
  for (const auto& [a, b] : {std::pair("1.2.3-beta.1", "1.2.3"),
                             {"1.2.3+7", "1.2.3"},
                             {"01.2.3", "1.2.3"},
                             {"v1.2.4", "1.2.3"},
                             {"1.3", "1.2.3"},
                             {"1..4", "1.2.3"},
                             {"", "1.2.3"},
                             {"1.2.-4", "1.2.3"},
                             {"1.2.99999999999999999999", "1.2.3"}}) {
    EXPECT_FALSE(is_newer(a, b)) << a;
    EXPECT_FALSE(is_newer(b, a)) << a;
  }
}

TEST_F(SignedUpdaterTest, TheFeedHearsWhoAsksAndOffersOnlyWhatIsNewer) {
  const auto ask = [&] { return updater_.ask("the-id", 60s); };
  EXPECT_FALSE(ask().value());
  // The placeholders of the feed's address are filled in, and the id goes into a header.
  EXPECT_THAT(server_.requests().front(), AllOf(StartsWith("GET /darwin/x86_64/1.4.0?b=executable HTTP"),
                                                HasSubstr("X-Install-Id: the-id\r\n")));
  const auto offer = [&](const std::string& version) {
    // The date is a number here, and the offer is read nonetheless.
    feed_ = SmallServer::ok(R"({"version":")" + version + R"(","pub_date":7,"url":"u","signature":"s"})");
    return ask().value();
  };
  EXPECT_EQ(offer("1.5.0")->version, "1.5.0");
  EXPECT_FALSE(offer("1.4.0"));
  EXPECT_FALSE(offer("1.3.9"));

  feed_ = SmallServer::ok("<html>Welcome to our hotel</html>");
  // A page from a network's login is an answer, though a useless one. Its error has another kind
  // than that of a request that gets no answer in time, as at the end of this test.
  EXPECT_NE(ask().error().kind, error::Kind::Io);
  feed_ = SmallServer::ok("");
  EXPECT_EQ(ask().error().message, "the answer is empty") << "only 204 says that there is none";
  feed_ = SmallServer::ok("busy", "503 Service Unavailable");
  EXPECT_THAT(ask().error().message, HasSubstr("503"));
  // The server has nothing to send now, so the request runs into its limit of one second.
  feed_ = "";
  const AppError late = updater_.ask({}, 1s).error();
  EXPECT_EQ(late.kind, error::Kind::Io);
  EXPECT_EQ(late.message, "it was not done within 1 seconds");
}

TEST_F(SignedUpdaterTest, ASignedVersionTakesThePlaceOfTheRunningOne) {
  const std::string fresh = program("new");
  // The old program has the setuid bit. The new one gets 0755, so the bit isn't handed on.
  std::filesystem::permissions(running_, std::filesystem::perms(04755));
  ASSERT_TRUE(update(release(fresh, maker_.sign(fresh, "Quelvane 1.5.0"))).ok());
  EXPECT_EQ(running(), fresh);
  EXPECT_EQ(files::facts(running_)->mode, 0755u);
  EXPECT_EQ(files_beside(), 1u);
  // Sorting must not change the list, so the percentages never fall, and 100 is among them.
  EXPECT_THAT(percents_, AllOf(Not(IsEmpty()), Contains(100), WhenSorted(ElementsAreArray(percents_))));
  EXPECT_THAT(server_.requests().back(), Not(HasSubstr("X-Install-Id")));
}

TEST_F(SignedUpdaterTest, NothingElseGoesIn) {
  const std::string fresh = program("new");
  const std::string good = maker_.sign(fresh, "Quelvane 1.5.0");
  std::string flipped = fresh;
  // Changes one bit among the filling. The program would still run, so the signature alone can
  // tell.
  flipped[1000] ^= 1;
  std::string other_comment = base64::decode(good).value();
  // The comment is readable text inside the signature. The new one has the same 14 characters in
  // length, so nothing else moves.
  other_comment.replace(other_comment.find("Quelvane 1.5.0"), 14, "Quelvane 1.6.0");
  std::string lacks_library = files::read("/bin/true", 1 << 20).value();
  // The name keeps its length, so the rest of the binary stays in place, but the loader finds no
  // such library. The file gets a good signature further down, which leaves it to the trial run to
  // refuse it.
  lacks_library.replace(lacks_library.find("libc.so.6"), 9, "libc.so.9");
  const Maker stranger(folder_.path() / "stranger");

  struct Case {
    std::string what;
    Release release;
    std::string why;
    std::string answer;
  };
  std::vector<Case> cases;
  const auto add = [&](std::string what, const Release& release, std::string why) {
    // The release is made before this is called, so program_ already holds the answer that belongs
    // to it. It is copied, as the next release overwrites it.
    cases.push_back({std::move(what), release, std::move(why), program_});
  };
  add("a flipped byte", release(flipped, good), "the signature is not that of the file");
  add("another key", release(fresh, stranger.sign(fresh, "Quelvane 1.5.0")),
      "another key made the signature");
  add("another file's signature", release(fresh, maker_.sign(old_, "Quelvane 1.5.0")),
      "the signature is not that of the file");
  // The feed offers 1.6.0 as well, so the comment and the offer agree, and only the signature over
  // the comment gives the change away.
  add("a changed comment", release(fresh, base64::encode(other_comment), "1.6.0"),
      "the signature's comment was changed");
  // The feed claims 1.5.0 for a file signed as 1.3.0, so the two disagree. In the next case both
  // say 1.3.0, and it is refused for being older than the running 1.4.0.
  add("an old version under a new number", release(fresh, maker_.sign(fresh, "Quelvane 1.3.0")),
      "the signature is that of \"Quelvane 1.3.0\"");
  add("an old version", release(fresh, maker_.sign(fresh, "Quelvane 1.3.0"), "1.3.0"),
      "version 1.3.0 is not newer");
  add("no signature", release(fresh, ""), "the signature can't be read");
  add("a program that lacks a library", release(lacks_library, maker_.sign(lacks_library, "Quelvane 1.5.0")),
      "The new version does not run on this computer, so it was not installed.");
  add("a cut connection", release(fresh, good), "the answer did not come whole");
  // Announces the full length, sends half and closes.
  cases.back().answer =
      "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + std::to_string(fresh.size()) + "\r\n\r\n" +
      fresh.substr(0, fresh.size() / 2);
  add("a wrong address", release(fresh, good), "404 Not Found");
  cases.back().answer = SmallServer::ok("", "404 Not Found");

  for (const Case& each : cases) {
    program_ = each.answer;
    const Result<> updated = update(each.release);
    EXPECT_THAT(updated.ok() ? "" : updated.error().message, HasSubstr(each.why)) << each.what;
    EXPECT_TRUE(running() == old_) << each.what;
    EXPECT_EQ(files_beside(), 1u) << each.what;
  }
}

/// A feed's thread could hold the memory's lock while this process is copied.
TEST_F(ReplacedProgram, AFullDiskAndAFolderThatIsReadOnlyLeaveTheProgramAsItIs) {
  // The mounts are made in a process of their own. Its exit number tells how far it came: 2 means
  // that mounting isn't possible here, 3 to 5 name the step that failed, and 0 is success.
  const int failed = apart([&] {
    // One program of a little over 1024k fits into 1600k, but not a second one beside it, so
    // writing the new version fills the disk.
    if (::mount("none", place_.c_str(), "tmpfs", 0, "size=1600k") != 0) return 2;
    // The mount hides what the folder held, so the old program is written once more.
    std::ofstream(running_) << old_;
    const auto fails_with = [&](int error) {
      const Result<> done = put(program("new"));
      return !done.ok() && done.error().system_error == error && running() == old_ && files_beside() == 1;
    };
    if (!fails_with(ENOSPC)) return 3;
    if (::mount("none", place_.c_str(), "tmpfs", MS_REMOUNT | MS_RDONLY, nullptr) != 0) return 4;
    return fails_with(EROFS) ? 0 : 5;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(SignedUpdaterTest, WhoeverMayNotReplaceTheProgramHearsWhoCan) {
  const auto why_not = [&] {
    const Result<> possible = updater_.can_install();
    return possible.ok() ? "" : possible.error().message;
  };
  EXPECT_EQ(why_not(), "");
  // Permission bits don't hold back root, so the question below is asked without privileges. They
  // come back at the end of the block.
  std::filesystem::permissions(place_, std::filesystem::perms(0555));
  {
    const WithoutPrivileges plain;
    EXPECT_THAT(why_not(), StartsWith("Quelvane can't be updated, as nothing can be written to its folder"));
  }
  std::filesystem::permissions(place_, std::filesystem::perms(0755));
  // The file in place is now another than the one the updater began with, so it refuses although
  // the folder can be written to again.
  ASSERT_TRUE(put(program("newer")).ok());
  EXPECT_THAT(why_not(), StartsWith("Another version of Quelvane was installed"));
}

TEST_F(SignedUpdaterTest, AVersionThatSomebodyElsePutInStays) {
  const std::string fresh = program("new"), newer = program("newer");
  const Release offered = release(fresh, maker_.sign(fresh, "Quelvane 1.5.0"));
  ASSERT_TRUE(put(newer).ok());
  // The signature and version of the offer are good. It is refused because it would overwrite what
  // was put in meanwhile.
  EXPECT_THAT(update(offered).error().message, StartsWith("Another version of Quelvane was installed"));
  EXPECT_EQ(running(), newer);
}

TEST_F(SignedUpdaterTest, WhatTakesTheNewVersionsNameIsNeitherRunNorPutIn) {
  const std::string was_run = folder_.path() / "was run";
  // Leaves a file behind if anybody runs it, which is how the test finds out.
  const auto theirs = put_program(folder_.path() / "theirs", "#!/bin/sh\n: > '" + was_run + "'\n");
  constexpr int kInTheMiddleOfWriting = 1;
  // While the new version is being written, another file is moved to the name it is written under.
  // The step to put it in must not take whatever has that name by then.
  file_steps::interrupt(kInTheMiddleOfWriting, [&] {
    std::filesystem::rename(theirs, running_.string() + "." + std::to_string(::getpid()) + ".new");
  });
  EXPECT_THAT(put(program("new")).error().message, StartsWith("Another file took the new version's place"));
  // Takes the interruption away again, so that it doesn't reach later replacements.
  file_steps::interrupt(-1, nullptr);
  EXPECT_FALSE(std::filesystem::exists(was_run));
  EXPECT_EQ(running(), old_);
}

TEST_F(SignedUpdaterTest, WhoeverIsFirstOfTwoAtOnceWins) {
  const std::string quick = program("quick"), is_there = folder_.path() / "quick is there";
  // The child leaves by _exit, so it doesn't run the fixture's destructors. It reports 0 when its
  // replacement was refused, which is the outcome wanted here.
  const pid_t other = ::fork();
  // Each version is tried before it is put in, and this one takes its time.
  if (other == 0)
    ::_exit(put("#!/bin/sh\nuntil [ -e '" + is_there + "' ]; do sleep 0.01; done\n").ok() ? 1 : 0);
  // A second file shows that the child has begun and has its version written. Its trial run can't
  // end before the file made below exists, so the parent surely gets in first.
  EXPECT_TRUE(soon([&] { return files_beside() > 1; }));
  EXPECT_TRUE(put(quick).ok());
  files::replace(is_there, "").value();
  int status = 0;
  ::waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(running(), quick);
  // The loser has removed its unfinished version.
  EXPECT_EQ(files_beside(), 1u);
}

/// By hand it kills more often: ROUNDS=2000
TEST_F(SignedUpdaterTest, KilledAtAnyMomentTheProgramIsWholeAndStarts) {
  const int rounds = number_from("ROUNDS", 100);
  // The seed is fixed, so the random shares are the same in each run, though the moments they hit
  // depend on the computer.
  std::mt19937 random(1);
  std::chrono::microseconds whole_time{0};
  int killed = 0, replaced = 0;
  // Counts kills, not rounds: a child that finishes before the signal doesn't bring the end
  // nearer.
  for (int round = 0; killed < rounds; ++round) {
    const std::string before = running();
    const std::string fresh = program("version " + std::to_string(round));
    const auto begun = std::chrono::steady_clock::now();
    const pid_t child = ::fork();
    if (child == 0) ::_exit(put(fresh).ok() ? 0 : 1);
    if (round > 0) {  // the first shows how long it takes
      // Waits for a random share of the measured time, so the kill can fall into any step of the
      // replacement.
      std::this_thread::sleep_for(whole_time * std::uniform_real_distribution()(random));
      ::kill(child, SIGKILL);
    }
    int status = 0;
    ::waitpid(child, &status, 0);
    killed += WIFSIGNALED(status);
    const std::string now = running();
    if (round == 0) {
      whole_time =
          std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now() - begun);
    } else {
      // It takes longer or less long as the computer gets busy or idle, and some have to reach the end.
      whole_time = now == fresh ? whole_time * 4 / 5 : whole_time * 11 / 10;
    }
    // The old program may be there only if the child was killed. A child that ended by itself must
    // have put in the new one, and a mixture of both is never right.
    ASSERT_TRUE(now == fresh || (now == before && WIFSIGNALED(status))) << round;
    replaced += now == fresh;
    // Whole bytes aren't enough: the program must also start, which it wouldn't without its
    // execute permission.
    const auto started = hidden::output_within({running_, {}}, 60s);
    ASSERT_TRUE(started && started->exit_status == 0) << round;
  }
  // The first round is never killed and counts as one, so at least one of the later rounds has to
  // get through as well.
  EXPECT_GT(replaced, 1);
  // Killed children can't tidy up, so their unfinished files lie beside the program until this
  // removes them.
  remove_unfinished_updates(running_);
  EXPECT_EQ(files_beside(), 1u);
}

}  // namespace
