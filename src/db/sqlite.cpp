#include "db/sqlite.h"

#include <cerrno>
#include <sqlite3.h>

namespace db {

std::optional<std::string> Row::text(int column) const {
  if (sqlite3_column_type(statement_, column) != SQLITE_TEXT) return std::nullopt;
  const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
  return std::string(text, static_cast<std::size_t>(sqlite3_column_bytes(statement_, column)));
}

std::optional<int64_t> Row::integer(int column) const {
  if (sqlite3_column_type(statement_, column) != SQLITE_INTEGER) return std::nullopt;
  return sqlite3_column_int64(statement_, column);
}

Result<Sqlite> Sqlite::open(const std::filesystem::path& file, std::chrono::milliseconds busy_time_out) {
  // Each connection is used by one thread at a time, so SQLite needs no lock of its own.
  constexpr int kFlags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_URI | SQLITE_OPEN_NOMUTEX;
  // Shared between processes, the index of the log would be a file that is mapped into memory: on a full
  // disk, writing there can end the program.
  constexpr const char* kForOneProcess = "unix-excl";
  sqlite3* opened = nullptr;
  const int status = sqlite3_open_v2(file.c_str(), &opened, kFlags, kForOneProcess);
  Sqlite connection(opened);
  if (opened == nullptr) return error::database(sqlite3_errstr(status));
  if (status != SQLITE_OK) return connection.failure();
  sqlite3_extended_result_codes(opened, 1);
  sqlite3_busy_timeout(opened, static_cast<int>(busy_time_out.count()));
  // The files beside the store stay when it is closed: on a full disk they could not be made anew.
  int stay = 1;
  sqlite3_file_control(opened, "main", SQLITE_FCNTL_PERSIST_WAL, &stay);
  return connection;
}

Result<> Sqlite::run(const char* statements) {
  if (sqlite3_exec(connection_.get(), statements, nullptr, nullptr, nullptr) != SQLITE_OK) return failure();
  return {};
}

void Sqlite::CloseConnection::operator()(sqlite3* connection) const { sqlite3_close_v2(connection); }

void Sqlite::Finalize::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

AppError Sqlite::failure() {
  sqlite3* connection = connection_.get();
  const int reason = sqlite3_errcode(connection) & 0xFF;
  const bool is_unreadable = sqlite3_extended_errcode(connection) == SQLITE_IOERR_CORRUPTFS;
  met_damage_ = met_damage_ || reason == SQLITE_CORRUPT || reason == SQLITE_NOTADB || is_unreadable;
  // On a full disk SQLite can't make the files beside the store, and only tells of an I/O error.
  const bool is_full = reason == SQLITE_IOERR && sqlite3_system_errno(connection) == ENOSPC;
  return error::database(is_full ? sqlite3_errstr(SQLITE_FULL) : sqlite3_errmsg(connection));
}

Result<Sqlite::Statement> Sqlite::prepare(std::string_view statement) {
  sqlite3_stmt* prepared = nullptr;
  const int status = sqlite3_prepare_v2(connection_.get(), statement.data(),
                                        static_cast<int>(statement.size()), &prepared, nullptr);
  if (status != SQLITE_OK) return failure();
  return Statement(prepared);
}

Result<Sqlite::RepeatedChange> Sqlite::prepare_change(std::string_view statement) {
  return RepeatedChange(*this, TRY(prepare(statement)));
}

Result<bool> Sqlite::step(sqlite3_stmt* statement) {
  const int status = sqlite3_step(statement);
  if (status == SQLITE_ROW) return true;
  if (status == SQLITE_DONE) return false;
  return failure();
}

Result<> Sqlite::bind(sqlite3_stmt* statement, int index, std::string_view text) {
  const char* bytes = text.data() == nullptr ? "" : text.data();
  if (sqlite3_bind_text64(statement, index, bytes, text.size(), SQLITE_TRANSIENT, SQLITE_UTF8) != SQLITE_OK) {
    return failure();
  }
  return {};
}

Result<> Sqlite::bind(sqlite3_stmt* statement, int index, int64_t number) {
  if (sqlite3_bind_int64(statement, index, number) != SQLITE_OK) return failure();
  return {};
}

Result<> Sqlite::bind(sqlite3_stmt* statement, int index, std::nullptr_t) {
  if (sqlite3_bind_null(statement, index) != SQLITE_OK) return failure();
  return {};
}

Result<> Sqlite::bind_all(sqlite3_stmt* statement, const std::vector<AnyValue>& values) {
  int index = 0;
  for (const AnyValue& value : values) {
    ++index;
    if (const auto* text = std::get_if<std::string>(&value)) TRY(bind(statement, index, *text));
    else if (const auto* number = std::get_if<int64_t>(&value)) TRY(bind(statement, index, *number));
    else TRY(bind(statement, index, nullptr));
  }
  return {};
}

void Sqlite::RepeatedChange::begin_anew() {
  sqlite3_reset(statement_.get());  // answers with the failure of the run before, which was told
}

Result<int> Sqlite::RepeatedChange::finish() {
  while (TRY(connection_->step(statement_.get()))) {
  }
  return sqlite3_changes(connection_->connection_.get());
}

}  // namespace db
