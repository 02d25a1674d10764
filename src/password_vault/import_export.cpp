/*
 * Writes the vault as CSV and takes in such lists from elsewhere. Import finds its columns by the
 * names in the header, so their order is free, then collects the usable rows and hands them to the
 * vault in one call. It knows all the columns that export writes except the category, which
 * becomes "Imported".
 */
#include <algorithm>
#include <initializer_list>

#include "base/ids.h"
#include "base/text.h"
#include "base/times.h"
#include "password_vault/csv.h"
#include "password_vault/vault.h"

namespace password_vault {

namespace {

/// Where a field stands in a row; nothing when the file has no such column.
using Column = std::optional<std::size_t>;

struct Columns {
  Column site_name;
  Column password;
  Column site_url;
  Column username;
  Column notes;
};

/// The first column that has one of these names.
Column find_column(const csv::Row& header, std::initializer_list<std::string_view> names) {
  // Header cells are compared trimmed and in lower case, so the names given must be lower case.
  // The leftmost matching column wins, whatever the order of the names: "title,name" gives the
  // title.
  const auto found = std::find_if(header.begin(), header.end(), [&](const std::string& cell) {
    return std::find(names.begin(), names.end(), text::lower(text::trim(cell))) != names.end();
  });
  return found == header.end() ? std::nullopt : Column(found - header.begin());
}

Result<Columns> read_header(const csv::Row& header) {
  Columns columns{
      .site_name = find_column(header, {"name", "title", "site_name"}),
      .password = find_column(header, {"password", "login_password"}),
      .site_url = find_column(header, {"url", "uri", "website", "site_url", "login_url", "login_uri"}),
      .username = find_column(header, {"user", "email", "username", "login_username"}),
      .notes = find_column(header, {"note", "notes", "comment", "comments"}),
  };
  if (!columns.site_name) {  // then the address is the only name there is
    columns.site_name = find_column(header, {"login_uri"});
    // Looked up again without "login_uri", so that one column does not serve as both name and
    // address. With "login_uri,login_password" the site's name is the address, and its URL stays
    // empty.
    columns.site_url = find_column(header, {"url", "uri", "website", "site_url", "login_url"});
  }
  if (!columns.site_name) {
    return error::config("Could not find a 'name' or 'site_name' column in CSV header.");
  }
  if (!columns.password) return error::config("Could not find a 'password' column in CSV header.");
  return columns;
}

// A missing column and a row that is too short both read as empty. The result points into the row
// and must not outlive it.
std::string_view cell(const csv::Row& row, Column column) {
  return column && *column < row.size() ? std::string_view(row[*column]) : "";
}

std::string trimmed(const csv::Row& row, Column column) { return std::string(text::trim(cell(row, column))); }

}  // namespace

Result<std::string> PasswordVault::export_to_csv() const {
  std::string text = "name,url,username,password,notes,category\n";
  for (const PasswordEntryView& view : TRY(list_entries())) {
    // The list has no passwords, so each entry is fetched by itself. One that fails ends the
    // export, and no partial text is returned.
    const PasswordEntry entry = TRY(get_entry(view.id));
    for (const std::string* value : {&entry.view.site_name, &entry.view.site_url, &entry.view.username,
                                     &entry.password, &entry.view.notes, &entry.view.category}) {
      text += csv::csv_escape(*value) + ',';
    }
    // The comma after the row's last value becomes its line end.
    text.back() = '\n';
  }
  return text;
}

Result<uint64_t> PasswordVault::import_from_csv(std::string_view text) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  // Left in, the mark would stick to the first header cell, and "name" would not be found there.
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  const auto header = csv::take_row(text);
  if (!header) return error::config("CSV file is empty or invalid.");
  const Columns columns = TRY(read_header(*header));
  const std::string now = times::rfc3339(times::now());
  std::vector<PasswordEntry> entries;
  while (const auto row = csv::take_row(text)) {
    const std::string site_name = trimmed(*row, columns.site_name);
    // Blanks at its ends belong to a password.
    const std::string_view password = cell(*row, columns.password);
    // Blank lines end here too: they come as a row with one empty cell.
    if (site_name.empty() || text::trim(password).empty()) continue;
    entries.push_back({.view = {.id = ids::uuid(),
                                .site_name = site_name,
                                .site_url = trimmed(*row, columns.site_url),
                                .username = trimmed(*row, columns.username),
                                .notes = trimmed(*row, columns.notes),
                                .category = "Imported",
                                .created_at = now,
                                .updated_at = now},
                       .password = std::string(password)});
  }
  // On failure no count is returned. With no usable row the list is empty and the count 0.
  TRY(add_entries(entries));
  return entries.size();
}

}  // namespace password_vault
