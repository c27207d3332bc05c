// The fields that describe a picture's content and rights, and where IPTC and XMP keep each. Both filters describe the
// same fields, so a catalog column is fed by whichever standard a file uses.
#pragma once

#include <array>

#include "interfaces/fields/common_fields.h"
#include "plugins/sdk/module/field_support.h"

namespace metadata {

struct DescriptionField {
  GUID uid;
  int32_t name;     ///< In Strings.description.xml.
  uint8_t dataset;  ///< Of the IPTC application record.
  const char* schema;
  const char* property;
  bool repeats = false;  ///< Its values become the lines of the field.
};

inline constexpr char kDublinCore[] = "http://purl.org/dc/elements/1.1/";
inline constexpr char kPhotoshop[] = "http://ns.adobe.com/photoshop/1.0/";
inline constexpr char kIptcCore[] = "http://iptc.org/std/Iptc4xmpCore/1.0/xmlns/";

inline constexpr DescriptionField kDescriptionFields[] = {
    {record_field_uid::kCaption, 300, 120, kDublinCore, "description"},
    {record_field_uid::kKeywords, 301, 25, kDublinCore, "subject", true},
    {record_field_uid::kCopyrightNotice, 302, 116, kDublinCore, "rights"},
    {record_field_uid::kTitle, 303, 5, kDublinCore, "title"},
    {record_field_uid::kAuthor, 304, 80, kDublinCore, "creator", true},
    {record_field_uid::kSource, 305, 115, kPhotoshop, "Source"},
    {"6C1D7A01-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 306, 105, kPhotoshop, "Headline"},
    {"6C1D7A02-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 307, 110, kPhotoshop, "Credit"},
    {"6C1D7A03-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 308, 85, kPhotoshop, "AuthorsPosition"},
    {"6C1D7A04-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 309, 122, kPhotoshop, "CaptionWriter"},
    {"6C1D7A05-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 310, 40, kPhotoshop, "Instructions"},
    {"6C1D7A06-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 311, 92, kIptcCore, "Location"},
    {"6C1D7A07-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 312, 90, kPhotoshop, "City"},
    {"6C1D7A08-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 313, 95, kPhotoshop, "State"},
    {"6C1D7A09-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 314, 101, kPhotoshop, "Country"},
    {"6C1D7A0A-3E52-4B8F-9A47-D20F5B81C3E6"_guid, 315, 103, kPhotoshop, "TransmissionReference"},
};

inline constexpr auto kDescriptionFieldTable = [] {
  std::array<tFieldInfoRec, std::size(kDescriptionFields)> table{};
  for (size_t i = 0; i < table.size(); ++i) {
    const DescriptionField& field = kDescriptionFields[i];
    // Values are not combined, or a file with both standards would have each twice.
    table[i] = {field.uid, BaseType::kString, field.name, {}, field_flag::kLinkWhenUpdating};
  }
  return table;
}();

}  // namespace metadata
