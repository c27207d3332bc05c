/*
 * Answers typed questions about a property value by looking at which alternative the variant
 * holds. Byte texts and wide texts both end in ConvertPropertyString, and the getters for pictures
 * go through clipboard(), which matches the tag and the format word. Blobs and pictures come back
 * as views into the bytes of the set.
 */
#include "plugins/sdk/compound/prop_variant.h"

#include <algorithm>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/text/code_page.h"

namespace {

/// No program writes longer ones, and a damaged set may give the same bytes to every property.
constexpr size_t kMostTextBytes = 128 << 10;

std::string_view textOf(ByteSpan bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

/// The five bytes that the code page leaves free.
bool isUndefinedLatin(uint8_t byte) {
  return byte == 0x81 || byte == 0x8D || byte == 0x8F || byte == 0x90 || byte == 0x9D;
}

}  // namespace

// Converts an empty text just to learn whether the page is supported.
bool isKnownCodePage(uint32_t codePage) { return codePage != 0 && text::fromCodePage(codePage, {}).has_value(); }

CXString ConvertPropertyString(uint32_t codePage, ByteSpan bytes) {
  std::string raw(textOf(bytes.first(std::min(bytes.size(), kMostTextBytes))));
  // This has to happen before the conversion, while each character is still one byte.
  if (codePage == kWindowsLatinPage) std::ranges::replace_if(raw, isUndefinedLatin, '?');
  const std::u16string converted = text::fromCodePage(codePage, raw).value_or(u"");
  // When there is no terminator, find gives npos and substr keeps the whole text.
  return converted.substr(0, converted.find(u'\0'));
}

CXString CPropVariant::Text::decoded(uint32_t codePage) const {
  return ConvertPropertyString(isUnicode ? kUnicodePage : codePage, bytes);
}

std::optional<CXString> CPropVariant::GetLPSTR(uint32_t codePage) const {
  const auto text = get<Text>();
  return text ? std::optional(text->decoded(codePage)) : std::nullopt;
}

std::optional<uint32_t> CPropVariant::GetULONG() const {
  const auto number = GetInt64();
  // A value of 1251 passes, while -5 gives nothing.
  return number && std::in_range<uint32_t>(*number) ? std::optional(static_cast<uint32_t>(*number)) : std::nullopt;
}

std::optional<int32_t> CPropVariant::GetLong() const {
  const auto number = GetInt64();
  // Values up to UINT32_MAX are accepted and keep their bits, so 0xFFFFFFFF becomes -1.
  if (!number || *number < INT32_MIN || *number > UINT32_MAX) return std::nullopt;
  return static_cast<int32_t>(*number);
}

std::optional<int64_t> CPropVariant::GetInt64() const {
  if (const auto number = get<uint64_t>()) return static_cast<int64_t>(*number);
  return get<int64_t>();
}

std::optional<double> CPropVariant::GetDouble() const {
  if (const auto number = get<uint64_t>()) return static_cast<double>(*number);
  if (const auto number = get<int64_t>()) return static_cast<double>(*number);
  return get<double>();
}

std::optional<ByteSpan> CPropVariant::GetBlob() const {
  const auto blob = get<Blob>();
  return blob ? std::optional(blob->bytes) : std::nullopt;
}

std::optional<ByteSpan> CPropVariant::clipboard(int32_t tag, uint32_t format) const {
  const auto data = get<ClipboardData>();
  if (!data || data->tag != tag) return std::nullopt;
  ByteReader reader(data->bytes);
  // The format word is read before ok() is asked, so data shorter than four bytes gives nothing.
  return reader.u32() == format && reader.ok() ? std::optional(reader.rest()) : std::nullopt;
}

std::optional<MetafilePict> CPropVariant::GetMetafilePict() const {
  constexpr uint64_t kHeaderSize = 18;
  const auto data = clipboard(ClipboardData::kWindows, ClipboardData::kMetafilePict);
  // Missing data becomes an empty reader, whose failed reads lead to nullopt at the check below.
  ByteReader reader(data.value_or(ByteSpan()));
  MetafilePict picture{reader.u16(), reader.u16(), reader.u16()};
  reader.skip(2);  // A handle, which meant something only to the program that wrote it.
  picture.bits = reader.rest();
  ByteReader header(picture.bits);
  header.skip(6);
  // The metafile header counts its size in 16-bit words at offset 6: 50 words are 100 bytes.
  // Widening first keeps the doubling from overflowing.
  const uint64_t size = uint64_t{header.u32()} * 2;
  if (!reader.ok() || picture.bits.size() < kHeaderSize) return std::nullopt;
  // A size smaller than the header is not believed, and all the bytes are kept; a larger one is
  // cut to what is there.
  if (size >= kHeaderSize) picture.bits = picture.bits.first(std::min<uint64_t>(size, picture.bits.size()));
  return picture;
}

std::optional<ByteSpan> CPropVariant::GetDIB() const { return clipboard(ClipboardData::kWindows, ClipboardData::kDIB); }

std::optional<ByteSpan> CPropVariant::GetPICT() const {
  ByteWriter format;
  // Reading the letters back as a number uses the same byte order as clipboard() does for the
  // format word.
  format.text("PICT");
  return clipboard(ClipboardData::kMacintosh, ByteReader(format.view()).u32());
}
