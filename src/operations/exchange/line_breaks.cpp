#include "operations/exchange/line_breaks.h"

#include <zlib.h>

#include <cstdio>

#include "base/text/number_text.h"

namespace {

constexpr std::u16string_view kBreaks = u"\t\r\n";
constexpr std::string_view kLetters = "trn";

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
  for (const char16_t unit : text.view()) {
    const size_t kind = kBreaks.find(unit);
    if (kind == kBreaks.npos) {
      plain += unit;
    } else {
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
    if (digits == places.size() || !count || *count < 0 || std::cmp_greater(*count, rest.size())) return text;
    restored.append(rest.substr(0, *count)) += kBreaks[kLetters.find(places[digits])];
    rest.remove_prefix(*count);
    places.remove_prefix(digits + 1);
  }
  return restored.append(rest);
}
