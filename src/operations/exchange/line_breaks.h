// Where the texts of an exported record have line breaks and tabs. Control characters stand for these in a list, and
// OpenDocument spreadsheets drop them, so that three keywords would come back as one.
#pragma once

#include <string>
#include <string_view>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

class LineBreaks {
 public:
  void note(const GUID& column, const CXString& text);
  /// Empty for a record without any. Holds no separators itself.
  const std::string& noted() const { return noted_; }

  /// The text with its breaks, if it is as it was but for having lost them all.
  static CXString restore(std::string_view noted, const GUID& column, const CXString& text);

 private:
  std::string noted_;
};
