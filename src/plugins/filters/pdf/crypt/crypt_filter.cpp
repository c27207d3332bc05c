/*
 * Turns a password into the key of a file, and that into a key for each object, with which strings
 * and streams are encrypted and decrypted. AuthenticateUser derives key_ and proves it by
 * computing the start of userCheck again. AuthenticateOwner recovers the user's password from
 * ownerCheck and hands it to AuthenticateUser, so both end with the same key_. Decrypt and Encrypt
 * return nothing until one of them has succeeded, and a later failed attempt shuts the filter
 * again.
 */
#include "plugins/filters/pdf/crypt/crypt_filter.h"

#include <sys/random.h>

#include <functional>
#include <numeric>

#include "base/security/md5.h"
#include "plugins/filters/pdf/crypt/aes.h"

namespace {

using Bytes = CCryptFilter::Bytes;

constexpr uint8_t kPadding[32] = {0x28, 0xBF, 0x4E, 0x5E, 0x4E, 0x75, 0x8A, 0x41, 0x64, 0x00, 0x4E,
                                  0x56, 0xFF, 0xFA, 0x01, 0x08, 0x2E, 0x2E, 0x00, 0xB6, 0xD0, 0x68,
                                  0x3E, 0x80, 0x2F, 0x0C, 0xA9, 0xFE, 0x64, 0x53, 0x69, 0x7A};
constexpr int kKeyRounds = 50;
constexpr int kCheckRounds = 19;

template <class... Parts>
Bytes joined(const Parts&... parts) {
  Bytes all;
  (all.insert(all.end(), std::begin(parts), std::end(parts)), ...);
  return all;
}

// Always 32 bytes: a password of 3 is followed by the first 29 of kPadding, and one of 32 or more
// is cut and gets none.
Bytes padded(std::string_view password) {
  Bytes all = joined(password.substr(0, sizeof kPadding), kPadding);
  all.resize(sizeof kPadding);
  return all;
}

// At most the 16 bytes of an MD5 digest, even when length asks for more, as objectKey may.
Bytes digest(const Bytes& bytes, size_t length) {
  const MD5Digest md5 = md5Of(bytes);
  return {md5.begin(), md5.begin() + std::min(length, md5.size())};
}

Bytes rc4(const Bytes& key, ByteSpan data) {
  std::array<uint8_t, 256> state;
  std::iota(state.begin(), state.end(), uint8_t{0});
  for (size_t i = 0, j = 0; i < state.size(); ++i) {
    // The key must not be empty, since its size is a divisor here. Both Authenticate methods
    // refuse a keyBytes_ of 0 for that reason too.
    j = (j + state[i] + key[i % key.size()]) % state.size();
    std::swap(state[i], state[j]);
  }
  Bytes result(data.begin(), data.end());
  // Both indexes wrap from 255 to 0 by their type, which keeps them inside the state.
  uint8_t i = 0;
  uint8_t j = 0;
  for (uint8_t& byte : result) {
    j = static_cast<uint8_t>(j + state[++i]);
    std::swap(state[i], state[j]);
    byte ^= state[static_cast<uint8_t>(state[i] + state[j])];
  }
  return result;
}

/// With the key's bytes changed by the number of the round.
Bytes rc4Round(Bytes key, int round, const Bytes& data) {
  // Round 0 leaves the key as it is, so a single pass with it is plain RC4.
  for (uint8_t& byte : key) byte ^= static_cast<uint8_t>(round);
  return rc4(key, data);
}

// The caller makes sure that 16 bytes follow the offset.
AESBlock blockAt(ByteSpan data, size_t offset) {
  AESBlock block;
  std::copy_n(data.begin() + offset, block.size(), block.begin());
  return block;
}

void mix(AESBlock& block, const AESBlock& other) {
  std::ranges::transform(block, other, block.begin(), std::bit_xor<uint8_t>());
}

std::optional<Bytes> decryptAES(const Bytes& key, ByteSpan data) {
  constexpr size_t kBlock = sizeof(AESBlock);
  const AESContext cipher(AESContext::Direction::kDecrypt, key);
  if (!cipher.isReady() || data.size() < kBlock) return std::nullopt;
  Bytes result;
  result.reserve(data.size());
  // Cipher block chaining: the first block only starts the chain and gives no output, and each
  // later one is combined with the encrypted block before it. An incomplete block at the end is
  // dropped, so 40 bytes give 16 before the padding goes.
  for (size_t offset = kBlock; offset + kBlock <= data.size(); offset += kBlock) {
    AESBlock block = cipher(blockAt(data, offset));
    mix(block, blockAt(data, offset - kBlock));
    result.insert(result.end(), block.begin(), block.end());
  }
  // Damaged data may end without padding.
  if (!result.empty() && result.back() >= 1 && result.back() <= kBlock) result.resize(result.size() - result.back());
  return result;
}

std::optional<Bytes> encryptAES(const Bytes& key, ByteSpan data) {
  const AESContext cipher(AESContext::Direction::kEncrypt, key);
  AESBlock previous;
  if (!cipher.isReady() || getrandom(previous.data(), previous.size(), 0) != std::ssize(previous)) return std::nullopt;
  // From 1 to 16 bytes, never none: 15 bytes of data get 1, and 16 get a whole block. The value of
  // each is their number, from which decryptAES knows how many to remove.
  const size_t padding = previous.size() - data.size() % previous.size();
  const Bytes plain = joined(data, Bytes(padding, static_cast<uint8_t>(padding)));
  // The random block leads the result, where decryptAES expects it.
  Bytes result = joined(previous);
  for (size_t offset = 0; offset < plain.size(); offset += previous.size()) {
    AESBlock block = blockAt(plain, offset);
    mix(block, previous);
    previous = cipher(block);
    result.insert(result.end(), previous.begin(), previous.end());
  }
  return result;
}

}  // namespace

uint32_t CCryptFilter::soundKeyBits(int64_t length, uint32_t bits) {
  // Below 40 the length counts as bytes: 16 becomes 128, while 20 becomes 160 and is refused like
  // any other above 128.
  if (length > 0 && length < 40) length *= 8;
  return length >= 40 && length <= 128 && length % 8 == 0 ? static_cast<uint32_t>(length) : bits;
}

Bytes CCryptFilter::fileKey(std::string_view password, const CEncryptInfo& info) const {
  std::array<uint8_t, 4> permissions;
  storeValue(permissions.data(), info.permissions, ByteOrder::kLittle);
  Bytes material = joined(padded(password), info.ownerCheck, permissions, info.fileID);
  if (info.revision >= 3 && !info.encryptsMetadata) material.insert(material.end(), 4, 0xFF);
  Bytes key = digest(material, keyBytes_);
  // From revision 3 on, the digest is hashed 50 times more, cut to the length of the key each
  // time.
  for (int i = 0; info.revision >= 3 && i < kKeyRounds; ++i) key = digest(key, keyBytes_);
  return key;
}

bool CCryptFilter::AuthenticateUser(std::string_view password, const CEncryptInfo& info) {
  isAuthenticated_ = false;
  if (method_ == Method::kNone || keyBytes_ == 0) return false;
  key_ = fileKey(password, info);
  Bytes check;
  if (info.revision < 3) {
    check = rc4(key_, kPadding);
  } else {
    check = digest(joined(kPadding, info.fileID), sizeof(MD5Digest));
    for (int round = 0; round <= kCheckRounds; ++round) check = rc4Round(key_, round, check);
  }
  // Only as many bytes are compared as were computed: 32 before revision 3, and 16 from then on.
  isAuthenticated_ =
      info.userCheck.size() >= check.size() && std::ranges::equal(bytesOf(info.userCheck).first(check.size()), check);
  return isAuthenticated_;
}

bool CCryptFilter::AuthenticateOwner(std::string_view password, const CEncryptInfo& info) {
  isAuthenticated_ = false;
  if (method_ == Method::kNone || keyBytes_ == 0) return false;
  Bytes key = digest(padded(password), sizeof(MD5Digest));
  // All 16 bytes go through the rounds and the key is cut afterwards, unlike in fileKey.
  for (int i = 0; info.revision >= 3 && i < kKeyRounds; ++i) key = digest(key, key.size());
  key.resize(keyBytes_);
  Bytes userPassword = joined(info.ownerCheck.substr(0, sizeof kPadding));
  // Removes twenty layers of RC4 from revision 3 on, and one before. What comes out is already
  // padded to 32 bytes, so fileKey takes it unchanged.
  for (int round = info.revision >= 3 ? kCheckRounds : 0; round >= 0; --round)
    userPassword = rc4Round(key, round, userPassword);
  return AuthenticateUser({reinterpret_cast<const char*>(userPassword.data()), userPassword.size()}, info);
}

Bytes CCryptFilter::objectKey(PDFReference object) const {
  constexpr std::string_view kSalt = "sAlT";
  // The low three bytes of the number and two of the generation, lowest first: object 12 gives 0C
  // 00 00 00 00.
  const uint8_t id[] = {static_cast<uint8_t>(object.number), static_cast<uint8_t>(object.number >> 8),
                        static_cast<uint8_t>(object.number >> 16), static_cast<uint8_t>(object.generation),
                        static_cast<uint8_t>(object.generation >> 8)};
  // Five bytes longer than the file's key but at most 16: a key of 5 bytes gives 10, and one of 16
  // stays at 16, as AES needs here.
  return digest(joined(key_, id, method_ == Method::kAES ? kSalt : std::string_view()), key_.size() + sizeof id);
}

std::optional<Bytes> CCryptFilter::Decrypt(ByteSpan data, PDFReference object) const {
  if (!isAuthenticated_ || !object) return std::nullopt;
  // RC4 undoes itself, so Encrypt makes the same call; only AES needs a function for each
  // direction.
  return method_ == Method::kAES ? decryptAES(objectKey(object), data) : rc4(objectKey(object), data);
}

std::optional<Bytes> CCryptFilter::Encrypt(ByteSpan data, PDFReference object) const {
  if (!isAuthenticated_ || !object) return std::nullopt;
  return method_ == Method::kAES ? encryptAES(objectKey(object), data) : rc4(objectKey(object), data);
}
