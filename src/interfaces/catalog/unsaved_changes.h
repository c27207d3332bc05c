// What an asset tag tells of the values that wait to be saved.
#pragma once

#include "platform/com/unknown.h"

struct IUnsavedChanges : IUnknown {
  static constexpr IID kIID = "1F809BFA-314A-4A7D-AB56-C9B3A38544E7"_guid;

  virtual bool hasChanges() = 0;
};
