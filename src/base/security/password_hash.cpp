#include "base/security/password_hash.h"

#include <sodium.h>

#include "base/error/error.h"

std::optional<CXString> hashPassword(const CXString& password) {
  if (password.isEmpty()) return password;
  const std::string text = password.toUtf8();
  char hash[crypto_pwhash_STRBYTES];
  if (sodium_init() < 0 || crypto_pwhash_str(hash, text.data(), text.size(), crypto_pwhash_OPSLIMIT_INTERACTIVE,
                                             crypto_pwhash_MEMLIMIT_INTERACTIVE) != 0) {
    fail(Error::kOutOfMemory);
    return std::nullopt;
  }
  return CXString(hash);
}

bool passwordMatches(const CXString& stored, const CXString& typed) {
  if (!isPasswordHash(stored)) return stored == typed;
  const std::string text = typed.toUtf8();
  return sodium_init() >= 0 && crypto_pwhash_str_verify(stored.toUtf8().c_str(), text.data(), text.size()) == 0;
}

bool isPasswordHash(const CXString& stored) { return stored.startsWith(crypto_pwhash_STRPREFIX); }
