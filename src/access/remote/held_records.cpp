#include "access/remote/held_records.h"

namespace remote {

bool HeldRecords::set(IUserInfo* user, int64_t count) {
  const std::scoped_lock guard(lock_);
  if (!allowance_) allowance_ = queryInterface<IRecordAllowance>(user);
  if (!allowance_) return true;
  if (FAILED(allowance_->exchange(count_, count))) return false;
  count_ = count;
  return true;
}

void HeldRecords::clear() {
  const std::scoped_lock guard(lock_);
  if (allowance_) allowance_->exchange(count_, 0);
  count_ = 0;
}

}  // namespace remote
