// Where the thumbnail of a video is taken.
#pragma once

#include "plugins/sdk/module/option_table.h"

struct VideoFilterOptions {
  bool thumbnailAtStart = true;
  int32_t thumbnailSeconds = 0;

  // The start wins over the stored seconds: with 12 seconds set, this gives 0 while
  // thumbnailAtStart is true, else 12.
  double thumbnailTime() const { return thumbnailAtStart ? 0 : thumbnailSeconds; }
};

// The seconds have the same range to which the dialog clamps them.
constexpr OptionTable kVideoFilterOptions(Option("92C7E09F-ED44-11D4-B6F2-0080AD7830A1"_guid,
                                                 &VideoFilterOptions::thumbnailAtStart),
                                          Option("92C7E0A0-ED44-11D4-B6F2-0080AD7830A1"_guid,
                                                 &VideoFilterOptions::thumbnailSeconds, 0, INT32_MAX));
