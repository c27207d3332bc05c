// The settings for pictures that lie in two files: a fine one, and a coarse one to place in layouts.
#pragma once

#include "interfaces/assets/opi_processor.h"
#include "plugins/sdk/module/option_table.h"
#include "plugins/sdk/module/plug_in.h"

/// Numbers in the plug-in's string list.
inline constexpr int32_t kCategoryNameString = 101;

struct tOPIParameters {
  bool dontAsk = true;  ///< Use the stored choice between the two files.
  int32_t useHiRes = static_cast<int32_t>(OPIResolution::kHigh);
  /// Find the other file also by its name, and catalog only one of the two.
  bool handlePairs = true;
  CXString layoutExtension = u".lay";  ///< Of a layout picture beside the fine one.
  bool catalogLowRes = false;
  /// Take over the descriptions of the file that a layout picture was composed from.
  bool importComposite = true;
  bool assignCategory = true;  ///< To records with such descriptions.
  CXString categoryName = plug_in::string(kCategoryNameString);
};

inline constexpr OptionTable kOpiOptions(
    Option("828BF80B-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::dontAsk),
    Option(kOPIResolutionOption, &tOPIParameters::useHiRes),
    Option("828BF801-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::handlePairs),
    Option("828BF802-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::layoutExtension),
    Option("828BF803-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::catalogLowRes),
    Option("828BF804-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::importComposite),
    Option("828BF807-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::assignCategory),
    Option("828BF808-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::categoryName));
