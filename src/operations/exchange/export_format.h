// What the writer and the reader of export files agree on: lines that end in CR, of tokens that TABs separate.
#pragma once

#include <string_view>

#include "platform/com/guid.h"

namespace export_format {

inline constexpr char kSeparator = '\t';
inline constexpr char kLineEnd = '\r';

/// Inside a token, each of the first stands as the one of the second in the same place.
inline constexpr std::string_view kReserved = "\t\r\n";
inline constexpr std::string_view kSubstitutes = "\x1D\x1E\x1F";

/// By `t_VersionOfExportFormat`. There never were record files of the first.
inline constexpr std::string_view kRecordVersions[] = {"", "v5.0 Orvid(r) Pictara(r) Record Export",
                                                       "v4.0 Orvid(r) Pictara(r) Record Export", "Orvid(r) Pictara(r)"};
inline constexpr std::string_view kCategoryVersions[] = {
    "v6.0 Orvid(r) Pictara(r) Keyword Export", "v5.0 Orvid(r) Pictara(r) Keyword Export",
    "v4.0 Orvid(r) Pictara(r) Keyword Export", "Orvid(r) Pictara(r) Keyword Export"};

inline constexpr std::string_view kUtf8 = "%UTF-8";
inline constexpr std::string_view kNames = "%Fieldnames";
inline constexpr std::string_view kUIDs = "%FieldUIDs";
inline constexpr std::string_view kData = "%Data";

/// The column behind those of the fields: what spreadsheets drop from these, see `LineBreaks`.
inline constexpr GUID kLineBreaksColumn = "8E4D2B70-1C5F-4A96-B3D8-60F7A9E2C514"_guid;
/// Spreadsheets open a list with commas and semicolons as separators, too, unless people choose the tab alone. They
/// then divide this name as they do the texts, which tells.
inline constexpr std::string_view kLineBreaksName = "Line Breaks and Zeros, for Spreadsheets; Don't Change";
inline constexpr std::string_view kOtherSeparators = ",;";

/// The last column of records: the number that each has in its catalog, by which relations name it. In a file from
/// several catalogs, those after the first put one of their own and `kNumberMark` in front.
inline constexpr GUID kRecordNumberColumn = "5B0C1E6E-6D3B-4C0B-9A4B-7E2F4D1C8A35"_guid;
inline constexpr std::string_view kRecordNumberName = "Number In Exporting Catalog";
inline constexpr char kNumberMark = '#';

}  // namespace export_format
