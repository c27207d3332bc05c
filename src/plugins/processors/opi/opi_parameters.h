// The settings for pictures that lie in two files: a fine one, and a coarse one to place in layouts.
#pragma once

#include "interfaces/assets/opi_processor.h"
#include "plugins/sdk/module/option_table.h"
#include "plugins/sdk/module/plug_in.h"

/// Numbers in the plug-in's string list.
inline constexpr int32_t kCategoryNameString = 101;

/// All that it takes to tell whether a file is one of the two, which is asked about every file.
struct OpiPairing {
  /// Find the other file also by its name, and catalog only one of the two.
  bool handlePairs = true;
  CXString layoutExtension = u".lay";  ///< Of a layout picture beside the fine one.
};

struct tOPIParameters : OpiPairing {
  bool dontAsk = true;  ///< Use the stored choice between the two files.
  int32_t useHiRes = static_cast<int32_t>(OPIResolution::kHigh);
  bool catalogLowRes = false;
  /// Take over the descriptions of the file that a layout picture was composed from.
  bool importComposite = true;
  bool assignCategory = true;  ///< To records with such descriptions.
  CXString categoryName = plug_in::string(kCategoryNameString);
};

inline constexpr GUID kHandlePairsOption = "828BF801-AA29-11D2-8E57-008048FDADA5"_guid;
inline constexpr GUID kLayoutExtensionOption = "828BF802-AA29-11D2-8E57-008048FDADA5"_guid;
inline constexpr OptionTable kPairingOptions(Option(kHandlePairsOption, &OpiPairing::handlePairs),
                                             Option(kLayoutExtensionOption, &OpiPairing::layoutExtension));
inline constexpr OptionTable kOpiOptions(
    Option("828BF80B-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::dontAsk),
    Option(kOPIResolutionOption, &tOPIParameters::useHiRes),
    Option<tOPIParameters, bool>(kHandlePairsOption, &OpiPairing::handlePairs),
    Option<tOPIParameters, CXString>(kLayoutExtensionOption, &OpiPairing::layoutExtension),
    Option("828BF803-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::catalogLowRes),
    Option("828BF804-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::importComposite),
    Option("828BF807-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::assignCategory),
    Option("828BF808-AA29-11D2-8E57-008048FDADA5"_guid, &tOPIParameters::categoryName));
