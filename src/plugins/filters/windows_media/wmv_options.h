// Which frame stands for a Windows Media file. A plain value.
#pragma once

#include "plugins/sdk/module/option_table.h"

struct WmvOptions {
  bool useFirstFrame = true;
  int32_t seconds = 0;

  int32_t frameTime() const { return useFirstFrame ? 0 : seconds; }
};

inline constexpr OptionTable kWmvOptions(Option("D0CB6B01-2EB6-4EE0-9E78-E631677B4A09"_guid,
                                                &WmvOptions::useFirstFrame),
                                         Option("238445CD-CA64-4B5D-AE8D-CF1DBED3C587"_guid, &WmvOptions::seconds, 0,
                                                INT32_MAX));
