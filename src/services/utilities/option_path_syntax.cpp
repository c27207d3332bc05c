/*
 * Parses and builds option paths as text. optGetKeyUnicode takes a step's key off the front of the
 * path, and optGetKeysValuesUnicode the selector that may follow it. The builders escape names so
 * that readWord gives them back unchanged.
 */
#include "interfaces/options/option_keys.h"
#include "services/utilities/option_path.h"

namespace {

constexpr char16_t kEscape = u'\\';
constexpr std::u16string_view kDelimiters = u"/:[]";
constexpr size_t kMaxSelectorTerms = 5;

bool isDelimiter(char16_t character) { return kDelimiters.find(character) != std::u16string_view::npos; }

bool skipOne(std::u16string_view* rest, char16_t character) {
  if (!rest->starts_with(character)) return false;
  rest->remove_prefix(1);
  return true;
}

void skipAll(std::u16string_view* rest, std::u16string_view characters) {
  rest->remove_prefix(std::min(rest->find_first_not_of(characters), rest->size()));
}

/// Up to a delimiter, without the backslashes.
std::u16string readWord(std::u16string_view* rest, size_t maxLength = SIZE_MAX) {
  std::u16string word;
  while (word.size() < maxLength && !rest->empty() && !isDelimiter(rest->front())) {
    // The character after a backslash skips the delimiter test, so an escaped slash stays in the
    // word. A backslash at the very end is dropped.
    if (skipOne(rest, kEscape) && rest->empty()) break;
    word += rest->front();
    rest->remove_prefix(1);
  }
  return word;
}

bool isGroupEnd(std::u16string_view rest) { return rest.empty() || rest.front() == u']' || rest.front() == u'/'; }

}  // namespace

FourCC optGetKeyUnicode(std::u16string_view* rest) {
  skipAll(rest, u"/");
  FourCC key = 0;
  // Earlier characters move to higher bytes. A key of three characters leaves the top byte zero,
  // so "UID" and "UID " are different keys.
  for (const char16_t character : readWord(rest, sizeof key)) key = key << 8 | static_cast<uint8_t>(character);
  return key;
}

// Works on a copy, so a failure leaves `rest` where it was and the selector empty. From
// "/[UUID]:[x]/MoPr" it takes the key UUID with the value x and leaves "/MoPr".
bool optGetKeysValuesUnicode(std::u16string_view* rest, OptionSelector* selector) {
  selector->clear();
  std::u16string_view text = *rest;
  skipAll(&text, u"/");
  skipOne(&text, u'[');

  OptionSelector terms;
  // The limit also ends the loop on text such as "[[[[[[", where each key is read as 0 and nothing
  // is consumed.
  while (!isGroupEnd(text) && terms.size() < kMaxSelectorTerms) {
    terms.push_back({optGetKeyUnicode(&text), {}});
    skipOne(&text, u':');
  }
  skipOne(&text, u']');
  skipAll(&text, u"[:");

  for (OptionSelectorTerm& term : terms) {
    term.value = readWord(&text);
    // There must be a value for each key, with colons between them and a bracket after the last.
    if (!skipOne(&text, &term == &terms.back() ? u']' : u':')) return false;
  }
  if (!isGroupEnd(text)) return false;
  skipOne(&text, u']');

  *selector = std::move(terms);
  *rest = text;
  return true;
}

CXString escapeOptionsPathPart(const CXString& value) {
  std::u16string escaped;
  for (const char16_t character : value) {
    if (character == kEscape || isDelimiter(character)) escaped += kEscape;
    escaped += character;
  }
  return escaped;
}

CXString optionsPathStep(FourCC key) {
  CXString name;
  for (int shift = 24; shift >= 0; shift -= 8) name += static_cast<char16_t>(key >> shift & 0xFF);
  return u"/" + escapeOptionsPathPart(name);
}

CXString getUserOptionsPath(const CXString& userID) { return u"/USRS/[UUID]:[" + escapeOptionsPathPart(userID) + u"]"; }

CXString getApplicationOptionsPath(const CXString& userID) {
  return getUserOptionsPath(userID) + u"/MoPr/[UID ]:[" + kApplicationModuleID + u"]";
}
