#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Comma-separated text, as spreadsheets and password managers write it.
namespace password_vault::csv {

using Row = std::vector<std::string>;

/// Takes the next row off the front of the text; nothing at its end. Any text has rows: a quote that is never
/// closed takes all the rest into its cell.
std::optional<Row> take_row(std::string_view& text);

/// A cell between quotes where it needs them.
std::string csv_escape(std::string_view cell);

}  // namespace password_vault::csv
