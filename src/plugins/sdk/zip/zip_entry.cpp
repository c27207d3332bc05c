/*
 * Translates member records between their bytes and `tZipEntry`, times to and from the MS-DOS
 * form, and names between stored bytes and text. `read` and `writeCentral` go through the same
 * fields in the same order, so an old member's record can be written back as it was. `writeLocal`
 * makes the shorter header that stands before the data.
 */
#include "plugins/sdk/zip/zip_entry.h"

#include <algorithm>

#include "base/text/code_page.h"
#include "base/text/utf8.h"
#include "base/time/time_value.h"

tZipEntry tZipEntry::read(ByteReader& directory) {
  tZipEntry entry;
  // Reading goes on after a wrong signature, so the caller must check the reader's `ok` before it
  // uses the entry.
  if (directory.u32() != zip::kCentralSignature) directory.invalidate();
  entry.madeBy = directory.u16();
  entry.versionNeeded = directory.u16();
  entry.flags = directory.u16();
  entry.method = directory.u16();
  entry.time = directory.u16();
  entry.date = directory.u16();
  entry.crc = directory.u32();
  entry.compressedSize = directory.u32();
  entry.size = directory.u32();
  // The three lengths stand before the fixed fields that follow, and the name, extra data and
  // comment come only after those, in this order.
  const uint16_t nameLength = directory.u16();
  const uint16_t extraLength = directory.u16();
  const uint16_t commentLength = directory.u16();
  entry.disk = directory.u16();
  entry.internalAttributes = directory.u16();
  entry.externalAttributes = directory.u32();
  entry.headerOffset = directory.u32();
  entry.name = directory.text(nameLength);
  const ByteSpan extra = directory.bytes(extraLength);
  entry.extra.assign(extra.begin(), extra.end());
  entry.comment = directory.text(commentLength);
  return entry;
}

void tZipEntry::writeCentral(ByteWriter& writer) const {
  writer.u32(zip::kCentralSignature).u16(madeBy).u16(versionNeeded).u16(flags).u16(method).u16(time).u16(date);
  writer.u32(crc).u32(compressedSize).u32(size);
  // Lengths have 16 bits. Name, extra data and comment must each stay within 65,535 bytes, or the
  // lengths no longer match what follows.
  writer.u16(static_cast<uint16_t>(name.size())).u16(static_cast<uint16_t>(extra.size()));
  writer.u16(static_cast<uint16_t>(comment.size())).u16(disk).u16(internalAttributes);
  writer.u32(externalAttributes).u32(headerOffset).text(name).bytes(extra).text(comment);
}

// The fixed part takes 4 + 5 * 2 + 3 * 4 + 2 * 2 = 30 bytes, which is `kLocalSize`.
// `ZipDraft::finish` relies on this to find where the data start.
void tZipEntry::writeLocal(ByteWriter& writer) const {
  writer.u32(zip::kLocalSignature).u16(versionNeeded).u16(flags).u16(method).u16(time).u16(date);
  writer.u32(crc).u32(compressedSize).u32(size);
  writer.u16(static_cast<uint16_t>(name.size())).u16(static_cast<uint16_t>(extra.size())).text(name).bytes(extra);
}

namespace zip {
namespace {

constexpr int kFirstYear = 1980 - 1900;
// The year has 7 bits, which reach from 1980 to 2107. Later years are stored as 2107.
constexpr int kLastYear = kFirstYear + 127;

}  // namespace

DosTime toDosTime(uint32_t time) {
  std::tm local{};
  oiuTimeToTM(time, &local);
  if (local.tm_year < kFirstYear) return {0, 1 << 5 | 1};
  const int year = std::min(local.tm_year, kLastYear) - kFirstYear;
  // Seconds are halved to fit 5 bits, so odd ones lose one. 13:45:30 becomes 13 << 11 | 45 << 5 |
  // 15 = 0x6DAF, and 5 March 2024 becomes 44 << 9 | 3 << 5 | 5 = 0x5865.
  return {static_cast<uint16_t>(local.tm_hour << 11 | local.tm_min << 5 | local.tm_sec / 2),
          static_cast<uint16_t>(year << 9 | (local.tm_mon + 1) << 5 | local.tm_mday)};
}

uint32_t fromDosTime(DosTime stored) {
  std::tm local{};
  local.tm_sec = (stored.time & 31) * 2;
  local.tm_min = stored.time >> 5 & 63;
  local.tm_hour = stored.time >> 11;
  local.tm_mday = stored.date & 31;
  local.tm_mon = (stored.date >> 5 & 15) - 1;
  local.tm_year = (stored.date >> 9) + kFirstYear;
  // The stored time does not tell whether summer time applied, and -1 marks that as unknown.
  local.tm_isdst = -1;
  return oiuTMToTime(&local);
}

CXString decodeName(int32_t encoding, std::string_view name) {
  // East Asian computers have the same code page for MS-DOS and Windows.
  constexpr uint32_t kEastAsian[] = {932, 936, 949, 950};
  if (encoding == kEncodingCodePage) {
    // This test comes first, since text in another encoding is seldom valid UTF-8 by chance. Plain
    // ASCII names end here too.
    if (text::isValidUtf8(name)) return name;
    if (std::ranges::count(kEastAsian, oiuGetCodePage()) > 0) return text::fromForeign(name);
    encoding = kWindowsNames;
  }
  const auto decoded = text::decode(encoding, name);
  // A name that cannot be decoded is still shown, made from its bytes as they are.
  return decoded ? CXString(*decoded) : CXString(name);
}

CXString decodeIdentifyingName(int32_t encoding, std::string_view name) {
  // Differs from `decodeName` only for names that are no UTF-8 while no encoding is set: they go
  // through `fromForeign` whatever the computer's code page is.
  const bool isWindowsText = encoding == kEncodingCodePage && !text::isValidUtf8(name);
  return isWindowsText ? CXString(text::fromForeign(name)) : decodeName(encoding, name);
}

std::optional<std::string> encodeName(int32_t encoding, const CXString& name) {
  // A name that was read as MS-DOS text under `kEncodingCodePage` comes back as UTF-8, so its
  // bytes can differ from the stored ones.
  return encoding == kEncodingCodePage || encoding == kEncodingUtf8 ? name.toUtf8()
                                                                    : text::encode(encoding, name.view());
}

// Without a '/', `npos + 1` wraps to 0 and the whole path is returned. "a/b.txt" gives "b.txt",
// and "a/" gives an empty name.
std::string_view lastComponent(std::string_view path) { return path.substr(path.rfind('/') + 1); }

std::string_view folderOf(std::string_view path) {
  const size_t slash = path.rfind('/');
  return slash == path.npos ? std::string_view() : path.substr(0, slash);
}

}  // namespace zip
