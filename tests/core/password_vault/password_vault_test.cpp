/*
 * Exercises the password vault on real files, along with its CSV reader, password generator and
 * strength check. The fixture gives each test a private folder and keychain, and a vault opened
 * again on that folder shows what really reached the disk. Tests change files behind the vault's
 * back or take away disk space or the keychain, then compare the vault's answers and error texts.
 * The CSV, generator and strength tests use no fixture, because they only turn input into results.
 */
#include <csignal>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>
#include <sys/resource.h>

#include "base/files.h"
#include "file_steps.h"
#include "password_vault/csv.h"
#include "password_vault/generator.h"
#include "password_vault/strength.h"
#include "password_vault/vault.h"
#include "private_folder.h"
#include "private_keychain.h"

namespace {

using namespace password_vault;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

/// While it lives, no file of this process grows beyond this size: writing fails as on a full disk.
class LargestFile {
 public:
  // Going over the limit raises SIGXFSZ, which by default ends the process; once it is ignored,
  // the write fails with an error that the vault can handle.
  explicit LargestFile(rlim_t size) : signal_(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &before_);
    // Only the soft limit is lowered. The hard limit stays, because a process without privileges
    // could not raise it again afterwards.
    const rlimit limited{size, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limited);
  }
  ~LargestFile() {
    // The limit goes back before the signal's handling does, so no write can meet the low limit
    // while the signal is deadly again.
    setrlimit(RLIMIT_FSIZE, &before_);
    std::signal(SIGXFSZ, signal_);
  }

 private:
  void (*signal_)(int);
  rlimit before_{};
};

class PasswordVaultTest : public testing::Test {
 protected:
  // May be called repeatedly in one test. Opening succeeds even when the key cannot be had; the
  // first operation that needs the key reports that.
  PasswordVault open() { return PasswordVault::open(folder_.path()).value(); }
  std::filesystem::path file(const std::string& name) { return folder_.path() / "password_vault" / name; }
  // The id doubles as the site name, so names() can be compared with the ids that were saved.
  static Result<> save(PasswordVault& vault, const std::string& id, const std::string& password) {
    return vault.save_entry({.view = {.id = id, .site_name = id}, .password = password});
  }
  // Gives the password or else the error's text, so one string comparison covers success and
  // failure.
  static std::string opened(const PasswordVault& vault, const std::string& id) {
    const auto entry = vault.get_entry(id);
    return entry.ok() ? entry->password : entry.error().display();
  }
  // Keeps the order of list_entries(), which lets a test check the sorting too.
  static std::vector<std::string> names(const PasswordVault& vault) {
    std::vector<std::string> names;
    for (const auto& entry : vault.list_entries().value()) names.push_back(entry.site_name);
    return names;
  }

  UsePrivateKeychain keychain_;
  PrivateFolder folder_;
};

TEST_F(PasswordVaultTest, KeepsReplacesListsAndDeletes) {
  PasswordVault vault = open();
  EXPECT_EQ(vault.entry_count(), 0u);
  // Saved out of order and in mixed case: the list puts "Banana" between "apple" and "cherry", and
  // "Ärger" after the plain letters.
  for (const char* name : {"cherry", "Banana", "apple", "Ärger"}) save(vault, name, "").value();
  save(vault, "apple", "päss").value();
  EXPECT_EQ(opened(vault, "apple"), "päss");
  EXPECT_EQ(opened(vault, "cherry"), "");
  EXPECT_THAT(names(vault), ElementsAre("apple", "Banana", "cherry", "Ärger"));
  vault.delete_entry("apple").value();
  // Deleting an entry that is already gone succeeds as well.
  vault.delete_entry("apple").value();
  EXPECT_THAT(opened(vault, "apple"), StartsWith("Configuration error: Entry not found: No such file"));
  EXPECT_EQ(vault.entry_count(), 3u);
}

TEST_F(PasswordVaultTest, ADamagedEntryIsCountedButNeverShownAsWhole) {
  PasswordVault vault = open();
  save(vault, "good", "secret").value();
  std::string changed = files::read(file("good.json"), 10'000).value();
  // Finds the first number of the encrypted password and changes its last digit, say 255 to 250.
  // The JSON stays readable, so only decryption can notice the change.
  const std::size_t number = changed.find_first_of("0123456789", changed.find("encrypted_password"));
  char& last_digit = changed[changed.find_first_not_of("0123456789", number) - 1];
  last_digit = last_digit == '0' ? '1' : '0';
  std::ofstream(file("changed.json")) << changed;
  // Half a file is no longer valid JSON, so this one fails at reading, before any decryption.
  std::ofstream(file("cut.json")) << changed.substr(0, changed.size() / 2);
  std::ofstream(file("notes.txt")) << changed;

  // The count covers the three .json files and leaves out notes.txt. The list skips the cut file
  // and shows "good" twice, since the changed copy carries the same site name.
  EXPECT_EQ(vault.entry_count(), 3u);
  EXPECT_THAT(names(vault), ElementsAre("good", "good"));
  EXPECT_THAT(opened(vault, "changed"), StartsWith("Configuration error: Decryption failed: "));
  EXPECT_THAT(opened(vault, "cut"), StartsWith("Serialization error: "));
}

TEST_F(PasswordVaultTest, AnIdNeverLeavesTheFolder) {
  PasswordVault vault = open();
  // Lies one level above the vault's entries, exactly where the id "../victim" would lead.
  std::ofstream(folder_.path() / "victim.json") << "{}";
  // The id with a null byte needs its length of 3 spelled out, or the string would end after "a".
  // The last id is longer than the 255 bytes that common file systems allow for a name.
  for (const std::string& id : {std::string("../victim"), std::string("a\\b"), std::string("a\0b", 3),
                                std::string(), std::string(300, 'x')}) {
    EXPECT_FALSE(save(vault, id, "x").ok()) << id;
    EXPECT_THAT(opened(vault, id), HasSubstr("Entry not found: ")) << id;
    EXPECT_TRUE(vault.delete_entry(id).ok()) << id;
  }
  EXPECT_TRUE(std::filesystem::exists(folder_.path() / "victim.json"));
  EXPECT_EQ(vault.entry_count(), 0u);
}

TEST_F(PasswordVaultTest, AnOlderKeyFileIsTheKey) {
  std::ofstream(folder_.path() / ".password_vault_key") << std::string(31, 'k');
  PasswordVault with_keychain = open();
  save(with_keychain, "a", "x").value();
  EXPECT_EQ(keychain_->items.lock_anyway()->size(), 1u) << "31 bytes are no key";

  // With 32 bytes the file serves as the key. The keychain is locked to show that it is not needed
  // then.
  std::ofstream(folder_.path() / ".password_vault_key") << std::string(32, 'k');
  keychain_->locked = true;
  PasswordVault with_file = open();
  save(with_file, "b", "y").value();
  EXPECT_EQ(opened(open(), "b"), "y");
  // "a" was encrypted with the key from the keychain, so the file's key cannot open it.
  EXPECT_THAT(opened(with_file, "a"), HasSubstr("Decryption failed: "));

  std::filesystem::remove(folder_.path() / ".password_vault_key");
  // A folder in the file's place exists but cannot be read as a key. The vault then reports this
  // instead of going on to the keychain.
  std::filesystem::create_directory(folder_.path() / ".password_vault_key");
  EXPECT_THAT(opened(open(), "b"), HasSubstr("cannot be opened: its key file cannot be read: "));
}

TEST_F(PasswordVaultTest, ExportIsAllOrNothing) {
  PasswordVault vault = open();
  EXPECT_EQ(vault.export_to_csv().value(), "name,url,username,password,notes,category\n");
  save(vault, "a", "x").value();
  // From here the saved entry cannot be decrypted, and the export has to fail as a whole instead
  // of returning the header alone.
  keychain_->locked = true;
  keychain_.forget_known_keys();
  EXPECT_EQ(open().export_to_csv().error().message,
            "The password vault cannot be opened: the Keychain refused: it is locked");
}

TEST_F(PasswordVaultTest, ImportFindsTheColumnsOrSaysWhatIsMissing) {
  // The second text is either the error or the imported entries as name|url|username. Without a
  // name column the address becomes the name and the URL stays empty. In the last case "name" wins
  // over "title" and "email" over "user", the blank line is skipped, and the short row gets empty
  // fields.
  const std::pair<std::string, std::string> cases[] = {
      {"", "CSV file is empty or invalid."},
      {"\nname,password\na,b", "Could not find a 'name' or 'site_name' column in CSV header."},
      {"password\nx", "Could not find a 'name' or 'site_name' column in CSV header."},
      {"name\nx", "Could not find a 'password' column in CSV header."},
      {"name,password", ""},
      {"login_uri,password\nhttps://a.example,x", "https://a.example||;"},
      {"login_uri,name,password\nhttps://a.example,a,x", "a|https://a.example|;"},
      {"name,title,password,login_url,email,user\na,b,x,u,e,n\n\nb,,y", "a|u|e;b||;"},
  };
  for (const auto& [text, expected] : cases) {
    PasswordVault vault = open();
    const auto imported = vault.import_from_csv(text);
    std::string outcome = imported.ok() ? "" : imported.error().message;
    for (const auto& entry : vault.list_entries().value()) {
      outcome += entry.site_name + "|" + entry.site_url + "|" + entry.username + ";";
      // All cases share one folder, so each must leave it empty for the next.
      vault.delete_entry(entry.id).value();
    }
    EXPECT_EQ(outcome, expected) << text;
  }
}

TEST_F(PasswordVaultTest, AnImportThatFailsAddsNothing) {
  PasswordVault vault = open();
  save(vault, "before", "x").value();
  // The middle row's notes alone exceed the limit of 50,000 bytes while its neighbours fit, so the
  // import breaks off partway.
  const std::string text = "name,password,notes\na,x,\nb,y," + std::string(100'000, 'n') + "\nc,z,";
  {
    const LargestFile as_on_a_full_disk(50'000);
    EXPECT_THAT(vault.import_from_csv(text).error().message, StartsWith("Failed to save entry: "));
  }
  // Counts files of every kind, so a leftover temporary file would show up as well as an entry.
  const auto files = [&] { return std::distance(std::filesystem::directory_iterator(file("")), {}); };
  EXPECT_EQ(files(), 1);
  EXPECT_EQ(vault.import_from_csv(text).value(), 3u);
  EXPECT_THAT(names(vault), ElementsAre("a", "b", "before", "c"));
}

TEST_F(PasswordVaultTest, KilledAtAnyStepOfAnImportEveryEntryIsWhole) {
  open();  // makes the key
  int step = 0;
  const auto import = [&] { (void)open().import_from_csv("name,password\na,x\nb,y").value(); };
  // Goes one step further each round, until the import runs to its end without being killed.
  for (; file_steps::killed_at(step, import); ++step) {
    PasswordVault vault = open();
    const auto entries = vault.list_entries().value();
    const auto files = std::distance(std::filesystem::directory_iterator(file("")), {});
    // More files than readable entries would mean a torn entry or a leftover.
    EXPECT_EQ(files, static_cast<std::ptrdiff_t>(entries.size())) << step;
    for (const auto& entry : entries) {
      EXPECT_EQ(opened(vault, entry.id), entry.site_name == "a" ? "x" : "y") << step;
      vault.delete_entry(entry.id).value();
    }
  }
  // Makes sure that the loop really interrupted something: at least steps 0 to 4 were hit.
  EXPECT_GT(step, 4);
}

TEST(Csv, SplitsWhatProgramsWrite) {
  // A row ends at \r\n, \r or \n, and a final line end adds no further row. Within quotes, commas
  // and line ends are text and a doubled quote is one quote. Text after a closing quote still
  // belongs to the field, and a quote that is never closed runs to the end.
  const std::pair<std::string, std::vector<csv::Row>> cases[] = {
      {"", {}},
      {"\n", {{""}}},
      {"a,b\r\nc\rd\n", {{"a", "b"}, {"c"}, {"d"}}},
      {"a,", {{"a", ""}}},
      {"\"a,\"\"b\"\"\r\n\"c,d", {{"a,\"b\"\r\nc", "d"}}},
      {"a\"b\"c,\"never, closed\n", {{"abc", "never, closed\n"}}},
      {"\"\"", {}},
  };
  for (const auto& [text, expected] : cases) {
    std::vector<csv::Row> rows;
    std::string_view rest = text;
    while (auto row = csv::take_row(rest)) rows.push_back(*std::move(row));
    EXPECT_EQ(rows, expected) << text;
  }
}

TEST(PasswordGenerator, KeepsToItsLengthAndAlphabet) {
  // Lengths are brought into the range 8 to 128, and a password comes out even when no kind of
  // character is chosen.
  EXPECT_EQ(generate_password(0, {}).size(), 8u);
  EXPECT_EQ(generate_password(500, {.symbols = true}).size(), 128u);
  EXPECT_THAT(generate_password(20, {.digits = true}), testing::MatchesRegex("[2-9]{20}"));
  std::string many;
  // 6,400 characters make it practically impossible that one of the 83 allowed ones is missing by
  // chance.
  for (int i = 0; i < 50; ++i) many += generate_password(128, {true, true, true, true});
  EXPECT_EQ(many.find_first_of("lIO01"), many.npos);
  EXPECT_EQ((std::set<char>(many.begin(), many.end()).size()), 83u);
}

TEST(PasswordStrength, TellsScoreAndWhatIsMissing) {
  const std::string lower = "Add lowercase letters", upper = "Add uppercase letters", number = "Add numbers",
                    special = "Add special characters", longer = "Use at least 8 characters";
  // Eight equal letters score 20 less than eight different ones. Cyrillic letters count towards
  // the length but not as lowercase letters. The suggestions are compared in order.
  const std::tuple<std::string, uint32_t, std::string, std::vector<std::string>> cases[] = {
      {"", 0, "Weak", {longer, lower, upper, number, special}},
      {"abcdefgh", 45, "Good", {upper, number, special}},
      {"aaaaaaaa", 25, "Fair", {upper, number, special}},
      {"абвгдежз", 35, "Fair", {lower, upper, number, special}},
      {"abcdEFGH1234!?-_", 100, "Very Strong", {}},
  };
  for (const auto& [password, score, label, suggestions] : cases) {
    const PasswordStrength strength = check_password_strength(password);
    EXPECT_EQ(strength.score, score) << password;
    EXPECT_EQ(strength.label, label) << password;
    EXPECT_EQ(strength.suggestions, suggestions) << password;
  }
}

}  // namespace
