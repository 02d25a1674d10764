#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/record.h"
#include "db/usage.h"

/// Who used the battery, as the system itself estimates it.
namespace usage {

enum class Whose { You, Windows };
constexpr std::array<std::pair<Whose, std::string_view>, 2> names(Whose) {
  return {{{Whose::You, "you"}, {Whose::Windows, "windows"}}};
}

struct BatteryShare {
  /// The program's key.
  std::string id;
  std::string name;
  db::AppKind kind = db::AppKind::Program;
  Whose whose = Whose::You;
  /// From 0 to 1, of what was used while on battery.
  double share = 0;

  static constexpr auto fields =
      record::fields(record::field("id", &BatteryShare::id), record::field("name", &BatteryShare::name),
                     record::field("kind", &BatteryShare::kind), record::field("whose", &BatteryShare::whose),
                     record::field("share", &BatteryShare::share));
};

struct BatteryView {
  /// Whether the system told anything; if not, why.
  bool said = false;
  std::optional<std::string> why;
  std::optional<std::string> read_at;
  std::optional<std::string> from;
  bool on_battery = false;
  std::vector<BatteryShare> apps;
  std::optional<double> screen_share;

  static constexpr auto fields = record::fields(
      record::field("said", &BatteryView::said), record::field("why", &BatteryView::why),
      record::field("read_at", &BatteryView::read_at), record::field("from", &BatteryView::from),
      record::field("on_battery", &BatteryView::on_battery), record::field("apps", &BatteryView::apps),
      record::field("screen_share", &BatteryView::screen_share));
};

}  // namespace usage
