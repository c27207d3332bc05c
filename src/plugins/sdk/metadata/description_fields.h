// The fields that describe a picture's content and rights, and where IPTC and XMP keep each. Both filters describe the
// same fields, so a catalog column is fed by whichever standard a file uses.
#pragma once

#include <array>

#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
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
    {press_field_uid::kHeadline, 306, 105, kPhotoshop, "Headline"},
    {press_field_uid::kCredit, 307, 110, kPhotoshop, "Credit"},
    {press_field_uid::kAuthorsPosition, 308, 85, kPhotoshop, "AuthorsPosition"},
    {press_field_uid::kCaptionWriter, 309, 122, kPhotoshop, "CaptionWriter"},
    {press_field_uid::kInstructions, 310, 40, kPhotoshop, "Instructions"},
    {press_field_uid::kLocation, 311, 92, kIptcCore, "Location"},
    {press_field_uid::kCity, 312, 90, kPhotoshop, "City"},
    {press_field_uid::kState, 313, 95, kPhotoshop, "State"},
    {press_field_uid::kCountry, 314, 101, kPhotoshop, "Country"},
    {press_field_uid::kJobIdentifier, 315, 103, kPhotoshop, "TransmissionReference"},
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
