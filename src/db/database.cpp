#include "db/database.h"

#include <cerrno>
#include <chrono>
#include <thread>

#include "base/files.h"
#include "base/logging.h"
#include "db/mending.h"
#include "platform/file_lock.h"

namespace db {

namespace {

using namespace std::chrono_literals;

/// With another process that has the store.
constexpr auto kPatience = 5s;

/// SQLite would let everyone read a new file. What it keeps beside it gets the same permissions.
void keep_private(const std::filesystem::path& file) {
  using std::filesystem::perms;
  files::create_new(file).ignore();  // most often it is there; when it can't be, opening it tells
  std::error_code failure;
  std::filesystem::permissions(file, perms::owner_read | perms::owner_write, failure);
}

Result<Sqlite> open_writer(const std::filesystem::path& file) {
  Sqlite writer = TRY(mending::open_mended(file, kPatience));
  TRY(writer.run("PRAGMA journal_mode=WAL; PRAGMA journal_size_limit=4194304; PRAGMA foreign_keys=ON;"));
  // What is deleted leaves the file too: mending could bring it back otherwise.
  TRY(writer.run("PRAGMA secure_delete=ON;"));
  return writer;
}

Result<Sqlite> open_reader(const std::filesystem::path& file) {
  Sqlite reader = TRY(Sqlite::open(file, 1s));
  TRY(reader.run("PRAGMA query_only = ON; PRAGMA cache_size = -1024;"));
  return reader;
}

/// Which file has the store's name: another one, once a damaged one was mended.
auto identity_of(const std::filesystem::path& file) { return files::facts(file).value_or({}).identity; }

/// SQLite asks for this byte first in every other program. In our mode it doesn't, so each Quelvane asks
/// itself.
Result<OpenFile> take_from_others(const std::filesystem::path& file) {
  constexpr uint64_t kAskedForFirst = 0x40000000;
  OpenFile guard = TRY(files::open_to_write_over(file));
  TRY(platform::lock_byte(guard, kAskedForFirst));
  // Whoever had it until now may have put a mended one in its place.
  if (TRY(files::facts(guard)).identity != identity_of(file)) return error::io(EWOULDBLOCK);
  return guard;
}

/// Waits a moment for a process that is just ending. Nothing where the disk knows no such locks, or where no
/// file can be opened: SQLite's own lock remains.
Result<files_apart::File> keep_others_out(const std::filesystem::path& file) {
  const auto end_of_patience = std::chrono::steady_clock::now() + kPatience;
  for (;;) {
    Result<files_apart::File> guard = files_apart::open([&] { return take_from_others(file); });
    if (guard.ok()) return guard;
    if (guard.error().system_error != EWOULDBLOCK) return files_apart::File();
    if (std::chrono::steady_clock::now() > end_of_patience) return error::database("another program uses it");
    std::this_thread::sleep_for(50ms);
  }
}

/// A scan that reads the file ends this lock, and a thread that hangs keeps it beyond the end of the process.
/// We end it ourselves by opening the file once more.
void end_sqlites_own_lock(const std::filesystem::path& file) {
  files::open_regular(file).value_or(OpenFile());
}

}  // namespace

Result<std::shared_ptr<Database>> Database::open(const std::filesystem::path& folder) {
  TRY(error::or_tell("Failed to create app data dir", files::create_private_folder(folder)));

  const std::filesystem::path file = folder / "quelvane.db";
  keep_private(file);
  // Before anything reads it: what another process is just writing would look damaged, and be mended.
  files_apart::File guard = TRY(keep_others_out(file));
  const auto guarded = identity_of(file);
  TRY(mending::go_on(file));
  Sqlite writer = TRY(open_writer(file));
  if (identity_of(file) != guarded) guard = TRY(keep_others_out(file));
  if (guard) end_sqlites_own_lock(file);
  TRY(run_migrations(writer));
  logging::info("Database migrations complete");
  Sqlite first_reader = TRY(open_reader(file));
  Sqlite second_reader = TRY(open_reader(file));

  std::shared_ptr<Database> store(
      new Database(std::move(guard), std::move(writer), std::move(first_reader), std::move(second_reader)));
  TRY(store->load_exclusions());
  logging::info("Database initialized at \"{}\"", file.string());
  return store;
}

Database::Database(files_apart::File guard, Sqlite writer, Sqlite first_reader, Sqlite second_reader)
    : guard_(std::move(guard)),
      writer_(std::move(writer)),
      readers_{Locked<Sqlite>(std::move(first_reader)), Locked<Sqlite>(std::move(second_reader))} {}

Result<Database::Connection> Database::conn() {
  auto held = writer_.lock();
  if (!held.ok()) return error::database(held.error().message);
  // First, as nothing must be noted as done, such as a look at new files, before what was found there.
  write_unwritten(**held).ignore();
  return held;
}

Database::Connection Database::read() {
  for (auto& reader : readers_) {
    if (auto free = reader.try_lock_anyway()) return std::move(*free);
  }
  return readers_.front().lock_anyway();
}

}  // namespace db
