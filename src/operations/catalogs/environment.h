// What the record operations need to know of the user behind an asset-handling environment.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

class CPictaraSession;
struct CAppEnv;
struct ICatalog;
struct IPack;

/// Borrowed: a session outlives its environments. Null when the environment belongs to none.
CPictaraSession* sessionOf(CAppEnv* env);

std::vector<GUID> quickSearchFieldsOf(CPictaraSession* session);

/// What a new record gets from the template when this user applies it. An empty name stands for the only template that
/// he may use; without just one, `*permissions` stays null.
bool findPermissionTemplate(CAppEnv* env, ICatalog* catalog, const CXString& name, IPack** permissions);
