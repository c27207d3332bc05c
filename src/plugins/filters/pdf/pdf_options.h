// What the user has chosen for PDF files in an asset handling set. A plain value.
#pragma once

#include "plugins/sdk/module/option_table.h"

struct CPdfOptions {
  bool keywordCategories = true;
  bool extractText = false;
  /// In bytes of UTF-8.
  int32_t textLimit = 16000;
  bool groupTextBySize = true;
  bool drawPreviews = false;
  bool drawThumbnails = false;

  /// 0 when no text is wanted.
  uint32_t wantedText() const { return extractText && textLimit > 0 ? textLimit : 0; }
};

inline constexpr OptionTable kPdfOptions(
    Option("C2CC8261-1200-11D4-904F-0080AD80C556"_guid, &CPdfOptions::keywordCategories),
    Option("828BF810-AA29-11D2-8E57-008048FDADA5"_guid, &CPdfOptions::extractText),
    Option("828BF811-AA29-11D2-8E57-008048FDADA5"_guid, &CPdfOptions::textLimit),
    Option("02D5B261-826C-11D5-B57C-0050BAEBA6C7"_guid, &CPdfOptions::groupTextBySize),
    Option("2BF5FB01-6B05-11D5-B570-0050BAEBA6C7"_guid, &CPdfOptions::drawPreviews),
    Option("2BF5FB02-6B05-11D5-B570-0050BAEBA6C7"_guid, &CPdfOptions::drawThumbnails));
