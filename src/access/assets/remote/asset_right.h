// The right by which a client uses an open stream or pixmap. It is asked for at first, and again whenever the user's
// rights have changed since. For one thread at a time.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "access/remote/rights.h"

class AssetRight {
 public:
  /// A refusal is reported.
  using Ask = std::function<bool(IUserInfo* user)>;

  /// Without `ask` everybody has it.
  AssetRight(Ask ask = {}) : ask_(std::move(ask)) {}

  bool isHeldBy(IUserInfo* user) {
    if (!ask_) return true;
    // Before they are asked for, as they may then be newer.
    auto present = remote::presentRights(user);
    if (granted_ && *granted_ == present) return true;
    if (!ask_(user)) return false;
    granted_ = std::move(present);
    return true;
  }

 private:
  Ask ask_;
  std::optional<std::shared_ptr<const UserRights>> granted_;
};
