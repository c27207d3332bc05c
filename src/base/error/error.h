// How a function fails: it records an error for the calling thread and tells its caller that it did not succeed.
//
//   if (!table_) return fail(EngineError::kTableClosed);          // E_FAIL or false, as the function returns
//   if (fd < 0) return fail(Error::kFileNotFound, path, SystemError{errno});
//
// The first error of a thread stays pending until somebody shows, collects or resets it. All state is per thread.
#pragma once

#include <concepts>
#include <cstdint>
#include <optional>
#include <source_location>
#include <string>
#include <string_view>
#include <type_traits>

#include "base/error/error_codes.h"
#include "platform/com/hresult.h"

/// A number of any module's error enum, together with the module and the place that named it.
struct ErrorCode {
  template <class E>
  requires std::is_enum_v<E> ErrorCode(E code, const char* moduleName = FOLIONIX_MODULE,
                                       std::source_location location = std::source_location::current())
      : number(static_cast<int32_t>(code)), shared(std::is_same_v<E, Error>), module(moduleName), where(location) {}

  int32_t number;
  bool shared;  ///< The message is in the base library's list, not in the module's.
  const char* module;
  std::source_location where;
};

/// The text for the "%s" of an error's message: UTF-16 text (a `CXString` too), UTF-8 text or a number.
struct ErrorParameter {
  ErrorParameter() = default;

  template <class T>
  requires std::convertible_to<const T&, std::u16string_view> ErrorParameter(const T& value)
      : text(std::u16string_view(value)) {}

  template <class T>
  requires(std::convertible_to<const T&, std::string_view> && !std::convertible_to<const T&, std::u16string_view>)
      ErrorParameter(const T& value)
      : text(fromUtf8(value)) {}

  template <std::integral T>
  ErrorParameter(T number) : text(fromUtf8(std::to_string(number))) {}

  std::optional<std::u16string> text;

 private:
  static std::u16string fromUtf8(std::string_view utf8);
};

/// An `errno` value that explains an error.
struct SystemError {
  int32_t number;
};

/// What `fail` answers: E_FAIL where an HRESULT is wanted, false where a bool is.
struct Failure {
  constexpr operator HRESULT() const { return E_FAIL; }
  constexpr operator bool() const { return false; }
};

/// Reports an error, which is dropped, shown or left pending as the thread's modes say.
[[gnu::cold]] Failure fail(ErrorCode code, ErrorParameter parameter = {}, std::optional<SystemError> cause = {});
[[gnu::cold]] Failure fail(ErrorCode code, SystemError cause);

/// `fail` for where the type must be a plain bool, as in a lambda. Always false.
[[gnu::cold]] bool reportError(ErrorCode code, ErrorParameter parameter = {}, std::optional<SystemError> cause = {});

/// The number of the thread's pending error, which stays pending; 0 when there is none.
int32_t pendingErrorCode();

template <class E>
requires std::is_enum_v<E>
bool isPendingError(E code) { return pendingErrorCode() == static_cast<int32_t>(code); }

/// Drops the pending error and empties the list of collected errors.
void uerResetError_func();

/// Drops the pending error alone.
void uerIgnoreError();

enum class uerMode : int32_t { kReport = 1, kSilent = 2 };
enum class uerShow : int32_t { kAtOnce = 1, kKeepPending = 2 };

/// The setters answer the previous value. Prefer the guards below.
uerMode uerGetMode();
uerMode uerSetMode_func(uerMode mode);
uerShow uerGetShow();
uerShow uerSetShow_func(uerShow show);

/// Sets one of the thread's modes for a scope.
template <class Mode, Mode (*set)(Mode), Mode kDefault>
class [[nodiscard]] ErrorModeGuard {
 public:
  explicit ErrorModeGuard(Mode mode = kDefault) : previous_(set(mode)) {}
  ErrorModeGuard(const ErrorModeGuard&) = delete;
  ErrorModeGuard& operator=(const ErrorModeGuard&) = delete;
  ~ErrorModeGuard() { set(previous_); }

 private:
  Mode previous_;
};

/// While it lives, the thread's reports are dropped.
using ErrorSilencer = ErrorModeGuard<uerMode, uerSetMode_func, uerMode::kSilent>;

/// While it lives, the thread's reports stay pending and are not shown.
using ErrorKeeper = ErrorModeGuard<uerShow, uerSetShow_func, uerShow::kKeepPending>;
