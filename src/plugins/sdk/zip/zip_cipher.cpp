/*
 * Feeds the password's bytes into three linked 32-bit keys and decrypts data byte by byte with a
 * mask taken from the third. `unlock` tries this on a member's 12-byte header with its own copy of
 * the key. The key that it returns has already moved past the header, so the member's data must be
 * decrypted next, from their first byte.
 */
#include "plugins/sdk/zip/zip_cipher.h"

#include <zlib.h>

namespace {

// One table step of CRC-32 without the inversions that zlib's `crc32` makes before and after.
uint32_t crcStep(uint32_t crc, uint8_t byte) {
  static const z_crc_t* const table = get_crc_table();
  return table[(crc ^ byte) & 0xFF] ^ crc >> 8;
}

}  // namespace

tDecryptionKey::tDecryptionKey(std::string_view password) {
  for (const char character : password) update(static_cast<uint8_t>(character));
}

void tDecryptionKey::update(uint8_t plain) {
  keys_[0] = crcStep(keys_[0], plain);
  keys_[1] = (keys_[1] + (keys_[0] & 0xFF)) * 134775813 + 1;
  keys_[2] = crcStep(keys_[2], static_cast<uint8_t>(keys_[1] >> 24));
}

void tDecryptionKey::decrypt(MutableByteSpan bytes) {
  for (uint8_t& byte : bytes) {
    const uint32_t mix = (keys_[2] | 2) & 0xFFFF;
    byte ^= static_cast<uint8_t>(mix * (mix ^ 1) >> 8);
    // The keys advance with the plain byte, not the encrypted one. Parts of a member must
    // therefore be decrypted in order and without gaps.
    update(byte);
  }
}

std::optional<tDecryptionKey> unlock(const tZipEntry& entry, EncryptionHeader header, tDecryptionKey password) {
  password.decrypt(header);
  // The last byte or two repeat the check value, or the time where that was not known yet.
  const uint8_t last = header[11];
  // Low byte first: 0x34 and 0x12 at the end of the header make 0x1234.
  const auto lastTwo = static_cast<uint16_t>(last << 8 | header[10]);
  const bool fits =
      last == entry.crc >> 24 || last == entry.time >> 8 || lastTwo == entry.crc >> 16 || lastTwo == entry.time;
  return fits ? std::optional(password) : std::nullopt;
}
