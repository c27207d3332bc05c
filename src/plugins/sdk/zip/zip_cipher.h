// The traditional encryption of ZIP archives. It is weak, but it is what other programs can read.
#pragma once

#include <array>
#include <optional>

#include "plugins/sdk/zip/zip_entry.h"

/// The state of the cipher, which every decrypted byte changes.
class tDecryptionKey {
 public:
  explicit tDecryptionKey(std::string_view password);

  void decrypt(MutableByteSpan bytes);
  auto operator<=>(const tDecryptionKey&) const = default;

 private:
  void update(uint8_t plain);

  std::array<uint32_t, 3> keys_{0x12345678, 0x23456789, 0x34567890};
};

using EncryptionHeader = std::array<uint8_t, zip::kEncryptionSize>;

/// The key for the member's data, if the password's key fits. One wrong password in a hundred seems to.
std::optional<tDecryptionKey> unlock(const tZipEntry& entry, EncryptionHeader header, tDecryptionKey password);
