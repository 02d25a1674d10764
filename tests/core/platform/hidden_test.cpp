/*
 * Runs small shell scripts through hidden::output_within, which gives a program's output and exit
 * status, or nothing if it cannot start or does not end in time. What the tests watch most is
 * descendants that outlive the shell.
 */
#include "platform/hidden.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>

#include "base/files.h"
#include "private_folder.h"

namespace {

using namespace std::chrono_literals;

std::optional<hidden::Output> shell(const std::string& script, std::chrono::nanoseconds limit) {
  return hidden::output_within({"sh", {"-c", script}}, limit);
}

TEST(HiddenCommand, GivesWhatWasWrittenWhateverTheStatus) {
  // cat ends only if its input does, so this would run into the limit if the input were left open.
  const auto output = shell("printf 'a\\377\\n'; echo hidden >&2; cat; exit 3", 60s);
  ASSERT_TRUE(output);
  EXPECT_EQ(output->standard_output, "a\377\n");
  EXPECT_EQ(WEXITSTATUS(output->exit_status), 3);

  // A pipe usually holds 64 KiB, so the output has to be read while the program still writes.
  EXPECT_EQ(shell("head -c 700000 /dev/zero", 60s)->standard_output.size(), 700'000u);
  EXPECT_FALSE(hidden::output_within({"no-such-program", {}}, 60s));
}

TEST(HiddenCommand, ATooSlowOneIsKilledWithItsDescendants) {
  const PrivateFolder folder;
  const std::string mark = folder.path() / "mark", killed = folder.path() / "killed";
  // A descendant that survives sees "killed" within about 0.1 s and makes "mark", for which the
  // test later waits a whole second.
  const std::string descendant = "until [ -e " + killed + " ]; do sleep 0.1; done; touch " + mark;
  EXPECT_FALSE(shell("echo early; (" + descendant + ") & wait", 200ms));
  files::replace(killed, "").value();
  EXPECT_FALSE(shell("exec >&-; sleep 60", 200ms)) << "a closed output is not the end";
  std::this_thread::sleep_for(1s);
  EXPECT_FALSE(std::filesystem::exists(mark));
}

TEST(HiddenCommand, NobodyWaitsForADescendantThatKeepsTheOutputOpen) {
  // The sleep inherits the output and holds it open for 60 s, beyond the limit of 30 s, so the end
  // of the shell itself has to count.
  const auto output = shell("echo done; sleep 60 &", 30s);
  ASSERT_TRUE(output);
  EXPECT_EQ(output->standard_output, "done\n");
}

}  // namespace
