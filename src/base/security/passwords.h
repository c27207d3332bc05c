// Passwords as digests, and scrambled inside packs. Safe on any thread.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"

class CXString;
struct IPack;

/// What every caller of `uscHashString` passes. It is no secret and does not enter the digest.
inline constexpr uint32_t kHashGuard = "Hash"_fcc;

/// The MD5 text of the text's UTF-8 form.
bool uscHashString(const CXString& text, uint32_t guard, CXString* digest);
/// Takes the same time wherever the digests differ. A text that is no digest belongs to no password.
bool passwordHasDigest(const CXString& password, const CXString& digest);

/// The preference that holds the scrambling key: 0 unless set. Writer and reader must have the same.
inline constexpr char kPasswordKeyPreference[] = "PasswordScramblingKey";
int32_t uscPasswordKey();

bool uscPutEncryptedPassword(IPack* pack, FourCC key, const CXString& password);

/// A pack without the item gives true and leaves the password alone.
bool uscGetDecryptedPassword(IPack* pack, FourCC key, CXString* password);
