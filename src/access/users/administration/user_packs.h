// Users in the form in which they are administered. No state; failures are left in the thread's error state.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "access/users/permission_tree.h"
#include "access/users/user_fields.h"
#include "base/pack/pack.h"

namespace user_packs {

enum class Passwords { kLeftOut, kAsDigests };

/// The user's values in these fields, each with the field's GUID.
std::optional<Pack> getUserFieldValues(IRecord* user, const std::vector<const FieldDescription*>& fields);
std::vector<const FieldDescription*> administeredFields(const UserFields& fields, Passwords passwords);

/// With the values, and the names of the roles.
std::optional<Pack> packUser(const UserFields& fields, const PermissionTree& tree, IRecord* user, const CXString& name,
                             Passwords passwords);

std::optional<CXString> loginNameOf(const UserFields& fields, IRecord* user);

/// A value as `getUserFieldValues` writes it. False, with an error, for one of another type.
bool readValue(PackView value, const FieldDescription& field, IRecord* change);

CInterfacePtr<IQuery> everybody();
/// Visits the users until `visit` fails, with the values of these fields and the categories. Who is deleted meanwhile
/// is passed over.
bool forEachUser(const UserFields& fields, IQuery* query, const std::vector<int32_t>& wanted,
                 const std::function<bool(IRecord*)>& visit);

}  // namespace user_packs
