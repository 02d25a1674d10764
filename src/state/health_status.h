#pragma once

#include <array>
#include <string_view>
#include <utility>

/// The verdict on a part of the computer, on a thing that is plugged in, or on a website. The worse, the
/// greater.
enum class HealthStatus { Ok, NotAvailable, Warning, Failing };

constexpr std::array<std::pair<HealthStatus, std::string_view>, 4> names(HealthStatus) {
  return {{{HealthStatus::Ok, "ok"},
           {HealthStatus::NotAvailable, "not_available"},
           {HealthStatus::Warning, "warning"},
           {HealthStatus::Failing, "failing"}}};
}
