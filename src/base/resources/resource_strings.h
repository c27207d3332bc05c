// Numbered texts of a module, by language.
//
// The list "Strings" is the file Strings.xml together with every Strings.<topic>.xml. Each is a document of the type
// "strings" that holds <string id="12">text</string> elements. What was parsed is kept in Strings.res for next time.
#pragma once

#include <vector>

#include "base/resources/module_resources.h"

/// One list, loaded by the constructor; empty when its files are missing or damaged. Threads may share it.
class CResourceStrings {
 public:
  struct Entry {
    int32_t id = 0;
    CXString text;
  };

  CResourceStrings(const tRsrcFileRec* list, uint8_t language);

  /// The text with the product's placeholders replaced. False, and "*** id ***", when there is none.
  bool loadString(int32_t id, CXString* text) const;
  /// The same with the placeholders left in, cut to the buffer.
  bool loadString(int32_t id, uisString255* text, size_t textBytes) const;
  /// The same with the placeholders left in, of any length.
  bool loadRawString(int32_t id, CXString* text) const;

 private:
  std::vector<Entry> entries_;  ///< sorted by id
};

/// `CResourceStrings::loadRawString` from the process's cache, which loads each list once. Language 0 is the language
/// in force. Safe to call from any thread. Most callers want `moduleString` or `CXString::loadRsrc`.
bool rsrcLoadString(const tRsrcFileRec* list, uint8_t language, int32_t id, CXString* text);

/// Both leave the cache empty.
bool rsrcInitStringListCache();
void rsrcDisposeStringListCache();
