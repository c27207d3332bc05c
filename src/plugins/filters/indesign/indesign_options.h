// What the user has chosen for InDesign documents in an asset handling set. A plain value.
#pragma once

#include "plugins/sdk/module/option_table.h"

struct InDesignOptions {
  static constexpr int32_t kSnapshot = 1;

  /// Any other value than `kSnapshot` stands for the pages.
  int32_t preview = 0;
  bool extractText = true;
  /// In characters. With 0 or less, none are copied.
  int32_t textLimit = 16000;
};

inline constexpr OptionTable kInDesignOptions(
    Option("A29FDFAF-D4AE-4D18-B61E-9C9A0C5804FB"_guid, &InDesignOptions::preview),
    Option("7A679216-871D-4551-86BE-F62DB8BAF526"_guid, &InDesignOptions::extractText),
    Option("CA96793F-74E3-48B7-BEC5-1992A6D6BCD8"_guid, &InDesignOptions::textLimit));
