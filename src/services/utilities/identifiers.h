// The texts that name users and options. No state.
#pragma once

#include "base/text/cxstring.h"
#include "platform/com/unknown.h"

/// What the IDs of the users that a server keeps itself begin with. The user's name follows.
inline constexpr char16_t kLocalUserIDPrefix[] = u"U:{98ca1422-0171-4d1d-8b84-8cdda4ab70ae}:";

/// Whom the process works for while nobody is logged on: the server itself, or the machine's user.
CXString getLocalUserName();

CXString getUserUIDByName(const CXString& name);
/// Of an object that answers IUserContext2; of the local user for null.
bool getUserUID(IUnknown* user, CXString* id);
/// Of the calling thread's user, else of the local one.
bool getUserUIDForCurrentUser(CXString* id);

/// The name under which an option with that id is stored.
CXString guidToLowerCaseString(const GUID& id);

/// Digits with three dots between them.
bool isIPAddress(std::string_view text);
