/*
 * Reads the description and the creation date of an ICC profile in place. The constructor checks
 * the header once and keeps the verdict, and both getters give nothing when it failed. Each getter
 * moves a copy of the big-endian reader, so calls do not disturb one another. The description is
 * looked up in the tag table behind the header, then decoded by one of two layouts that the type
 * code at the start of the tag selects.
 */
#include "plugins/sdk/metadata/icc_profile.h"

#include <ctime>

#include "base/text/code_page.h"
#include "base/text/utf8.h"
#include "platform/com/four_cc.h"

namespace {

constexpr size_t kHeaderSize = 128;
constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";

CXString upToZero(std::u16string text) {
  // Without a zero, `find` gives npos, and the minimum then keeps the whole text.
  text.resize(std::min(text.find(u'\0'), text.size()));
  const bool hasMark = text.starts_with(u'\xFEFF') || text.starts_with(u'\xFFFE');
  return CXString(std::u16string_view(text).substr(hasMark ? 1 : 0));
}

/// An 8-bit text and a Unicode one, which is preferred.
CXString readPlainDescription(ByteReader reader) {
  std::string_view bytes = reader.text(reader.u32());
  bytes = bytes.substr(0, bytes.find('\0'));
  // The language code of the Unicode text stands between the two.
  reader.skip(sizeof(uint32_t));
  if (const CXString unicode = upToZero(reader.utf16(reader.u32())); !unicode.isEmpty()) return unicode;
  if (bytes.starts_with(kUtf8Mark)) return CXString(text::fromUtf8(bytes.substr(kUtf8Mark.size())));
  return CXString(text::fromForeign(bytes));
}

/// The first of several languages.
CXString readLocalizedDescription(ByteReader reader, const ByteReader& tag) {
  constexpr size_t kCountsAndLanguage = 12;
  // Four bytes each for the number of records, the size of a record, and the language with its
  // country.
  reader.skip(kCountsAndLanguage);
  const uint32_t length = reader.u32();
  const uint32_t offset = reader.u32();
  return reader.ok() ? upToZero(tag.readerAt(offset, length).utf16(length / 2)) : CXString();
}

}  // namespace

CICCProfile::CICCProfile(ByteSpan bytes) : reader_(bytes, ByteOrder::kBig) {
  constexpr size_t kVersionAt = 8;
  constexpr size_t kSignatureAt = 36;
  isOpen_ = bytes.size() >= kHeaderSize && bytes[kVersionAt] >= 2 && reader_.readerAt(kSignatureAt, 4).consume("acsp");
}

CXString CICCProfile::GetDescription() const {
  if (!isOpen_) return {};
  ByteReader table = reader_;
  table.seek(kHeaderSize);
  for (uint32_t left = table.u32(); left > 0 && table.ok(); --left) {
    const bool isDescription = table.u32() == "desc"_fcc;
    const uint32_t offset = table.u32();
    table.skip(sizeof(uint32_t));
    // An offset beyond the end would wrap the subtraction below to a huge length.
    if (!isDescription || offset > table.size()) continue;
    // Some writers state too short a length, so only the end of the profile counts.
    const ByteReader tag = reader_.readerAt(offset, table.size() - offset);
    const ByteReader whole(tag.rest(), ByteOrder::kBig);
    ByteReader content = whole;
    const uint32_t type = content.u32();
    content.skip(sizeof(uint32_t));
    if (type == "desc"_fcc) return readPlainDescription(content);
    return type == "mluc"_fcc ? readLocalizedDescription(content, whole) : CXString();
  }
  return {};
}

std::optional<int64_t> CICCProfile::GetCreationTime() const {
  if (!isOpen_) return std::nullopt;
  constexpr size_t kDateAt = 24;
  ByteReader reader = reader_;
  reader.seek(kDateAt);
  std::tm date{};
  // `std::tm` counts years from 1900 and months from 0, so January 2020 becomes 120 and 0.
  date.tm_year = reader.u16() - 1900;
  date.tm_mon = reader.u16() - 1;
  for (int* part : {&date.tm_mday, &date.tm_hour, &date.tm_min, &date.tm_sec}) *part = reader.u16();
  date.tm_isdst = -1;
  return std::mktime(&date);
}
