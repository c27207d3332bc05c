// What a server proves itself with: an Ed25519 key pair that lies in its folder, and stays the same for good.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>

#include "base/pack/pack.h"

namespace network {

enum class HandshakeError : int32_t {
  kServerChanged = 97,  ///< The parameter is `HandshakeText::kLineOfFile`.
  kAltered = 98,
  kNotOwnServer = 99,    ///< The parameter is the port.
  kBadServerKey = 101,   ///< The parameter is the file.
  kListUnreadable = 102  ///< The same.
};

enum class HandshakeText : uint32_t { kLineOfFile = 120 };

class ServerKey {
 public:
  ServerKey(const ServerKey&) = delete;
  ServerKey& operator=(const ServerKey&) = delete;
  ~ServerKey();

  /// The key of this process's folder, or null when there is none. False, with an error, for one that cannot be read.
  static bool find(std::shared_ptr<const ServerKey>* key);
  /// The same, and makes the key when there is none.
  static bool findOrMake(std::shared_ptr<const ServerKey>* key);

  /// Puts the public key into the answer to a client, with a signature of the key that the answer already holds.
  bool sign(Pack& offer) const;
  /// As `findServerKey` gives it.
  const std::string& publicText() const { return text_; }

 private:
  using Seed = std::array<uint8_t, 32>;

  explicit ServerKey(const Seed& seed);

  std::array<uint8_t, 32> public_{};
  std::array<uint8_t, 64> secret_{};
  std::string text_;
};

/// The public key of the server that sent an answer, as text; empty for a server that has none. Nothing, with an error,
/// when the signature is not its own.
std::optional<std::string> findServerKey(PackView offer);

}  // namespace network
