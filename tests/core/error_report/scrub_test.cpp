/*
 * Feeds texts to `scrub` and compares the whole result, so a case pins what must stay as firmly as
 * what must go. The table tests hand pairs of input and expected output to one helper and share no
 * state. The last test has no expected output: it builds texts of a million bytes and asks that a
 * second pass over the result changes nothing.
 */
#include "error_report/scrub.h"

#include <gtest/gtest.h>
#include <vector>

namespace {

using error_report::scrub;

// Where `text` and `shown` are equal, the case guards against hiding too much.
struct Case {
  std::string text;
  std::string shown;
};

// A mismatch doesn't end the loop, so one run shows all the pairs that differ.
void expect_shown(const std::vector<Case>& cases) {
  for (const auto& [text, shown] : cases) EXPECT_EQ(scrub(text), shown) << "from " << text;
}

// The shortest run taken for a token after digits and a bar. With 19 characters, or with no digits
// before the bar, the text stays.
const std::string kTwentyCharacters = "abcdefghij0123456789";

// `Bearer` counts in any case, `qvdt_` in lower case alone. A value after `=` runs on over a comma
// but ends at `&`: `password=b,12|…` becomes one `[removed]`, while in `password=b&qvdt_a` both
// parts are replaced on their own.
TEST(Scrub, HidesSecrets) {
  expect_shown({
      {"nothing\u2003to  hide \n", "nothing\u2003to  hide \n"},
      {"Authorization: Bearer  x1 BEARER\u00a0x2, bearer",
       "Authorization: Bearer  [token] BEARER\u00a0[token] bearer"},
      {"(qvdt_abc1,qvdt_)QVDT_x", "([token],[token])QVDT_x"},
      {"qvdt_a/password=b&c", "[token]/password=[removed]&c"},
      {"a12|" + kTwentyCharacters + "-|x", "a[token]-|x"},
      {"|" + kTwentyCharacters + " 12|" + kTwentyCharacters.substr(1),
       "|" + kTwentyCharacters + " 12|" + kTwentyCharacters.substr(1)},
      {"{'API_Key=abc','code=1'}", "{'API_Key=[removed]','code=[removed]'}"},
      {"token=a&password=b&x=1", "token=[removed]&password=[removed]&x=1"},
      {"(token=qvdt_a) password=b,12|" + kTwentyCharacters, "(token=[token]) password=[removed]"},
      {"password=b&qvdt_a&12|" + kTwentyCharacters, "password=[removed]&[token]&[token]"},
  });
}

// A quoted value ends at the next quotation mark that isn't escaped, or with the text if there is
// none. `code` loses its value after `=` but keeps it as a JSON field, where it may be an error
// code.
TEST(Scrub, HidesSecretsInQuotationMarks) {
  expect_shown({
      {R"(password="my \"dog" secret='a b' token="" code="a)",
       R"(password="[removed]" secret='[removed]' token="[removed]" code="[removed])"},
      {R"({"user_password": "my dog","access_token":"a\"b","n":1})",
       R"({"user_password": "[removed]","access_token":"[removed]","n":1})"},
      {R"("{\"secret\":\"my dog\",\"n\":1}")", R"("{\"secret\":\"[removed]\",\"n\":1}")"},
      {R"({"Authorization":"Bearer x","secret":"my dog"} token=Bearer x)",
       R"({"Authorization":"Bearer [token] token=Bearer [token])"},
      {R"({"code":"expired","token":null} wrong password: "x", unexpected token: x)",
       R"({"code":"expired","token":null} wrong password: "x", unexpected token: x)"},
  });
}

// The login reaches to the last `@` before the path, so a password may contain one: `anna:s@cr!t@`
// goes as a whole. An `@` behind the first slash belongs to the path.
TEST(Scrub, HidesWhoLogsIn) {
  expect_shown({
      {"proxy http://anna:s@cr!t@10.0.0.1:8080/a, socks5://t0k@localhost",
       "proxy http://[removed]@10.0.0.1:8080/a, socks5://[removed]@localhost"},
      {"https://x.org/@anna ://", "https://x.org/@anna ://"},
  });
}

TEST(Scrub, HidesEmailAddresses) {
  expect_shown({
      {"Write to anna.b+c@mail.example.org.", "Write to [email]."},
      {"<a@b.de>,a@b.co@c.de", "<[email]>,[email]@c.de"},
      {"root@host @b.de a@.de a@b.c a@b.c0m", "root@host @b.de a@.de a@b.c a@b.c0m"},
  });
}

// The cut ends at a space or quotation mark, so the words after the address survive.
TEST(Scrub, CutsWebAddressesAtTheirQuery) {
  expect_shown({
      {"GET https://x.org/a?q=1#f 'http://y.org/#f' failed", "GET https://x.org/a 'http://y.org/' failed"},
      {"http https://x.org/home/news is down", "http https://x.org/home/news is down"},
      {"HTTP://x.org/?q", "HTTP://x.org/?q"},
  });
}

// Names may contain spaces, so a path runs on until something surely ends it. That is why ` to `
// vanishes between two paths. `Users` counts right below the drive alone.
TEST(Scrub, HidesThePersonalPartOfPaths) {
  expect_shown({
      {R"(C:\Users\anna\Documents\Taxes\2024 return.pdf)", R"(C:\Users\…\Documents\…(.pdf))"},
      {R"(c:/users/anna/notes.TXT: locked)", R"(c:\Users\…\…(.txt): locked)"},
      {R"(C:\Users\anna.smith, then)", R"(C:\Users\…, then)"},
      {R"(C:\Users\anna\Letters.old\)", R"(C:\Users\…\…)"},
      {R"("C:\Users\anna\AppData\Roaming\Quelvane\a.db")", R"("C:\Users\…\AppData\Roaming\Quelvane\a.db")"},
      {R"(C:\Users\anna\AppData\Roaming\Other\a.db)", R"(C:\Users\…\AppData\…(.db))"},
      {R"(D:\Projects\plan.docx; E:\)", R"(D:\…(.docx); E:\…)"},
      {R"(from D:\a.txt to D:\b.csv.)", R"(from D:\…(.txt) D:\…(.csv).)"},
      {R"(C:\Program Files\Tool\tool.exe)", R"(C:\Program Files\Tool\tool.exe)"},
      {R"(C:\Windows\Users\a)", R"(C:\…)"},
      {R"(\\server\share\list.xlsx)", R"(\\…(.xlsx))"},
      {R"(ABC:\x \\.\pipe \\?\x)", R"(ABC:\x \\.\pipe \\?\x)"},
  });
}

// The positions `:1:2` after a script's path stay readable.
TEST(Scrub, HidesTheNamesOfHomeFolders) {
  expect_shown({
      {"open /home/anna/Documents/Taxes/2024 return.pdf: denied", "open /home/…/Documents/…(.pdf): denied"},
      {"'/Users/anna.smith' is full", "'/Users/…' is full"},
      {"/home/anna/a.txt to /mnt/b, /home/bob/c", "/home/…/…(.txt) /mnt/…, /home/…/…"},
      {"file:///var/home/anna/x.js:1:2", "file:///var/home/…/…(.js):1:2"},
      {"/home/ is no home, nor is /home or /users/a", "/home/ is no home, nor is /home or /users/…"},
  });
}

// The top folder stays and the rest shrinks to `…` with the last extension: `x.tar.gz` leaves
// `(.gz)`. A slash inside a word or a tag starts no path.
TEST(Scrub, HidesWhatLiesOutsideHomesAndSystemFolders) {
  expect_shown({
      {"open /media/anna/Stick/Tax 2024.pdf: denied", "open /media/…(.pdf): denied"},
      {"'/root/letter.odt', /tmp/anna's", "'/root/…(.odt)', /tmp/…'s"},
      {"file:///mnt/photos/a.jpg (/var/tmp/x.tar.gz)", "file:///mnt/…(.jpg) (/var/tmp/…(.gz))"},
      {"/Médias/anna/x.doc: denied", "/Médias/…(.doc): denied"},
      {"open /My Data/Taxes/x.doc: denied", "open /My Data/…(.doc): denied"},
      {"1 / 2 / 3, /tmp or /opt /a", "1 / 2 / 3, /tmp or /opt /a"},
      {"/usr/lib/x.so /etc/fstab /var/log/a.log /tmp /scan",
       "/usr/lib/x.so /etc/fstab /var/log/a.log /tmp /scan"},
      {"text/html/x, 1/2/3, </div/a>, https://x.org/tmp/a",
       "text/html/x, 1/2/3, </div/a>, https://x.org/tmp/a"},
  });
}

/// A pass that looks back or ahead from every piece would take minutes here.
TEST(Scrub, TakesLongHostileTexts) {
  // The pieces are openings without an end as well as full matches, since both can make a search
  // start over at each repetition.
  for (const std::string piece :
       {"bearer ", "qvdt_",  "1|",       "code=",   "code='a", "\"token\":\"", "\\\"",
        "a@",      "a@b.cd", "http",     "http://", "://a@",   "\\\\",         "C:\\",
        "x;",      "/home/", "/home/a ", "/tmp/a ", "/a",      ". ",           "\u2003"}) {
    std::string text;
    while (text.size() < 1'000'000) text += piece;
    const std::string shown = scrub(text);
    // Compared inside `EXPECT_TRUE`, because `EXPECT_EQ` would print both long texts on failure.
    EXPECT_TRUE(scrub(shown) == shown) << "a second time changes something more, from " << piece;
  }
}

}  // namespace
