#include "db/stored_rows.h"

#include <algorithm>
#include <optional>
#include <string_view>

namespace db {

namespace {

constexpr char kLeafOfTable = 0x0d;
/// More than any table of ours has columns.
constexpr std::size_t kMostValues = 100;

/// Takes what it reads off the front of the bytes; nothing once they don't suffice.
std::optional<std::string_view> take(std::string_view& bytes, uint64_t size) {
  if (size > bytes.size()) return std::nullopt;
  const std::string_view taken = bytes.substr(0, static_cast<std::size_t>(size));
  bytes.remove_prefix(taken.size());
  return taken;
}

/// Seven bits a byte while the eighth is set, but all eight of a ninth one.
std::optional<uint64_t> take_number(std::string_view& bytes) {
  uint64_t number = 0;
  for (int count = 1; count <= 9; ++count) {
    const auto next = take(bytes, 1);
    if (!next) return std::nullopt;
    const auto byte = static_cast<unsigned char>(next->front());
    if (count == 9) return number << 8 | byte;
    number = number << 7 | (byte & 0x7f);
    if (byte < 0x80) return number;
  }
  return std::nullopt;
}

int64_t signed_number(std::string_view bytes) {
  const auto unused = static_cast<int>(8 * (8 - bytes.size()));
  return static_cast<int64_t>(big_endian(bytes) << unused) >> unused;
}

/// What has no room on its row's page goes on in a chain of others.
std::optional<std::string> take_content(std::string_view cell, uint64_t size, const StoredPages& pages,
                                        Rest& rest) {
  if (size > pages.numbers().size() * pages.size()) return std::nullopt;
  const uint64_t room = pages.size(), most = room - 35;
  const uint64_t least = (room - 12) * 32 / 255 - 23;
  const uint64_t fitting = least + (size - least) % (room - 4);
  const auto here = take(cell, size <= most ? size : fitting <= most ? fitting : least);
  if (!here || size - here->size() > rest) return std::nullopt;
  std::string content(*here);
  std::string page(cell.substr(0, 4));
  while (content.size() < size) {
    page = pages.page(static_cast<uint32_t>(big_endian(std::string_view(page).substr(0, 4))));
    if (page.empty() || rest < room) return std::nullopt;
    rest -= room;  // only now: what damage made up leads nowhere, and must not cost others theirs
    content += std::string_view(page).substr(4, static_cast<std::size_t>(size - content.size()));
  }
  return content;
}

std::optional<AnyValue> take_value(std::string_view& body, uint64_t type) {
  constexpr int kSizes[] = {0, 1, 2, 3, 4, 6, 8, 8, 0, 0};
  if (type == 10 || type == 11) return std::nullopt;
  const auto bytes = take(body, type < 12 ? kSizes[type] : (type - 12) / 2);
  if (!bytes) return std::nullopt;
  if (type >= 1 && type <= 6) return signed_number(*bytes);
  if (type == 8 || type == 9) return static_cast<int64_t>(type - 8);
  if (type > 12 && type % 2 == 1) return std::string(*bytes);
  return nullptr;
}

/// First the types of all values, then the values.
std::optional<std::vector<AnyValue>> values_in(std::string_view content) {
  std::string_view body = content;
  const auto size_of_types = take_number(body);
  if (!size_of_types || *size_of_types > content.size()) return std::nullopt;
  std::string_view types = content.substr(0, static_cast<std::size_t>(*size_of_types));
  body = content.substr(types.size());
  take_number(types);
  std::vector<AnyValue> values;
  while (!types.empty()) {
    if (values.size() == kMostValues) return std::nullopt;
    const auto type = take_number(types);
    auto value = type ? take_value(body, *type) : std::nullopt;
    if (!value) return std::nullopt;
    values.push_back(*std::move(value));
  }
  return values;
}

std::optional<StoredRow> row_in(std::string_view cell, const StoredPages& pages, Rest& rest) {
  const auto size = take_number(cell);
  const auto number = size ? take_number(cell) : std::nullopt;
  const auto content = number ? take_content(cell, *size, pages, rest) : std::nullopt;
  auto values = content ? values_in(*content) : std::nullopt;
  if (!values) return std::nullopt;
  return StoredRow{static_cast<int64_t>(*number), *std::move(values)};
}

/// What the page has behind the file's own head.
std::string_view part_for_rows(std::string_view whole, uint32_t page) {
  if (page == 1) take(whole, 100);
  return whole;
}

std::optional<StoredRow> row_on(std::string_view whole, uint32_t page, std::size_t place,
                                const StoredPages& pages, Rest& rest) {
  std::string_view places = part_for_rows(whole, page), cell = whole;
  if (!take(places, 8 + 2 * place)) return std::nullopt;
  const auto begin = take(places, 2);
  // SQLite, too, passes over the bits that would lead out of the page.
  if (!begin || !take(cell, big_endian(*begin) % pages.size())) return std::nullopt;
  return row_in(cell, pages, rest);
}

}  // namespace

Rest rest_of(const StoredPages& pages) { return Rest{4} * pages.numbers().size() * pages.size(); }

void read_rows(const StoredPages& pages, uint32_t page, Rest& rest,
               const std::function<void(std::size_t place, const StoredRow& row)>& found) {
  const std::string whole = pages.page(page);
  const std::string_view head = part_for_rows(whole, page);
  if (!head.starts_with(kLeafOfTable)) return;
  const uint64_t count = std::min<uint64_t>(big_endian(head.substr(3, 2)), head.size() / 2);
  for (std::size_t place = 0; place < count; ++place) {
    if (const auto row = row_on(whole, page, place, pages, rest)) found(place, *row);
  }
}

std::optional<StoredRow> row_at(const StoredPages& pages, uint32_t page, std::size_t place, Rest& rest) {
  return row_on(pages.page(page), page, place, pages, rest);
}

}  // namespace db
