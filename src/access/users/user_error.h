// The errors of log-ons and of the administration of users, besides those of AccessError.
#pragma once

#include "access/access_error.h"

enum class UserError : int32_t {
  kNoUserForKey = 55,
  kLogOnRefused = 99,
  kAccountInactive = 104,  ///< The parameter of this and the next three is the user or the role.
  kRoleExists = 110,
  kUserExists = 111,
  kRoleNotFound = 112,
  kUserNotFound = 113,
  kAdministratorsPassword = 117,
  kPasswordMustChange = 505,
  kCategoryHidesRecords = 511,  ///< The parameter is the role.
  kFilterChanged = 512,         ///< By somebody else. The parameter is the catalog.
};
