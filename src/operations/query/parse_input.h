// The text of a query, read token by token in either of its two forms.
#pragma once

#include "base/text/cxstring.h"

class CParseInput {
 public:
  /// The text must outlive the object.
  CParseInput(std::u16string_view text, bool tabbed) : rest_(text), tabbed_(tabbed) {}

  bool isTabbed() const { return tabbed_; }
  bool hasMore();
  bool peekChar(char16_t unit) { return hasMore() && rest_.front() == unit; }
  bool acceptChar(char16_t unit);
  /// Reports the rest of the text when something else follows.
  bool expectChar(char16_t unit);
  /// How much of the text is left.
  size_t remaining() const { return rest_.size(); }
  /// With `keepSingleQuotes`, a token in single quotes comes with them.
  CXString nextToken(bool keepSingleQuotes = false);

 private:
  std::u16string readUntil(std::u16string_view stops);

  std::u16string_view rest_;
  bool tabbed_;
};
