/*
 * Cuts a query text into tokens by moving the front of a view forward; a copy of the object can
 * therefore look ahead. In the tabbed form, the separators stay in the text until the caller
 * accepts them.
 */
#include "operations/query/parse_input.h"

#include <algorithm>

#include "operations/operations_error.h"

bool CParseInput::hasMore() {
  if (!tabbed_) rest_.remove_prefix(std::min(rest_.find_first_not_of(u" \t\r\n"), rest_.size()));
  return !rest_.empty();
}

bool CParseInput::acceptChar(char16_t unit) {
  const bool found = peekChar(unit);
  if (found) rest_.remove_prefix(1);
  return found;
}

bool CParseInput::expectChar(char16_t unit) {
  return acceptChar(unit) || reportError(DataError::kQuerySyntax, rest_.substr(0, 255));
}

CXString CParseInput::nextToken(bool keepSingleQuotes) {
  if (tabbed_) return readUntil(u"\t\r");
  for (const char16_t quote : {u'"', u'\''}) {
    // In the free form, looking for the quote also skips leading white space, at which readUntil
    // would otherwise stop with an empty token.
    if (!acceptChar(quote)) continue;
    const std::u16string token = readUntil({&quote, 1});
    const bool closed = acceptChar(quote);
    if (quote != u'\'' || !keepSingleQuotes) return token;
    return quote + token + (closed ? u"'" : u"");
  }
  return readUntil(u" \t\r\n()");
}

std::u16string CParseInput::readUntil(std::u16string_view stops) {
  std::u16string token;
  while (!rest_.empty() && stops.find(rest_.front()) == stops.npos) {
    // The backslash goes and the next character is taken as it is, even a quote or another stop.
    if (!tabbed_ && rest_.front() == u'\\') rest_.remove_prefix(1);
    if (rest_.empty()) break;
    token += rest_.front();
    rest_.remove_prefix(1);
  }
  return token;
}
