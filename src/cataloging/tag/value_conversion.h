// Leads values between a module and catalog fields of other types. A value that the type cannot take is reported.
#pragma once

#include "cataloging/tag/field_maps.h"

struct IAssetInformation;

namespace cataloging {

/// False for the empty text, "0", and the word for false in any installed language.
bool textToBool(const CXString& text);
CXString boolToText(bool value);
CXString joinNumbers(std::span<const int32_t> numbers);
/// The lines that are not empty.
std::vector<CXString> splitLines(const CXString& text);
/// Those lines that `others` lack.
CXString linesWithout(const CXString& lines, const CXString& others);
/// The lines with what somebody has taken out and added, so that what others have meanwhile stays.
CXString linesWithEdits(const CXString& lines, const CXString& before, const CXString& after);
/// The ID of the entry that has exactly this text in the language.
std::optional<int32_t> findListEntry(IStringListTable* list, const CXString& text, uint8_t language);
/// Those of the text that are no entries of the field's list.
std::vector<CXString> linesBesideList(ITableLayout* layout, const GUID& field, const CXString& text);
/// Empty, without an error, when the field has no such entry.
CXString listEntryText(ITableLayout* layout, const GUID& field, int32_t entry);

bool writeBool(IAssetInformation* record, const tFieldMapEntry& target, bool value);
bool writeInteger(IAssetInformation* record, const tFieldMapEntry& target, int64_t value);
bool writeIntegers(IAssetInformation* record, const tFieldMapEntry& target, std::span<const int32_t> values);
bool writeReal(IAssetInformation* record, const tFieldMapEntry& target, double value);
bool writeDate(IAssetInformation* record, const tFieldMapEntry& target, uint32_t time);
bool writeText(IAssetInformation* record, ITableLayout* layout, const tFieldMapEntry& target, const CXString& text);
/// The text from which `writeText` makes the value again, for whoever reads it. Several entries of a list become lines.
bool readText(IAssetInformation* record, ITableLayout* layout, const tFieldMapEntry& source, CXString* text);

constexpr bool isBinaryType(BaseType type) {
  return type == BaseType::kData || type == BaseType::kPicture || type == BaseType::kAudio;
}

}  // namespace cataloging
