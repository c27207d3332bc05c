// The one place where a server decides whether a user may log on. Safe to call from any thread.
#pragma once

#include "base/text/cxstring.h"

inline constexpr char kAdministratorNamePref[] = "{CF239C00-95B6-11d3-A72C-0080AD783065}";
/// The MD5 digest of the password's UTF-8 form, as lower-case hexadecimal digits.
inline constexpr char kAdministratorDigestPref[] = "{40884B10-D7F7-11d3-9F7F-0080AD783050}";

/// Accepts the server's administrator by the digest in the preferences, and accounts of the
/// machine through PAM. A refusal is reported. `isAdministrator` (may be null) tells whether the
/// name is the administrator's, whatever the result.
bool secCheckPassword(const CXString& userName, const CXString& password, bool* isAdministrator);
