/*
 * Builds and applies the lookup tables for single-byte encodings and Japanese. A table starts from
 * a system code page, is corrected by exceptions, and only then gets its reverse index, so
 * encoding follows the corrected characters. Decoding reads singles_ and, after a lead byte,
 * pairs_; encoding looks each unit up in codes_. EncodingTable::find makes a table when it is
 * first asked for and returns the same one from then on.
 */
#include "base/text/encoding_tables.h"

#include <mutex>
#include <optional>

#include "base/text/code_page.h"
#include "base/text/encoding.h"

namespace text {
namespace {

// The Unicode replacement character, which also fills entries that could not be decoded.
constexpr char16_t kUnassigned = 0xFFFD;
// Marks a lead byte in singles_: the character depends on the next byte. U+FFFF is a noncharacter,
// so it does not collide with real text.
constexpr char16_t kNoCharacter = 0xFFFF;
constexpr uint32_t kJapaneseCodePage = 932;

/// The published mapping from which each single-byte table starts.
constexpr std::pair<int32_t, uint32_t> kCodePages[] = {
    {kEncodingDos437, 437},
    {kEncodingDos850, 850},
    {kEncodingDos852, 852},
    {kEncodingWindows1250, 1250},
    {kEncodingWindows1252, 1252},
    {kEncodingLatin1, 28591},
    {kEncodingLatin2, 28592},
    {kEncodingLatin9, 28605},
    {kEncodingMacRoman, 10000},
    {kEncodingMacCyrillic, 10007},
    {kEncodingMacCentralEuropean, 10029},
};

/// Where stored data differs from the C library's mappings.
struct Exception {
  int32_t encoding;
  uint8_t byte;
  char16_t unit;
};

constexpr Exception kExceptions[] = {
    {kEncodingMacRoman, 0xBD, 0x2126},    {kEncodingMacRoman, 0xC6, 0x2206},    {kEncodingMacRoman, 0xDB, 0x00A4},
    {kEncodingMacRoman, 0xF0, 0xF7FF},    {kEncodingMacCyrillic, 0xA2, 0x00A2}, {kEncodingMacCyrillic, 0xB6, 0x2202},
    {kEncodingMacCyrillic, 0xFF, 0x00A4}, {kEncodingMacJapanese, 0x5C, 0x00A5}, {kEncodingMacJapanese, 0x80, 0x005C},
    {kEncodingMacJapanese, 0xA0, 0x00A0}, {kEncodingMacJapanese, 0xFD, 0x00A9}, {kEncodingMacJapanese, 0xFE, 0x2122},
    {kEncodingMacJapanese, 0xFF, 0x2026},
};

// Has to run before indexSingleBytes, which derives the way back from these entries.
void applyExceptions(int32_t encoding, std::array<char16_t, 256>& singles) {
  for (const Exception& exception : kExceptions) {
    if (exception.encoding == encoding) singles[exception.byte] = exception.unit;
  }
}

bool isLead(unsigned byte) { return (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC); }
bool isTrail(unsigned byte) { return byte >= 0x40 && byte <= 0xFC && byte != 0x7F; }

// Numbers the pairs without gaps, in the order in which japanese() lists them; the two must stay
// in step. Lead 0x82 with trail 0xA0 gives 1 × 188 + 95 = 283. Lead 0xE0 becomes 31, right after
// 0x9F with 30, and trails from 0x80 on move down one because 0x7F is left out. Both bytes must
// have passed isLead and isTrail.
size_t pairIndex(unsigned lead, unsigned trail) {
  constexpr size_t kTrailCount = 188;
  return (lead - (lead >= 0xE0 ? 0xC1 : 0x81)) * kTrailCount + trail - (trail >= 0x80 ? 0x41 : 0x40);
}

/// Decodes each code by itself, in one call: a line feed, which no code holds, keeps them apart.
std::vector<char16_t> decodeEach(uint32_t codePage, const std::vector<std::string>& codes) {
  std::string joined;
  // Two line feeds, so that one still separates the codes if a lone lead byte takes the other as
  // its trail.
  for (const std::string& code : codes) joined.append(code).append("\n\n");
  const std::u16string decoded = fromCodePage(codePage, joined).value_or(u"");
  std::vector<char16_t> units;
  // Keeps the first unit of each run and jumps over the line feeds to the next. Results are
  // matched to codes by position alone, so each code has to yield at least one unit.
  for (size_t at = 0; at < decoded.size(); at = decoded.find_first_not_of(u'\n', decoded.find(u'\n', at))) {
    units.push_back(decoded[at]);
  }
  // After a failed conversion the list is empty, and all entries become unassigned.
  units.resize(codes.size(), kUnassigned);
  return units;
}

std::array<char16_t, 256> decodeSingleBytes(uint32_t codePage) {
  std::vector<std::string> codes;
  for (unsigned byte = 0x80; byte <= 0xFF; ++byte) codes.emplace_back(1, static_cast<char>(byte));
  const std::vector<char16_t> upperHalf = decodeEach(codePage, codes);
  std::array<char16_t, 256> singles{};
  // The counter is wider than a byte, since a uint8_t would wrap to 0 and never end the loop. The
  // lower half is ASCII as it stands.
  for (char16_t byte = 0; byte <= 0xFF; ++byte) singles[byte] = byte < 0x80 ? byte : upperHalf[byte - 0x80];
  return singles;
}

}  // namespace

const EncodingTable* EncodingTable::find(int32_t encoding) {
  // Both numbers share one table, so the kEncodingMacJapanese exceptions hold for
  // kEncodingShiftJis as well.
  if (encoding == kEncodingMacJapanese || encoding == kEncodingShiftJis) {
    static const EncodingTable table = japanese();
    return &table;
  }
  // One flag for each table: threads wait only for the table they need. The array never moves, so
  // the returned pointers stay valid.
  static std::array<std::once_flag, std::size(kCodePages)> made;
  static std::array<EncodingTable, std::size(kCodePages)> tables;
  for (size_t i = 0; i < tables.size(); ++i) {
    if (kCodePages[i].first != encoding) continue;
    std::call_once(made[i], [&] { tables[i] = singleByte(encoding, kCodePages[i].second); });
    return &tables[i];
  }
  return nullptr;
}

EncodingTable EncodingTable::singleByte(int32_t encoding, uint32_t codePage) {
  EncodingTable table;
  table.singles_ = decodeSingleBytes(codePage);
  // Only 0x80 to 0x9F differ here: two of the encodings have no characters there, and in
  // kEncodingWindows1250 an unassigned byte stands for itself, such as 0x81 for U+0081.
  for (char16_t control = 0x80; control <= 0x9F; ++control) {
    char16_t& unit = table.singles_[control];
    if (encoding == kEncodingLatin2 || encoding == kEncodingLatin9) unit = kUnassigned;
    if (encoding == kEncodingWindows1250 && unit == kUnassigned) unit = control;
  }
  applyExceptions(encoding, table.singles_);
  table.indexSingleBytes();
  return table;
}

EncodingTable EncodingTable::japanese() {
  EncodingTable table;
  table.singles_ = decodeSingleBytes(kJapaneseCodePage);
  std::vector<std::string> codes;
  for (unsigned lead = 0; lead <= 0xFF; ++lead) {
    if (!isLead(lead)) continue;
    // Replaces whatever the lone lead byte was decoded to, so that decode() goes on to the trail
    // byte.
    table.singles_[lead] = kNoCharacter;
    for (unsigned trail = 0; trail <= 0xFF; ++trail) {
      if (isTrail(trail)) codes.push_back({static_cast<char>(lead), static_cast<char>(trail)});
    }
  }
  applyExceptions(kEncodingMacJapanese, table.singles_);
  // Indexed before the pairs: try_emplace keeps the first entry, so a character with both a
  // one-byte and a two-byte code is written as one byte.
  table.indexSingleBytes();

  table.pairs_ = decodeEach(kJapaneseCodePage, codes);
  for (size_t i = 0; i < codes.size(); ++i) {
    // The casts to uint8_t keep a negative char from spilling ones into the upper byte.
    const auto code = static_cast<uint16_t>(static_cast<uint8_t>(codes[i][0]) << 8 | static_cast<uint8_t>(codes[i][1]));
    // Of two codes for one character the first is the standard one; the other is a vendor's.
    if (table.pairs_[i] != kUnassigned) table.codes_.try_emplace(table.pairs_[i], code);
  }
  return table;
}

// The lowest byte wins when several share a character. In kEncodingLatin2, where 0x80 to 0x9F are
// all unassigned, U+FFFD is therefore written as 0x80.
void EncodingTable::indexSingleBytes() {
  for (uint16_t byte = 0; byte <= 0xFF; ++byte) {
    if (singles_[byte] != kNoCharacter) codes_.try_emplace(singles_[byte], byte);
  }
}

std::u16string EncodingTable::decode(std::string_view bytes) const {
  std::u16string result;
  result.reserve(bytes.size());
  for (size_t i = 0; i < bytes.size(); ++i) {
    const auto byte = static_cast<uint8_t>(bytes[i]);
    if (singles_[byte] != kNoCharacter) {
      result += singles_[byte];
      continue;
    }
    // The byte after a lead is used up even when it is no valid trail: 0x82 and a space together
    // become one "?". At the end of the input, 0 stands in and fails isTrail.
    const uint8_t trail = ++i < bytes.size() ? static_cast<uint8_t>(bytes[i]) : 0;
    result += isTrail(trail) ? pairs_[pairIndex(byte, trail)] : u'?';
  }
  return result;
}

std::string EncodingTable::encode(std::u16string_view text, size_t capacity) const {
  std::string result;
  for (const char16_t unit : text) {
    // Cannot wrap, because no step below writes more than `room` bytes.
    const size_t room = capacity - result.size();
    if (room == 0) break;
    const auto found = codes_.find(unit);
    uint16_t code = found != codes_.end() ? found->second : '?';
    // With one byte left, a two-byte code gives way to "?", which fills the buffer and ends the
    // loop.
    if (code > 0xFF && room < 2) code = '?';
    if (code > 0xFF) result += static_cast<char>(code >> 8);
    result += static_cast<char>(code);
  }
  return result;
}

}  // namespace text
