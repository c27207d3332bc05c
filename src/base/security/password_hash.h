// Passwords that only ever need to be checked, stored as salted hashes. Safe to call from any thread.
#pragma once

#include <optional>

#include "base/text/cxstring.h"

/// Differs on every call; the empty password stays empty. Nothing, with the error recorded, when memory runs out.
std::optional<CXString> hashPassword(const CXString& password);

/// `stored` is such a hash, or a password that an older version stored as it was.
bool passwordMatches(const CXString& stored, const CXString& typed);

bool isPasswordHash(const CXString& stored);
