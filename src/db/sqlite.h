#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <sqlite3.h>
#include <string>
#include <string_view>

#include "base/result.h"

namespace db {

/// The current row of a statement. A column that holds another type than the one asked for reads as nothing,
/// so that the caller decides whether to skip the row or to fill in a default.
class Row {
 public:
  explicit Row(sqlite3_stmt* statement) : statement_(statement) {}
  std::optional<std::string> text(int column) const;
  std::optional<int64_t> integer(int column) const;

 private:
  sqlite3_stmt* statement_;
};

/// One connection to the store's file, for one thread at a time. Failures are Database errors with SQLite's
/// own text.
class Sqlite {
 public:
  static Result<Sqlite> open(const std::filesystem::path& file, std::chrono::milliseconds busy_time_out);

  /// Runs several statements without parameters.
  Result<> run(const char* statements);

  /// Runs one statement and returns how many rows it changed. Values: texts, whole numbers and optional ones
  /// of these.
  template <class... Values>
  Result<int> change(std::string_view statement, const Values&... values) {
    Statement prepared = TRY(prepare(statement));
    TRY(bind_all(prepared.get(), values...));
    while (TRY(step(prepared.get()))) {
    }
    return sqlite3_changes(connection_.get());
  }

  /// Calls `read` with every row. A failure between two rows is a failure of the whole.
  template <class Read, class... Values>
  Result<> query(std::string_view statement, Read read, const Values&... values) {
    Statement prepared = TRY(prepare(statement));
    TRY(bind_all(prepared.get(), values...));
    while (TRY(step(prepared.get()))) read(Row(prepared.get()));
    return {};
  }

  /// Runs `work` as a whole: when it fails or throws, the file stays as it was.
  template <class Work>
  Result<> in_transaction(Work work) {
    TRY(run("BEGIN"));
    Undo undo{*this};
    TRY(work());
    TRY(run("COMMIT"));
    undo.needed = false;
    return {};
  }

 private:
  struct CloseConnection {
    void operator()(sqlite3* connection) const { sqlite3_close_v2(connection); }
  };
  struct Finalize {
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
  };
  using Statement = std::unique_ptr<sqlite3_stmt, Finalize>;
  struct Undo {
    Sqlite& connection;
    bool needed = true;
    ~Undo() {
      if (needed) connection.run("ROLLBACK").ignore();
    }
  };

  explicit Sqlite(sqlite3* connection) : connection_(connection) {}

  AppError failure() const;
  Result<Statement> prepare(std::string_view statement);
  /// True for a row, false at the end.
  Result<bool> step(sqlite3_stmt* statement);

  Result<> bind(sqlite3_stmt* statement, int index, std::string_view text);
  Result<> bind(sqlite3_stmt* statement, int index, int64_t number);
  Result<> bind(sqlite3_stmt* statement, int index, std::nullptr_t);
  template <class Value>
  Result<> bind(sqlite3_stmt* statement, int index, const std::optional<Value>& value) {
    return value ? bind(statement, index, *value) : bind(statement, index, nullptr);
  }
  template <class... Values>
  Result<> bind_all([[maybe_unused]] sqlite3_stmt* statement, const Values&... values) {
    Result<> bound;
    int index = 0;
    ((bound.ok() ? void(bound = bind(statement, ++index, values)) : void()), ...);
    return bound;
  }

  std::unique_ptr<sqlite3, CloseConnection> connection_;
};

}  // namespace db
