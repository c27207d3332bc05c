// Answered by an asset that is one slide of a presentation.
#pragma once

#include "platform/com/unknown.h"

struct IPowerPointAssetAccess : IUnknown {
  static constexpr IID kIID = "7F2209E1-CC87-4A48-B407-FBC211C46772"_guid;
};
