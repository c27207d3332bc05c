// Paths to the packs inside an options pack. No state.
//
//   /USRS/[UUID]:[x]/MoPr     the item 'MoPr' of the element of the list 'USRS' whose 'UUID' is "x", ignoring case
//
// A backslash takes the next character literally. An empty path, or "/", is the pack itself.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "platform/com/four_cc.h"

class PackView;
struct IPack;

/// Failures are `ClassesError::kBadOptionPath`. From an in-process pack comes the nested pack itself, not a copy.
bool getOptionsPackByPath(IPack* root, const CXString& path, IPack** pack);
/// Stores a copy of the value, and creates the steps that are missing.
bool setOptionsPackByPath(IPack* root, const CXString& path, IPack* value);

CXString escapeOptionsPathPart(const CXString& value);
CXString getUserOptionsPath(const CXString& userID);
CXString getApplicationOptionsPath(const CXString& userID);
/// "/" and the key's four characters.
CXString optionsPathStep(FourCC key);

struct OptionSelectorTerm {
  FourCC key;
  CXString value;
};
using OptionSelector = std::vector<OptionSelectorTerm>;

/// These read from the front of `rest` and move it on. Where no selector stands, an empty one is read.
FourCC optGetKeyUnicode(std::u16string_view* rest);
bool optGetKeysValuesUnicode(std::u16string_view* rest, OptionSelector* selector);

/// Whether nothing but "/" is left of a path.
inline bool isOptionsPathEnd(std::u16string_view rest) { return rest.empty() || rest == u"/"; }
