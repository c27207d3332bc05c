// What a stub's list of records counts towards the allowance of its connection. Safe to call from any thread.
#pragma once

#include <mutex>

#include "interfaces/network/record_allowance.h"
#include "interfaces/network/user_info.h"
#include "platform/com/interface_ptr.h"

namespace remote {

class HeldRecords {
 public:
  HeldRecords() = default;
  HeldRecords(const HeldRecords&) = delete;
  HeldRecords& operator=(const HeldRecords&) = delete;
  ~HeldRecords() { clear(); }

  /// False, with the error, when that is too much; the caller then lets go of the records. Always true without a
  /// connection.
  bool set(IUserInfo* user, int64_t count);
  void clear();

 private:
  std::mutex lock_;
  CInterfacePtr<IRecordAllowance> allowance_;
  int64_t count_ = 0;
};

}  // namespace remote
