#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "base/result.h"

struct sqlite3;
struct sqlite3_stmt;

namespace db {

/// The current row of a statement. A column that holds another type than the one asked for reads as nothing,
/// so that the caller decides whether to skip the row or to fill in a default.
class Row {
 public:
  explicit Row(sqlite3_stmt* statement) : statement_(statement) {}
  std::optional<std::string> text(int column) const;
  std::optional<int64_t> integer(int column) const;
  /// The first `count` columns, when every one holds a text.
  template <std::size_t count>
  std::optional<std::array<std::string, count>> texts() const {
    std::array<std::string, count> all;
    for (std::size_t column = 0; column < count; ++column) {
      std::optional<std::string> value = text(static_cast<int>(column));
      if (!value) return std::nullopt;
      all[column] = std::move(*value);
    }
    return all;
  }

 private:
  sqlite3_stmt* statement_;
};

/// What a column of any of our tables may hold.
using AnyValue = std::variant<std::nullptr_t, int64_t, std::string>;

/// One connection to the store's file, for one thread at a time. Failures are Database errors with SQLite's
/// own text. While one is open, other processes are locked out of the file, until this process closes it
/// anywhere, even after only reading it.
class Sqlite {
 public:
  static Result<Sqlite> open(const std::filesystem::path& file, std::chrono::milliseconds busy_time_out);

  /// Whether one of the failures so far came from damage to the file. A full disk, a lock or a missing right
  /// is none.
  bool met_damage() const { return met_damage_; }

  /// Runs several statements without parameters.
  Result<> run(const char* statements);

  /// Runs one statement and returns how many rows it changed. Values: texts, whole numbers and optional ones
  /// of these.
  template <class... Values>
  Result<int> change(std::string_view statement, const Values&... values);

  /// The same for a statement that runs many times, with other values each time. Not to be kept beyond the
  /// connection.
  class RepeatedChange;
  Result<RepeatedChange> prepare_change(std::string_view statement);

  /// Calls `read` with every row. A failure between two rows is a failure of the whole, and so is one that
  /// `read` returns.
  template <class Read, class... Values>
  Result<> query(std::string_view statement, Read read, const Values&... values) {
    Statement prepared = TRY(prepare(statement));
    TRY(bind_all(prepared.get(), values...));
    while (TRY(step(prepared.get()))) {
      const Row row(prepared.get());
      if constexpr (std::is_void_v<std::invoke_result_t<Read, const Row&>>) read(row);
      else TRY(read(row));
    }
    return {};
  }

  /// What `read` makes of the rows, in their order. A row that it makes nothing of is left out.
  template <class Read, class... Values>
  auto list(std::string_view statement, Read read, const Values&... values)
      -> Result<std::vector<typename std::invoke_result_t<Read, const Row&>::value_type>> {
    std::vector<typename std::invoke_result_t<Read, const Row&>::value_type> items;
    TRY(query(
        statement,
        [&](const Row& row) {
          if (auto item = read(row)) items.push_back(std::move(*item));
        },
        values...));
    return items;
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
    void operator()(sqlite3* connection) const;
  };
  struct Finalize {
    void operator()(sqlite3_stmt* statement) const;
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

  AppError failure();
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
  Result<> bind_all(sqlite3_stmt* statement, const std::vector<AnyValue>& values);
  template <class... Values>
  Result<> bind_all([[maybe_unused]] sqlite3_stmt* statement, const Values&... values) {
    Result<> bound;
    int index = 0;
    ((bound.ok() ? void(bound = bind(statement, ++index, values)) : void()), ...);
    return bound;
  }

  std::unique_ptr<sqlite3, CloseConnection> connection_;
  bool met_damage_ = false;
};

class Sqlite::RepeatedChange {
 public:
  /// How many rows it changed.
  template <class... Values>
  Result<int> run(const Values&... values) {
    begin_anew();
    TRY(connection_->bind_all(statement_.get(), values...));
    return finish();
  }

 private:
  friend class Sqlite;
  RepeatedChange(Sqlite& connection, Statement statement)
      : connection_(&connection), statement_(std::move(statement)) {}

  void begin_anew();
  Result<int> finish();

  Sqlite* connection_;
  Statement statement_;
};

template <class... Values>
Result<int> Sqlite::change(std::string_view statement, const Values&... values) {
  RepeatedChange once = TRY(prepare_change(statement));
  return once.run(values...);
}

}  // namespace db
