// What the user has chosen for Illustrator files in an asset handling set. A plain value.
#pragma once

#include "plugins/sdk/module/option_table.h"

struct EPSOptions {
  bool extractText = false;
  /// In characters.
  int32_t textLimit = 16000;
};

inline constexpr OptionTable kEPSOptions(Option("828BF809-AA29-11D2-8E57-008048FDADA5"_guid, &EPSOptions::extractText),
                                         Option("828BF80A-AA29-11D2-8E57-008048FDADA5"_guid, &EPSOptions::textLimit));
