// The items in the three groups of a module's preferences (option_keys.h). docs/settings.md describes the values.
#pragma once

#include "platform/com/four_cc.h"

namespace display_key {
/// By `tImageViewSize`.
inline constexpr FourCC kThumbnailSizes[] = {"THSS"_fcc, "THSM"_fcc, "THSL"_fcc};
// Shares its index with kThumbnailSizes: kMedium = 1 picks PVSM. kNone = 3 lies past the end, so
// an index must be checked first.
inline constexpr FourCC kPreviewSizes[] = {"PVSS"_fcc, "PVSM"_fcc, "PVSL"_fcc};
/// By `tDisplayViewKind`.
inline constexpr FourCC kPlayFirstAudio[] = {"RWAA"_fcc, "RVAA"_fcc, "CWAA"_fcc, "PWAA"_fcc, "PVAA"_fcc};
// The length is a rule in itself: with three entries, getAudioFieldSettings refuses kPreviewWindow
// = 3 and kPreviewView = 4. A fourth entry would let kPreviewWindow through.
inline constexpr FourCC kAudioSettings[] = {"RWSA"_fcc, "RVSA"_fcc, "CWSA"_fcc};

// The codes are what stored options are looked up by, so a changed code no longer finds the values
// saved under the old one. This key and the next five read as true when missing.
inline constexpr FourCC kRecordInfoOnTop = "RWAT"_fcc;
inline constexpr FourCC kCategoryInfoOnTop = "CWAT"_fcc;
inline constexpr FourCC kRecordInfoFollows = "RASS"_fcc;
inline constexpr FourCC kCategoryInfoFollows = "CASS"_fcc;
inline constexpr FourCC kRecordsInOneWindow = "RWAS"_fcc;
inline constexpr FourCC kCategoriesInOneWindow = "CWAS"_fcc;
// Many codes here differ in one letter, such as PVWS and PVWO, or PVWS and PVSS above. A mix-up
// still compiles and quietly reads another setting.
inline constexpr FourCC kPreviewWindowSize = "PVWS"_fcc;
inline constexpr FourCC kPreviewWindowPixels = "PVWO"_fcc;
inline constexpr FourCC kUseGrid = "USGR"_fcc;
inline constexpr FourCC kShowActiveSubview = "ShAV"_fcc;
inline constexpr FourCC kActiveSubviewColor = "AVBC"_fcc;
inline constexpr FourCC kLinkViewSets = "LkVS"_fcc;
inline constexpr FourCC kPreviewDisplay = "PvDs"_fcc;
inline constexpr FourCC kAlarmColor = "ALCO"_fcc;
inline constexpr FourCC kPrinterProfile = "PrPr"_fcc;
inline constexpr FourCC kPreviewScaling = "PVAS"_fcc;
}  // namespace display_key

namespace general_key {
// Looked up in the general group, not the display group. It holds a pack of its own, which
// getOptionsList opens as a list.
inline constexpr FourCC kOptions = "SOpt"_fcc;
inline constexpr FourCC kSetPerCatalog = "AHSC"_fcc;
inline constexpr FourCC kSetChoice = "AHSS"_fcc;
inline constexpr FourCC kCatalogSetChoices = "AHSA"_fcc;
inline constexpr FourCC kDoubleClick = "DBOR"_fcc;
inline constexpr FourCC kCheckout = "COLO"_fcc;
inline constexpr FourCC kAfterCataloging = "AFCA"_fcc;
inline constexpr FourCC kWhileCataloging = "WHCA"_fcc;
inline constexpr FourCC kMeasurement = "MEAS"_fcc;
inline constexpr FourCC kAtStartup = "ATST"_fcc;
inline constexpr FourCC kPrinting = "PRSC"_fcc;
inline constexpr FourCC kCatalogInFrontmost = "CACl"_fcc;
}  // namespace general_key

namespace search_key {
inline constexpr FourCC kMatchAnyCategory = "CSMa"_fcc;
// This code and the next two differ just in their last letter.
inline constexpr FourCC kCategoriesAbove = "CSFA"_fcc;
inline constexpr FourCC kCategoriesBelow = "CSFB"_fcc;
inline constexpr FourCC kRelatedCategories = "CSFR"_fcc;
inline constexpr FourCC kMeanValueRange = "TMVR"_fcc;
inline constexpr FourCC kStdDevRange = "TSDR"_fcc;
inline constexpr FourCC kKeepSorting = "KSPS"_fcc;
inline constexpr FourCC kMaxRecordsToSort = "SUTR"_fcc;
// Upper and lower case are part of a code, so AlSt must keep its mixed case to be found.
inline constexpr FourCC kSortAfterOpen = "AlSt"_fcc;
inline constexpr FourCC kSortFieldName = "DSFN"_fcc;
inline constexpr FourCC kSortField = "DSFG"_fcc;
inline constexpr FourCC kSortDescending = "DSDr"_fcc;
inline constexpr FourCC kUseOwnFields = "UQuS"_fcc;
inline constexpr FourCC kOwnFields = "QuSe"_fcc;
}  // namespace search_key
