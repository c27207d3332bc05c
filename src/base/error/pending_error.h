// One error inside the error state: a report as it was made, or an error object that was handed in.
#pragma once

#include <optional>
#include <string>
#include <variant>

#include "interfaces/errors/error_info.h"
#include "platform/com/interface_ptr.h"

struct ErrorReport {
  int32_t code = 0;
  std::optional<int32_t> systemError;
  std::optional<std::u16string> parameter;

  /// When absent, it is looked up in the list of `module`, or of the base library for a shared code.
  std::optional<std::u16string> message;
  bool shared = false;

  std::string module;
  std::string file;
  int32_t line = 0;
};

class PendingError {
 public:
  explicit PendingError(ErrorReport report) : error_(std::move(report)) {}
  explicit PendingError(IOrvidErrorInfo* object) : error_(CInterfacePtr(object)) {}

  /// That of a user cancel for whatever the user cancelled.
  int32_t code() const;
  std::u16string parameter() const;

  /// Empty while the component layer is not running.
  CInterfacePtr<IOrvidErrorInfo> toObject() const;

 private:
  std::variant<ErrorReport, CInterfacePtr<IOrvidErrorInfo>> error_;
};

struct tRsrcFileRec;

/// String `code` of the list, looked up without reporting anything.
std::u16string loadErrorMessage(const tRsrcFileRec& strings, int32_t code);
