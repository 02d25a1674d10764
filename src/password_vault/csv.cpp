/*
 * Reads and writes cells so that commas, quotes and line ends inside them survive. take_row eats
 * the text from the front, so calling it repeatedly gives row after row.
 */
#include "password_vault/csv.h"

#include <utility>

namespace password_vault::csv {

std::optional<Row> take_row(std::string_view& text) {
  Row row;
  std::string cell;
  const auto take = [&text](char expected) {
    if (!text.starts_with(expected)) return false;
    text.remove_prefix(1);
    return true;
  };
  for (bool quoted = false; !text.empty();) {
    const char c = text.front();
    text.remove_prefix(1);
    if (quoted) {
      // Inside quotes two quotes stand for one; a single one ends the quoting.
      if (c != '"' || take('"')) cell += c;
      else quoted = false;
    } else if (c == '"') {
      quoted = true;
    } else if (c == ',') {
      row.push_back(std::exchange(cell, {}));
    } else if (c == '\n' || c == '\r') {
      // "\r\n" is one line end, not two.
      if (c == '\r') take('\n');
      row.push_back(std::move(cell));
      return row;
    } else {
      cell += c;
    }
  }
  // After a last line end nothing is left, but "a," still gives two cells.
  if (cell.empty() && row.empty()) return std::nullopt;
  row.push_back(std::move(cell));
  return row;
}

std::string csv_escape(std::string_view cell) {
  if (cell.find_first_of(",\"\n\r") == cell.npos) return std::string(cell);
  std::string quoted = "\"";
  for (const char c : cell) {
    if (c == '"') quoted += '"';
    quoted += c;
  }
  return quoted + '"';
}

}  // namespace password_vault::csv
