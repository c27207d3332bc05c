// The one place where a server decides whether a user may log on. Safe to call from any thread.
#pragma once

#include "base/text/cxstring.h"

/// Accepts the server's administrator by the hash in the preferences, and accounts of the
/// machine through PAM. A refusal is reported. `isAdministrator` (may be null) tells whether the
/// name is the administrator's, whatever the result.
bool secCheckPassword(const CXString& userName, const CXString& password, bool* isAdministrator);

/// Whether a server's administrator logs on under that name, in any case.
bool secIsAdministratorName(const CXString& userName);

/// Gives the server's administrator another password, in the preferences and in the configuration file.
bool secSetAdministratorPassword(const CXString& password);

/// Whether PAM accepts an account of the machine, which may take seconds. Reports nothing.
bool secCheckAccount(const CXString& userName, const CXString& password);
