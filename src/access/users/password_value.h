// Passwords on their way into the users catalog. No state.
#pragma once

#include "base/text/cxstring.h"

struct IFieldProperties;
struct IPack;
struct IRecord;

/// What a new user has in place of a digest. It belongs to no password.
inline constexpr char16_t kNoPassword[] = u"$NO_PASSWORD$";

/// Puts the plain text in place of the scrambled one. A pack without a password stays as it is.
bool unscramblePasswordValue(IPack* user);

/// Puts the digest in place of a password. What is stored for one already stays as it is.
bool digestPassword(CXString* password);
/// The same for the values of a user's record that come from a program. The password then also has a new date. Other
/// catalogs have no such field.
bool digestPasswordValue(IFieldProperties* fields, IRecord* values);
