#include "components/network/server_key.h"

#include <sodium.h>

#include <cerrno>

#include "base/error/error.h"
#include "base/file/file_error.h"
#include "base/file/path.h"
#include "base/system/system_paths.h"
#include "base/util/scope_guard.h"
#include "components/network/wire.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

namespace network {
namespace {

constexpr char16_t kFileName[] = u"server.key";
constexpr uint32_t kPrivateFolder = 0700;

std::string toText(ByteSpan bytes) {
  std::string text(sodium_base64_ENCODED_LEN(bytes.size(), sodium_base64_VARIANT_ORIGINAL), '\0');
  sodium_bin2base64(text.data(), text.size(), bytes.data(), bytes.size(), sodium_base64_VARIANT_ORIGINAL);
  text.pop_back();  // The terminator.
  return text;
}

template <size_t kSize>
bool fromText(const std::string& text, std::array<uint8_t, kSize>* bytes) {
  size_t size = 0;
  return sodium_base642bin(bytes->data(), kSize, text.data(), text.size(), "\r\n ", &size, nullptr,
                           sodium_base64_VARIANT_ORIGINAL) == 0 &&
         size == kSize;
}

CXString keyFile() { return ofiAppendFileOrFolder(ospGetUserConfDir(), kFileName); }

/// Never in place of a key that another process has stored meanwhile.
bool storeNew(const std::string& path) {
  std::array<uint8_t, crypto_sign_SEEDBYTES> seed;
  if (sodium_init() < 0 || !platform::createFolders(platform::parentPath(path), kPrivateFolder)) return false;
  randombytes_buf(seed.data(), seed.size());
  std::string text = toText(seed) + '\n';
  const ScopeGuard forget([&] {
    sodium_memzero(seed.data(), seed.size());
    sodium_memzero(text.data(), text.size());
  });
  platform::AtomicFile file(path, platform::FilePrivacy::kOwnerOnly);
  return file.write(text) && (file.commitAsNew() || errno == EEXIST);
}

}  // namespace

ServerKey::ServerKey(const Seed& seed) {
  static_assert(crypto_sign_SEEDBYTES == std::tuple_size_v<Seed>);
  static_assert(crypto_sign_PUBLICKEYBYTES == sizeof public_ && crypto_sign_SECRETKEYBYTES == sizeof secret_);
  crypto_sign_seed_keypair(public_.data(), secret_.data(), seed.data());
  text_ = toText(public_);
}

ServerKey::~ServerKey() { sodium_memzero(secret_.data(), secret_.size()); }

bool ServerKey::find(std::shared_ptr<const ServerKey>* key) {
  key->reset();
  const CXString path = keyFile();
  auto text = platform::readFile(nativePath(path));
  if (!text) return errno == ENOENT || failFileOperation(Error::kReadWriteFailed, path);
  Seed seed;
  const bool isSound = sodium_init() >= 0 && fromText(*text, &seed);
  sodium_memzero(text->data(), text->size());
  if (!isSound) return fail(HandshakeError::kBadServerKey, path);
  key->reset(new ServerKey(seed));
  sodium_memzero(seed.data(), seed.size());
  return true;
}

bool ServerKey::findOrMake(std::shared_ptr<const ServerKey>* key) {
  if (!find(key)) return false;
  if (*key) return true;
  return storeNew(nativePath(keyFile())) ? find(key) : failFileOperation(Error::kReadWriteFailed, keyFile());
}

bool ServerKey::sign(Pack& offer) const {
  const ByteSpan key = offer.view()[key::kPublicKey].data();
  std::array<uint8_t, crypto_sign_BYTES> signature;
  crypto_sign_detached(signature.data(), nullptr, key.data(), key.size(), secret_.data());
  return offer.putBytes(key::kServerKey, public_) && offer.putBytes(key::kSignature, signature);
}

std::optional<std::string> findServerKey(PackView offer) {
  if (!offer.has(key::kServerKey)) return std::string();
  const ByteSpan server = offer[key::kServerKey].data();
  const ByteSpan signature = offer[key::kSignature].data();
  const ByteSpan key = offer[key::kPublicKey].data();
  if (sodium_init() < 0 || server.size() != crypto_sign_PUBLICKEYBYTES || signature.size() != crypto_sign_BYTES ||
      crypto_sign_verify_detached(signature.data(), key.data(), key.size(), server.data()) != 0) {
    fail(HandshakeError::kAltered);
    return std::nullopt;
  }
  return toText(server);
}

}  // namespace network
