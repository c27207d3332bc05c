// The records of a ZIP archive, and what the fields of a member mean.
//
// Sizes and offsets have 32 bits and counts 16: what needs the larger numbers of later archives is refused.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/text/cxstring.h"
#include "base/text/encoding.h"

namespace zip {

inline constexpr uint32_t kLocalSignature = 0x04034B50;
inline constexpr uint32_t kCentralSignature = 0x02014B50;
inline constexpr uint32_t kEndSignature = 0x06054B50;
inline constexpr size_t kLocalSize = 30;
inline constexpr size_t kEndSize = 22;
inline constexpr size_t kEncryptionSize = 12;

inline constexpr uint16_t kEncryptedFlag = 1 << 0;
inline constexpr uint16_t kStrongEncryptionFlag = 1 << 6;
inline constexpr uint16_t kUtf8Flag = 1 << 11;

inline constexpr uint16_t kStored = 0;
inline constexpr uint16_t kDeflated = 8;

}  // namespace zip

/// A member, as the archive's directory describes it.
struct tZipEntry {
  /// From the reader's position; the reader fails for anything else.
  static tZipEntry read(ByteReader& directory);
  void writeCentral(ByteWriter& writer) const;
  void writeLocal(ByteWriter& writer) const;

  bool isFolder() const { return name.empty() || name.back() == '/'; }
  bool isEncrypted() const { return flags & zip::kEncryptedFlag; }
  /// Of the kind that we can decrypt; other kinds have no header that a password could be tried on.
  bool takesPassword() const { return isEncrypted() && !(flags & zip::kStrongEncryptionFlag) && isReadable(); }
  bool isReadable() const { return method == zip::kStored || method == zip::kDeflated; }
  bool needsLargerNumbers() const {
    return compressedSize == UINT32_MAX || size == UINT32_MAX || headerOffset == UINT32_MAX;
  }
  /// Without the header that comes before encrypted data.
  uint32_t dataSize() const {
    const uint32_t header = isEncrypted() ? zip::kEncryptionSize : 0;
    return compressedSize > header ? compressedSize - header : 0;
  }

  std::string name;  ///< As stored, with '/' between folders.
  std::vector<uint8_t> extra;
  std::string comment;
  /// A file of a Windows disk. Others would read the attributes as Unix permissions, or the name as that of a DOS disk.
  uint16_t madeBy = 0x0B14;
  uint16_t versionNeeded = 20;
  uint16_t flags = 0;
  uint16_t method = zip::kStored;
  uint16_t time = 0;
  uint16_t date = 0;
  uint32_t crc = 0;
  uint32_t compressedSize = 0;
  uint32_t size = 0;
  uint16_t disk = 0;
  uint16_t internalAttributes = 0;
  uint32_t externalAttributes = 0;
  uint32_t headerOffset = 0;
};

namespace zip {

struct DosTime {
  uint16_t time;
  uint16_t date;
};

/// Local time. What lies before 1980 becomes the first day of that year.
DosTime toDosTime(uint32_t time);
uint32_t fromDosTime(DosTime time);

/// Of names that are no UTF-8 where no encoding is set. Windows still writes those of MS-DOS, in Western Europe this
/// one. That of the United States has fewer Latin letters, in the same places.
inline constexpr int32_t kWindowsNames = kEncodingDos850;

/// The library's own code page stands for UTF-8, and where a name is no UTF-8, for `kWindowsNames`.
CXString decodeName(int32_t encoding, std::string_view name);
/// As the identifiers that catalogs have were made from it: what is no UTF-8 was once read as Windows text.
CXString decodeIdentifyingName(int32_t encoding, std::string_view name);
/// Nothing for an unknown encoding.
std::optional<std::string> encodeName(int32_t encoding, const CXString& name);

/// What follows the last '/'.
std::string_view lastComponent(std::string_view path);
/// Up to the last '/', without it.
std::string_view folderOf(std::string_view path);

}  // namespace zip
