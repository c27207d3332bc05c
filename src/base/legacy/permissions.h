// User permissions in their older form: a list of records, each with a user's name and permission bits.
#pragma once

#include <cstdint>

#include "base/memory/handle.h"

struct uisString255;

/// A list whose one record, for the user with the empty name, has the default permissions.
bool urtNewUserPerms(Handle* list);
void urtDisposeUserPerms(Handle list);

// For one record of a list. The capacity is in bytes.
bool urtGetPermUserName(ConstHandle entry, int32_t capacity, uisString255* name);
bool urtSetPermUserName(const uisString255* name, Handle entry);
bool urtGetPermPermissions(ConstHandle entry, uint32_t* permissions);
bool urtSetPermPermissions(uint32_t permissions, Handle entry);
