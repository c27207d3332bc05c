// The rest of the per-thread error state: the pending error as an object, and collecting during batch work.
// Code that only fails needs no more than base/error/error.h.
//
// A report is kept as plain data and becomes an `IOrvidErrorInfo` only when somebody asks for the object, so failing
// is cheap and needs no component.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "base/error/error.h"

class CXString;
struct IOrvidErrorInfo;
struct IOrvidErrorList;
struct tRsrcFileRec;
struct uisString255;

/// Reports an error whose message is string `code` of `strings`. True only for code 0. Prefer `fail`.
bool uerNoModuleErr_func(int32_t code, const tRsrcFileRec* strings, std::optional<SystemError> cause,
                         ErrorParameter parameter, const char* module, const char* file, int32_t line);

/// The same with the base library as the module.
bool uerNoError_func(int32_t code, std::optional<SystemError> cause, ErrorParameter parameter, const char* file,
                     int32_t line);

/// Reads the pending error's code (0 for none) and parameter; either may be null. While reports are silenced, this
/// also drops the error.
void uerGetError_func(int32_t* code, int32_t capacityBytes = 0, uisString255* parameter = nullptr);

/// The parameter text of the pending error, which stays pending.
std::u16string pendingErrorParameter();

/// Shows the error or leaves it pending, as a report would. E_FAIL, or S_OK for null.
HRESULT uerSetErrorInfoAsError(IOrvidErrorInfo* error);

/// Makes the error the pending one; E_FAIL when there is one already. While reports are silenced nothing is stored.
HRESULT setPendingErrorInfo(IOrvidErrorInfo* error);

/// Hands the pending error to the caller and leaves none; E_FAIL and null when there is none.
HRESULT takePendingErrorInfo(IOrvidErrorInfo** error);

/// The same for its text alone. Empty when there is none.
CXString takePendingErrorText();

class PendingError;

/// Whether an error says that a record doesn't exist. After any other it may be there, and only can't be read now.
constexpr bool meansNoSuchRecord(int32_t code) { return code == static_cast<int32_t>(Error::kRecordNotFound); }

/// An error taken out of a thread, to be raised later or on another thread.
class SavedError {
 public:
  /// Takes the calling thread's pending error, if it has one.
  static SavedError take();

  /// What `work` reports, whatever the thread does with its errors. Nobody hears of it before `report`.
  template <class Work>
  static SavedError of(Work&& work) {
    const SavedError earlier = take();
    const ErrorModeGuard<uerMode, uerSetMode_func, uerMode::kReport> reporting;
    const ErrorKeeper unseen;
    work();
    SavedError own = take();
    earlier.restore();
    return own;
  }

  /// Reports it as `fail` would.
  void report() const;

  /// Makes it the calling thread's pending error, unless there is one or reports are silenced.
  void restore() const;

  /// 0 when empty.
  int32_t code() const;

  /// Empty when there is none.
  CXString text() const;
  explicit operator bool() const { return error_ != nullptr; }

 private:
  std::shared_ptr<const PendingError> error_;
};

/// Collecting nests. Meanwhile reports stay pending; the outermost end shows the list, if the show mode allows.
bool uerBeginCollectingErrors();
bool uerEndCollectingErrors();
bool uerIsCollectingErrors();

/// Moves the pending error into the list, with a text that says what was being worked on.
bool uerCollectLastError(std::u16string_view context = {});

/// Adds what the work has to do without, such as a program that is not installed, to the list that the user will be
/// shown: once, however often it is reported. No failure, so it joins no list from which somebody learns of those.
void remarkOnce(ErrorCode code, ErrorParameter parameter = {});

/// A new reference to the thread's list; false when it is not collecting.
bool uerGetCollectedErrors(IOrvidErrorList** errors);

/// True while `uerEndCollectingErrors` runs.
bool uerGetShowErrorsActive();

/// Collects errors for a scope.
class [[nodiscard]] ErrorCollector {
 public:
  ErrorCollector() : begun_(uerBeginCollectingErrors()) {}
  ErrorCollector(const ErrorCollector&) = delete;
  ErrorCollector& operator=(const ErrorCollector&) = delete;
  ~ErrorCollector() {
    if (begun_) uerEndCollectingErrors();
  }

 private:
  bool begun_;
};

/// A thread's error settings, to carry into work that another thread does for it. The list is borrowed.
struct uerLSErrorData {
  uerMode mode = uerMode::kReport;
  uerShow show = uerShow::kAtOnce;
  IOrvidErrorList* collectedErrors = nullptr;
  uint32_t collectingDepth = 0;
};

void uerGetLSErrorData(uerLSErrorData* data);
void uerSetLSErrorData(const uerLSErrorData* data);
