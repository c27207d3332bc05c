// What the user has chosen for text files in an asset handling set. A plain value.
#pragma once

#include "plugins/sdk/module/option_table.h"

struct CPlainTextOptions {
  static constexpr int32_t kLargestPreview = 8192;
  static constexpr bool isPreviewSize(double size) { return size >= 1 && size <= kLargestPreview; }

  bool copyText = false;
  /// In bytes, with each run of line breaks counted as one.
  uint32_t maximumLength = 16000;
  bool dropBlankLines = false;
  int32_t previewSize = 1024;
};

inline constexpr OptionTable kPlainTextOptions(
    Option("EBB260A6-E727-49AB-A143-0D1BF8AB3B12"_guid, &CPlainTextOptions::copyText),
    Option("BE755789-9E79-4DA1-9BD3-8E291AB9B50C"_guid, &CPlainTextOptions::maximumLength),
    Option("329150C0-BC4A-470A-A007-E7A508242968"_guid, &CPlainTextOptions::dropBlankLines),
    Option("EA289062-9D54-4196-9AF2-5E1B904EEAF1"_guid, &CPlainTextOptions::previewSize, 1,
           CPlainTextOptions::kLargestPreview));
