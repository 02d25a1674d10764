/*
 * Settles which contents count as encrypted, by writing each one to a real file and asking about
 * it. is_scrambled() says yes to random bytes unless they begin like a known format, and gives no
 * answer when there is too little to judge or the path is no regular file. looks_random() judges
 * the bytes without regard to such a beginning.
 */
#include "protection/monitors/scrambled_files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/files.h"
#include "private_folder.h"
#include "random_bytes.h"

namespace {

using namespace std::string_literals;
using monitors::is_scrambled;

// 'G' is 0x47, the byte that starts each packet of an MPEG transport stream. packets(188, 0) sets
// it at 0, 188, 376 and so on; packets(192, 4) at 4, 196, 388, behind four extra bytes per packet.
std::string packets(std::size_t size, std::size_t first) {
  std::string content = random_bytes(70'000);
  for (std::size_t at = first; at < content.size(); at += size) content[at] = 'G';
  return content;
}

TEST(ScrambledFiles, RandomBytesOfNoKnownFormat) {
  const PrivateFolder folder;
  const auto file = folder.path() / "file";
  // The fixed first character keeps chance from spelling a known signature at the beginning.
  const std::string random = "?" + random_bytes(70'000).substr(1);
  // Many cases are near misses of each other. 0x789C is a zlib header because 30876 is divisible
  // by 31, while 0x789D is not. A PDF signature counts behind a thousand line breaks, but not
  // behind a key, a number or a name. Only the beginning decides: 4096 random bytes before text
  // are enough, and random bytes behind 64 KiB of text are not noticed.
  const struct {
    const char* what;
    // Literals with a zero byte carry the s suffix, since a plain one would end at the first zero.
    std::string content;
    std::optional<bool> scrambled;
  } cases[] = {
      {"random", random, true},
      {"the shortest", random.substr(0, 1024), true},
      {"too short", random.substr(0, 1023), std::nullopt},
      {"empty", "", std::nullopt},
      {"text", std::string(70'000, 'a'), false},
      {"ZIP", "PK\3\4" + random, false},
      {"xz",
       "\xFD"
       "7zXZ\0"s +
           random,
       false},
      {"TIFF", "MM\0*"s + random, false},
      {"BigTIFF", "MM\0+\0\x08\0\0"s + random, false},
      {"BigTIFF of a PC", "II+\0\x08\0\0\0"s + random, false},
      {"PDF from a mail", std::string(1000, '\n') + "%PDF-1.7" + random, false},
      {"raw photo", "IIU\0"s + random, false},
      {"MATLAB", "MATLAB 5.0 MAT-file, " + random, false},
      {"Feather", "ARROW1\0\0"s + random, false},
      {"tar", std::string(257, '\0') + "ustar" + random, false},
      {"Access", "\0\1\0\0Standard ACE DB"s + random, false},
      {"H.264", "\0\0\0\1\x67"s + random, false},
      {"encrypted, behind the length of its key", "\0\1\0\0"s + random, true},
      {"encrypted, behind the length in eight bytes", "\0\1\0\0\0\0\0\0"s + random, true},
      {"encrypted, behind the lengths of key and pieces", "\0\1\0\0\0\0\1\0"s + random, true},
      {"encrypted behind a key, but for its beginning", random.substr(0, 256) + "%PDF-1.7" + random, true},
      {"the same behind a number", "\0\0\x10\0"s + "%PDF-1.7" + random, true},
      {"the same behind a name", "LOCKED%PDF-1.7" + random, true},
      {"encrypted, behind a version", "\0\0\0\1"s + random, true},
      {"zlib", "\x78\x9C" + random, false},
      {"no zlib", "\x78\x9D" + random, true},
      {"video", "?\0\0\0ftyp"s + random, false},
      {"MPEG audio", "\xFF\xE2" + random, false},
      {"JPEG 2000", "\0\0\0\x0CjP  "s + random, false},
      {"JPEG XL", "\0\0\0\x0CJXL "s + random, false},
      {"transport stream", packets(188, 0), false},
      {"transport stream of a camera", packets(192, 4), false},
      {"random at the beginning", random.substr(0, 4096) + std::string(60'000, 'a'), true},
      {"random behind the beginning", std::string(64 * 1024, 'a') + random, false},
  };
  for (const auto& [what, content, scrambled] : cases) {
    files::replace(file, content).value();
    EXPECT_EQ(is_scrambled(file), scrambled) << what;
  }
}

TEST(ScrambledFiles, NeitherWaitsNorFollowsLinks) {
  const PrivateFolder folder;
  // Nobody writes to this pipe, so opening it in the ordinary way would block the test for good.
  ASSERT_EQ(::mkfifo((folder.path() / "pipe").c_str(), 0600), 0);
  std::filesystem::create_symlink("/dev/urandom", folder.path() / "device");
  // The target alone would count as scrambled, so no answer for the link shows that it wasn't
  // followed.
  files::replace(folder.path() / "random", random_bytes(5000)).value();
  std::filesystem::create_symlink("random", folder.path() / "link");
  for (const char* name : {"pipe", "device", "link", "missing", "."})
    EXPECT_EQ(is_scrambled(folder.path() / name), std::nullopt) << name;
}

TEST(ScrambledFiles, WithTheNamesOfRansomwareWhateverTheyBeginWith) {
  const PrivateFolder folder;
  const auto looks_random = [&](const std::string& content) {
    files::replace(folder.path() / "file", content).value();
    return monitors::looks_random(folder.path() / "file");
  };
  // is_scrambled() takes the same beginning for a ZIP and says no.
  EXPECT_EQ(looks_random("PK\3\4" + random_bytes(5000)), true);
  EXPECT_EQ(looks_random(random_bytes(4096) + std::string(60'000, 'a')), true);
  EXPECT_EQ(looks_random(std::string(5000, 'a')), false);
  EXPECT_EQ(looks_random(random_bytes(500)), std::nullopt);
}

}  // namespace
