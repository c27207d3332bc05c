// Who a login name stands for, and what a user's record says about the account. No state.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

class UserFields;
struct IRecord;

/// Guests log on with an empty name. They have one of their own in the settings, which may be empty too.
CXString loginNameFor(const CXString& name);
bool isGuestName(const CXString& name);
bool isAdministratorName(const CXString& name);

struct AccountState {
  bool mayLogOn() const;

  bool isActive = true;
  std::optional<uint32_t> expiryDate;
};

AccountState accountStateOf(const UserFields& fields, IRecord* user);

/// Who checks the user's password. Nothing when the record cannot be read; nobody's class id for an unknown value.
std::optional<CLSID> providerOf(const UserFields& fields, IRecord* user);
