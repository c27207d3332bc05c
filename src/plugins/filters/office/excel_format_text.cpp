/*
 * Reads a format one character at a time and tells its codes from its literal text. Quotes,
 * brackets and backslashes hide what they cover, both when a format is cut into pieces and when
 * codes are looked for. The pieces are views into the format, which has to outlive them. A number
 * printed elsewhere then takes the place of the codes, between the literals on either side.
 */
#include "plugins/filters/office/excel_format_text.h"

#include <algorithm>

namespace excel_format {
namespace {

std::u16string literals(std::u16string_view piece) {
  constexpr std::u16string_view kShown = u" $():!^&'~{}=<>%";
  std::u16string found;
  for (size_t i = 0; i < piece.size(); ++i) {
    const char16_t c = piece[i];
    if (c == u'"') {
      const size_t end = std::min(piece.find(u'"', i + 1), piece.size());
      found += piece.substr(i + 1, end - i - 1);
      i = end;
    } else if (c == u'[') {
      i = std::min(piece.find(u']', i), piece.size());
    } else if (c == u'\\') {
      // An escaped minus is left out because a negative number brings its own; otherwise two would
      // show.
      if (++i < piece.size() && piece[i] != u'-') found += piece[i];
    } else if (c == u'_' || c == u'*') {
      ++i;
    } else if (isOneOf(c, kShown)) {
      found += c;
    }
  }
  return found;
}

}  // namespace

Pieces splitAt(std::u16string_view text, std::u16string_view delimiters) {
  Pieces pieces;
  size_t start = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == u'\\') {
      ++i;
    } else if (text[i] == u'"' || text[i] == u'[') {
      i = std::min(text.find(text[i] == u'[' ? u']' : u'"', i + 1), text.size());
    } else if (isOneOf(text[i], delimiters)) {
      pieces.push_back(text.substr(start, i - start));
      start = i + 1;
    }
  }
  // Runs even for an empty text, so callers may read the first piece unchecked.
  pieces.push_back(text.substr(start));
  return pieces;
}

std::vector<bool> livePositions(std::u16string_view text) {
  const auto isMark = [](char16_t c) { return isOneOf(c, u"*\\_"); };
  std::vector<bool> live(text.size());
  int depth = 0;
  bool quoted = false;
  for (size_t i = 0; i < text.size(); ++i) {
    depth += text[i] == u'[';
    live[i] = text[i] != u'"' && !isMark(text[i]) && (i == 0 || !isMark(text[i - 1])) && depth == 0 && !quoted;
    depth -= text[i] == u']';
    quoted ^= text[i] == u'"';
  }
  return live;
}

bool containsCode(std::u16string_view text, char16_t code) {
  if (!text.empty() && toSmall(text[0]) == code) return true;
  const auto live = livePositions(text);
  for (size_t i = 1; i < text.size(); ++i) {
    if (live[i] && toSmall(text[i]) == code) return true;
  }
  return false;
}

std::u16string wrap(std::string_view number, std::span<const std::u16string_view> pieces) {
  const std::u16string digits(number.begin(), number.end());
  if (pieces.size() > 1) return literals(pieces[0]) + digits + literals(pieces[1]);

  const std::u16string_view section = pieces[0];
  const auto live = livePositions(section);
  size_t first = section.size();
  size_t afterLast = 0;
  for (size_t i = 0; i < section.size(); ++i) {
    // A percent sign is a code but has to be shown: `0%` ends its codes at the 0 and leaves `%` to
    // the text behind the number.
    if (!live[i] || section[i] == u'%') continue;
    first = std::min(first, i);
    afterLast = i + 1;
  }
  // With no code in the section, the text behind the number starts at 0 and holds all literals, so
  // a prefix would show them twice.
  const auto prefix = first < section.size() ? literals(section.substr(0, first)) : std::u16string();
  return prefix + digits + literals(section.substr(afterLast));
}

}  // namespace excel_format
