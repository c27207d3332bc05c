/*
 * Notes which characters a text would lose in a spreadsheet, and puts them back when the list
 * returns. For a text that would lose some, note() adds an entry: a checksum of the column and the
 * remaining text, then the places, each a count of kept characters and a letter. restore() builds
 * the same key from the text it gets and looks for the entry that begins with it. Both depend on
 * the order of the characters and letters below.
 */
#include "operations/exchange/line_breaks.h"

#include <zlib.h>

#include <cstdio>

#include "base/text/number_text.h"

namespace {

constexpr std::u16string_view kDropped = u"\t\r\n0.,\"";
constexpr std::u16string_view kBreaks = kDropped.substr(0, 3);
// Parallel to kDropped: the letter at an index stands for the character there, "z" for a zero and
// "q" for a quote.
constexpr std::string_view kLetters = "trnzpcq";

/// What a spreadsheet leaves of a number: the zeros around it mean nothing there. It takes the quotes around a text for
/// its own. Any other text is left whole.
std::u16string_view barePart(std::u16string_view text) {
  if (text.size() > 2 && text.starts_with(u'"') && text.ends_with(u'"')) return text.substr(1, text.size() - 2);
  const auto isNumber = [](std::u16string_view digits) {
    return !digits.empty() && digits.find_first_not_of(u"0123456789") == digits.npos;
  };
  const size_t point = std::min(text.find_first_of(u".,"), text.size());
  const bool isWhole = point == text.size();
  if (!isNumber(text.substr(0, point)) || !(isWhole || isNumber(text.substr(point + 1)))) return text;
  // One digit stays before the point, so "000" becomes "0". A fraction of zeros goes with its
  // point: "3.00" becomes "3", while "3.10" becomes "3.1".
  const size_t start = std::min(text.find_first_not_of(u'0'), point - 1);
  const size_t last = isWhole ? point - 1 : text.find_last_not_of(u'0');
  return text.substr(start, last + (last != point) - start);
}

/// By which the notes tell the text.
std::string keyOf(const GUID& column, const CXString& text) {
  const std::string bytes = column.toString() + text.toUtf8();
  const auto checksum = static_cast<uint32_t>(crc32_z(0, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()));
  char key[10];
  std::snprintf(key, sizeof key, "%08x:", checksum);
  return key;
}

}  // namespace

void LineBreaks::note(const GUID& column, const CXString& text) {
  std::u16string plain;
  std::string places;
  size_t last = 0;
  const std::u16string_view bare = barePart(text.view());
  for (const char16_t& unit : text.view()) {
    // The bare part is a view into the text itself, so addresses tell whether a unit lies in it.
    // There only breaks are dropped. As kBreaks begins kDropped, an index means the same in both.
    const bool isBare = &unit >= bare.data() && &unit < bare.data() + bare.size();
    const size_t kind = (isBare ? kBreaks : kDropped).find(unit);
    if (kind == kBreaks.npos) {
      plain += unit;
    } else {
      // Counts start at the previous loss: "00417" gives "0z0z", and "3.10" gives "3z".
      places += std::to_string(plain.size() - last) + kLetters[kind];
      last = plain.size();
    }
  }
  if (!places.empty()) noted_ += (noted_.empty() ? "" : " ") + keyOf(column, plain) + places;
}

CXString LineBreaks::restore(std::string_view noted, const GUID& column, const CXString& text) {
  const std::string key = keyOf(column, text);
  const size_t start = noted.find(key);
  if (start == noted.npos || text.view().find_first_of(kBreaks) != std::u16string_view::npos) return text;
  std::string_view places = noted.substr(start + key.size());
  places = places.substr(0, places.find(' '));
  std::u16string restored;
  std::u16string_view rest = text.view();
  while (!places.empty()) {
    const size_t digits = std::min(places.find_first_of(kLetters), places.size());
    const auto count = text::readInteger(std::string(places.substr(0, digits)));
    // A malformed place gives back the text as it came, not one half restored.
    if (digits == places.size() || !count || *count < 0 || std::cmp_greater(*count, rest.size())) return text;
    restored.append(rest.substr(0, *count)) += kDropped[kLetters.find(places[digits])];
    rest.remove_prefix(*count);
    places.remove_prefix(digits + 1);
  }
  return restored.append(rest);
}
