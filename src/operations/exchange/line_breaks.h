// What spreadsheets drop from the texts of a list: the control characters that stand for line breaks and tabs, so that
// three keywords would come back as one, the zeros around numbers such as "00417" and "3.10", and the quotes around
// texts.
#pragma once

#include <string>
#include <string_view>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

class LineBreaks {
 public:
  void note(const GUID& column, const CXString& text);
  /// Empty for a line without any. Holds no separators itself.
  const std::string& noted() const { return noted_; }

  /// The text with all that it has lost, if it is as it was otherwise.
  static CXString restore(std::string_view noted, const GUID& column, const CXString& text);

 private:
  std::string noted_;
};
