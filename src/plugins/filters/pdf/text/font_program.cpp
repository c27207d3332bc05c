#include "plugins/filters/pdf/text/font_program.h"

#include <iterator>
#include <sstream>

#include "base/bytes/byte_reader.h"
#include "plugins/filters/pdf/syntax/pdf_parser.h"

namespace {

/// Compact fonts know so many names by number.
constexpr size_t kStandardNames = 391;

/// Those that matter. The first ones are in the order of the standard encoding.
constexpr std::string_view kNameList =
    ".notdef space exclam quotedbl numbersign dollar percent ampersand quoteright parenleft parenright asterisk plus "
    "comma hyphen period slash zero one two three four five six seven eight nine colon semicolon less equal greater "
    "question at A B C D E F G H I J K L M N O P Q R S T U V W X Y Z bracketleft backslash bracketright asciicircum "
    "underscore quoteleft a b c d e f g h i j k l m n o p q r s t u v w x y z braceleft bar braceright asciitilde "
    "exclamdown cent sterling fraction yen florin section currency quotesingle quotedblleft guillemotleft "
    "guilsinglleft guilsinglright fi fl endash dagger daggerdbl periodcentered paragraph bullet quotesinglbase "
    "quotedblbase quotedblright guillemotright ellipsis perthousand questiondown grave acute circumflex tilde macron "
    "breve dotaccent dieresis ring cedilla hungarumlaut ogonek caron emdash AE ordfeminine Lslash Oslash OE "
    "ordmasculine ae dotlessi lslash oslash oe germandbls onesuperior logicalnot mu trademark Eth onehalf plusminus "
    "Thorn onequarter divide brokenbar degree thorn threequarters twosuperior registered minus eth multiply "
    "threesuperior copyright Aacute Acircumflex Adieresis Agrave Aring Atilde Ccedilla Eacute Ecircumflex Edieresis "
    "Egrave Iacute Icircumflex Idieresis Igrave Ntilde Oacute Ocircumflex Odieresis Ograve Otilde Scaron Uacute "
    "Ucircumflex Udieresis Ugrave Yacute Ydieresis Zcaron aacute acircumflex adieresis agrave aring atilde ccedilla "
    "eacute ecircumflex edieresis egrave iacute icircumflex idieresis igrave ntilde oacute ocircumflex odieresis "
    "ograve otilde scaron uacute ucircumflex udieresis ugrave yacute ydieresis zcaron - - - - - - - - - - - - - - - - "
    "- - - - - - - - - - - - - - - - - - - - - ff ffi ffl";

const std::vector<std::string>& standardNames() {
  static const auto kNames = [] {
    std::istringstream list{std::string(kNameList)};
    return std::vector<std::string>(std::istream_iterator<std::string>(list), {});
  }();
  return kNames;
}

const GlyphNames& standardEncoding() {
  static const auto kEncoding = [] {
    constexpr std::pair<int, int> kCodes[] = {{32, 126},  {161, 175}, {177, 180}, {182, 189}, {191, 191},
                                              {193, 200}, {202, 203}, {205, 208}, {225, 225}, {227, 227},
                                              {232, 235}, {241, 241}, {245, 245}, {248, 251}};
    GlyphNames names;
    size_t next = 1;
    for (const auto& [first, last] : kCodes) {
      for (int code = first; code <= last; ++code) names[static_cast<uint8_t>(code)] = standardNames()[next++];
    }
    return names;
  }();
  return kEncoding;
}

using Strings = std::vector<std::string_view>;

Strings readStrings(ByteReader& reader) {
  const uint16_t count = reader.u16();
  if (count == 0) return {};
  const uint8_t width = reader.u8();
  const auto readOffset = [&] {
    uint32_t offset = 0;
    for (int i = 0; i < width; ++i) offset = offset << 8 | reader.u8();
    return offset;
  };
  if (!reader.has(count + size_t{1}, std::max<size_t>(width, 1))) reader.invalidate();
  std::vector<uint32_t> ends;
  const uint32_t start = readOffset();
  for (int i = 0; reader.ok() && i < count; ++i) ends.push_back(readOffset() - start);
  Strings strings;
  uint32_t last = 0;
  for (const uint32_t end : ends) {
    strings.push_back(reader.text(end - last));
    last = end;
  }
  return strings;
}

/// Where the tables of a compact program lie. Offsets of 0 and 1 stand for tables that every reader knows.
struct CompactTables {
  explicit CompactTables(std::string_view dictionary);

  uint32_t charset = 0;
  uint32_t encoding = 0;
};

/// Of the numbers in a dictionary only those that can be offsets matter; the others are passed over.
uint32_t readNumber(ByteReader& reader, uint8_t first) {
  constexpr uint8_t kShort = 28;
  constexpr uint8_t kLong = 29;
  constexpr uint8_t kReal = 30;
  constexpr uint8_t kTwoBytes = 247;
  constexpr uint8_t kNegative = 251;
  if (first == kShort) return reader.u16();
  if (first == kLong) return reader.u32();
  if (first == kReal) {
    while (reader.ok() && (reader.u8() & 0xF) != 0xF) continue;
    return 0;
  }
  if (first < kTwoBytes) return first - 139U;
  const uint8_t second = reader.u8();
  return first < kNegative ? (first - kTwoBytes) * 256U + second + 108 : 0;
}

CompactTables::CompactTables(std::string_view dictionary) {
  constexpr uint8_t kCharset = 15;
  constexpr uint8_t kEncoding = 16;
  constexpr uint8_t kLastOperator = 21;
  ByteReader reader(bytesOf(dictionary), ByteOrder::kBig);
  uint32_t number = 0;
  while (reader.ok() && !reader.atEnd()) {
    const uint8_t first = reader.u8();
    if (first > kLastOperator) number = readNumber(reader, first);
    if (first == kCharset) charset = number;
    if (first == kEncoding) encoding = number;
  }
}

/// The numbers of the names that the first glyphs have.
std::vector<uint16_t> readCharset(ByteReader reader) {
  constexpr size_t kMostGlyphs = 257;  // Each code may have one, and the first one has no code.
  const uint8_t format = reader.u8();
  std::vector<uint16_t> names = {0};
  while (reader.ok() && names.size() < kMostGlyphs) {
    const uint16_t first = reader.u16();
    const int more = format == 0 ? 0 : format == 1 ? reader.u8() : reader.u16();
    for (int i = 0; reader.ok() && i <= more && names.size() < kMostGlyphs; ++i)
      names.push_back(static_cast<uint16_t>(first + i));
  }
  return names;
}

/// The codes of the glyphs behind the first one.
std::vector<uint8_t> readCodes(ByteReader reader) {
  constexpr uint8_t kFormat = 0x7F;
  const bool isList = (reader.u8() & kFormat) == 0;
  std::vector<uint8_t> codes;
  for (int left = reader.u8(); reader.ok() && left > 0; --left) {
    const uint8_t first = reader.u8();
    const int more = isList ? 0 : reader.u8();
    for (int i = 0; reader.ok() && i <= more; ++i) codes.push_back(static_cast<uint8_t>(first + i));
  }
  return codes;
}

}  // namespace

/// The part that isn't encrypted lists the glyphs: "dup 65 /A put".
GlyphNames readProgramEncoding(ByteSpan program) {
  constexpr std::string_view kStart = "/Encoding";
  const auto start = std::ranges::search(program, kStart);
  PdfParser parser(ByteSpan(start.end(), program.end()));
  if (parser.consumeWord("StandardEncoding")) return standardEncoding();
  GlyphNames names;
  std::optional<uint32_t> code;
  while (parser.skipBlanks() && !parser.consumeWord("def") && !parser.consumeWord("readonly")) {
    const auto value = parser.readValue();
    if (!value) parser.skip(1);  // What fills the list at first is a program too.
    if (value && value->name() && code && *code <= UINT8_MAX) names[static_cast<uint8_t>(*code)] = *value->name();
    code = value ? value->count() : std::nullopt;
  }
  return names;
}

GlyphNames readCompactEncoding(ByteSpan program) {
  constexpr uint32_t kOwnTable = 2;
  ByteReader reader(program, ByteOrder::kBig);
  constexpr uint8_t kVersion = 1;
  if (reader.u8() != kVersion) return {};
  reader.skip(1);
  reader.seek(reader.u8());
  readStrings(reader);
  const Strings dictionaries = readStrings(reader);
  const Strings ownNames = readStrings(reader);
  if (!reader.ok() || dictionaries.empty()) return {};
  const CompactTables tables(dictionaries.front());
  if (tables.encoding < kOwnTable) return standardEncoding();

  const auto tableAt = [&](uint32_t offset) {
    return ByteReader(program.subspan(std::min<size_t>(offset, program.size())), ByteOrder::kBig);
  };
  const auto glyphs = tables.charset < kOwnTable ? std::vector<uint16_t>() : readCharset(tableAt(tables.charset));
  const auto codes = readCodes(tableAt(tables.encoding));
  GlyphNames names;
  for (size_t i = 0; i < codes.size(); ++i) {
    const size_t glyph = i + 1;
    const size_t name = glyphs.empty() ? glyph : glyph < glyphs.size() ? glyphs[glyph] : 0;
    if (name < standardNames().size()) {
      names[codes[i]] = standardNames()[name];
    } else if (name >= kStandardNames && name - kStandardNames < ownNames.size()) {
      names[codes[i]] = ownNames[name - kStandardNames];
    }
  }
  return names;
}
