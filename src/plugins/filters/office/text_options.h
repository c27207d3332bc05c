// Whether the text of documents is copied into the catalog, and how much of it. A plain value.
#pragma once

#include "plugins/sdk/filter/document_text_dialog.h"
#include "plugins/sdk/module/option_table.h"

using tOfficeTextOptions = DocumentTextOptions;

inline constexpr OptionTable kWordTextOptions(
    Option("BA8D629A-FBCB-4512-8C53-9D080645B24A"_guid, &tOfficeTextOptions::copyText),
    Option("A3167FCD-7304-4E62-AD68-9AAA4A8B1228"_guid, &tOfficeTextOptions::isLimited),
    Option("0A5321E3-BC67-4809-B35A-04C93B851144"_guid, &tOfficeTextOptions::maximumLength, 0, INT32_MAX));
inline constexpr OptionTable kExcelTextOptions(
    Option("24F8B23B-CFA0-4224-AF29-7552DAD77528"_guid, &tOfficeTextOptions::copyText),
    Option("7C4EDAB5-DF66-4657-9A36-FD6277582BC4"_guid, &tOfficeTextOptions::isLimited),
    Option("5479B130-5A5A-43DD-BC89-42D7A296E9E1"_guid, &tOfficeTextOptions::maximumLength, 0, INT32_MAX));
inline constexpr OptionTable kPowerPointTextOptions(
    Option("9FA2CFFE-0662-4C26-A36C-278D54130E5E"_guid, &tOfficeTextOptions::copyText),
    Option("66E25F6B-7C65-48C2-BC9B-462E6075768B"_guid, &tOfficeTextOptions::isLimited),
    Option("CD75EC12-467D-4302-B00F-7F622571511B"_guid, &tOfficeTextOptions::maximumLength, 0, INT32_MAX));
