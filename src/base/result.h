#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <variant>

#include "base/error.h"

/// A value or an AppError. It can't be dropped by accident: look at it, pass it up with TRY, or say ignore().
template <class T = void>
class [[nodiscard]] Result {
 public:
  Result(T value) : content_(std::in_place_index<0>, std::move(value)) {}
  Result(AppError error) : content_(std::in_place_index<1>, std::move(error)) {}

  bool ok() const { return content_.index() == 0; }

  /// Only after ok(); otherwise std::logic_error.
  T& value() & { return held(*this); }
  const T& value() const& { return held(*this); }
  T value() && { return std::move(held(*this)); }
  T* operator->() { return &held(*this); }
  const T* operator->() const { return &held(*this); }
  T& operator*() & { return held(*this); }
  const T& operator*() const& { return held(*this); }
  T operator*() && { return std::move(held(*this)); }  // so that `for (auto& row : *rows())` is sound

  T value_or(T other) && { return ok() ? std::get<0>(std::move(content_)) : std::move(other); }
  /// The value, or nothing; for callers to whom every failure means "there is none".
  std::optional<T> optional() && {
    return ok() ? std::optional<T>(std::get<0>(std::move(content_))) : std::nullopt;
  }

  /// Only after !ok().
  const AppError& error() const { return std::get<1>(content_); }

  /// The caller decided that a failure changes nothing here.
  void ignore() const {}

 private:
  template <class Self>
  static auto& held(Self& self) {
    if (!self.ok()) throw std::logic_error("value of a failed result: " + self.error().display());
    return std::get<0>(self.content_);
  }

  std::variant<T, AppError> content_;
};

template <>
class [[nodiscard]] Result<void> {
 public:
  Result() = default;
  Result(AppError error) : error_(std::move(error)) {}

  bool ok() const { return !error_; }
  void value() const {
    if (error_) throw std::logic_error("value of a failed result: " + error_->display());
  }
  /// Only after !ok().
  const AppError& error() const { return error_.value(); }
  void ignore() const {}

 private:
  std::optional<AppError> error_;
};

namespace error {

/// Passes a result on. Its failure becomes a sentence that begins with what failed: "Failed to save entry: No
/// space left on device".
template <class T>
Result<T> or_tell(std::string_view what_failed, Result<T> result, Kind kind = Kind::Config) {
  if (result.ok()) return result;
  return AppError{kind, std::string(what_failed) + ": " + result.error().message};
}

}  // namespace error

/// The value of a Result; a failure leaves the function with its error:
///
///   auto text = TRY(files::read(path, limit));
///
/// Not behind another value between braces, as in `Pair{a(), TRY(b())}`: when b fails, g++ never destroys
/// what a() gave. Between parentheses all is well.
#define TRY(expression)                                \
  __extension__({                                      \
    auto tried_ = (expression);                        \
    if (!tried_.ok()) return AppError(tried_.error()); \
    std::move(tried_).value();                         \
  })
