#include "base/security/passwords.h"

#include <sodium.h>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "base/security/md5.h"
#include "base/security/scrambler.h"
#include "base/settings/prefs.h"
#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"

namespace {

constexpr size_t kMaxPasswordLength = 255;

}  // namespace

int32_t uscPasswordKey() { return static_cast<int32_t>(CPrefs().getPrefInteger(kPasswordKeyPreference, 0)); }

bool uscHashString(const CXString& text, uint32_t guard, CXString* digest) {
  if (guard != kHashGuard) return fail(Error::kBadHashGuard);
  const std::string utf8 = text.toUtf8();
  char digits[kMD5TextSize];
  MD5String(digits, utf8.data(), std::strlen(utf8.c_str()));
  *digest = digits;
  return true;
}

bool passwordHasDigest(const CXString& password, const CXString& digest) {
  CXString own;
  if (!uscHashString(password, kHashGuard, &own)) return false;
  const std::string expected = own.toUtf8();
  const std::string stored = digest.toUtf8();
  return stored.size() == expected.size() && ::sodium_memcmp(stored.data(), expected.data(), stored.size()) == 0;
}

bool uscPutEncryptedPassword(IPack* pack, FourCC key, const CXString& password) {
  ByteWriter plain(ByteOrder::kBig);
  plain.utf16(password.view());
  const OwnedHandle scrambled = OwnedHandle::create();
  return scrambled &&
         uscEncryptText(uscPasswordKey(), plain.view().data(), static_cast<int32_t>(plain.size()), scrambled) &&
         SUCCEEDED(pack->recPutBytes(key, scrambled.data(), scrambled.size()));
}

bool uscGetDecryptedPassword(IPack* pack, FourCC key, CXString* password) {
  bool present = false;
  if (FAILED(pack->recHasKey(key, &present))) return false;
  if (!present) return true;

  int32_t size = 0;
  if (FAILED(pack->recGetItemInfo(key, nullptr, &size))) return false;
  const OwnedHandle scrambled = OwnedHandle::create(size);
  if (!scrambled || FAILED(pack->recGetData(key, scrambled.data(), &size))) return false;

  std::array<uint8_t, kMaxPasswordLength * sizeof(char16_t)> plain{};
  auto length = static_cast<int32_t>(plain.size());
  if (!uscDecryptText(uscPasswordKey(), scrambled, plain.data(), &length)) return false;
  *password = ByteReader(plain, ByteOrder::kBig).utf16(length / sizeof(char16_t));
  return true;
}
