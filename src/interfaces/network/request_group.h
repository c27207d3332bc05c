// Also offered by targets: requests that need not wait for each other's answers.
#pragma once

#include <span>

#include "base/error/error_state.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

struct GroupedRequest {
  int32_t code = 0;
  CInterfacePtr<IPack> request{};
  bool succeeded = false;
  CInterfacePtr<IPack> reply{};  ///< Null when the answer has none.
  SavedError failure{};
};

struct IRequestGroup : IUnknown {
  static constexpr IID kIID = "C08FBE49-2D66-4DA9-BD10-9ABF95B9807B"_guid;

  /// Sends all of them before it waits for the first answer, so they take the time of one. The peer may handle them in
  /// any order. Each has its own outcome, and the call none.
  virtual HRESULT sendAll(std::span<GroupedRequest> requests, uint32_t timeoutMs) = 0;
};
