// What the user has chosen for QuarkXPress documents in an asset handling set. A plain value.
#pragma once

#include "plugins/sdk/module/option_table.h"

struct tQXPSettings {
  /// Which of two ways a document without pages of its own is asked for a preview; 0 is the first.
  int32_t previewChoice = 0;
  bool limitText = false;  ///< Whether the text is copied at all.
  int32_t maxTextLength = 16000;

  /// 0 when no text is wanted.
  int32_t textLimit() const { return limitText && maxTextLength > 0 ? maxTextLength : 0; }
};

inline constexpr OptionTable kQXPSettings(Option("3515A111-C118-11D4-B4D2-0050BAEBA6C7"_guid,
                                                 &tQXPSettings::previewChoice),
                                          Option("895DDD31-5F38-11D5-B564-0050BAEBA6C7"_guid, &tQXPSettings::limitText),
                                          Option("895DDD32-5F38-11D5-B564-0050BAEBA6C7"_guid,
                                                 &tQXPSettings::maxTextLength));
