// What the user has chosen for FreeHand documents in an asset handling set. A plain value.
#pragma once

#include "plugins/sdk/module/option_table.h"

struct FreeHandOptions {
  /// Whoever asks for a preview then gets the document in its own program.
  bool opensDocuments = false;
};

inline constexpr OptionTable kFreeHandOptions(Option("22951351-E54D-11D4-B4EA-0050BAEBA6C7"_guid,
                                                     &FreeHandOptions::opensDocuments));
