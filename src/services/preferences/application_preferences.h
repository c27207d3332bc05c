// The user's preferences for the application itself. What is missing or malformed reads as its default.
#pragma once

#include "base/containers/list_of.h"
#include "services/preferences/module_preferences.h"

/// The user has two default asset handling sets.
enum class DefaultSetKind : int32_t { kForAccess = 0, kForCataloging = 1 };

enum class tPreviewSize : int32_t { kFirstPreset = 0, kSecondPreset = 1, kCustom = 2 };
enum class tPreviewDisplay : int32_t { kPlain = 0, kColorMatched = 1, kGamutAlarm = 2 };
enum class PreviewPlace { kView, kWindow };

/// How categories are searched.
namespace search_flag {
inline constexpr int32_t kCategoriesAbove = 0x02;
inline constexpr int32_t kCategoriesBelow = 0x04;
inline constexpr int32_t kRelatedCategories = 0x08;
inline constexpr int32_t kAllSelectedCategories = 0x10;
}  // namespace search_flag

struct tSearchFieldRec {
  GUID field;
  CXString name;
};

struct tPreviewPreferencesRec {
  bool sizeWindowToImage = false;
  bool changeWindowSize = true;
  /// 0 to 5; the last is the size `otherSize`.
  int32_t imageSize = 1;
  // Whether smaller images are enlarged and bigger ones reduced, when they are fitted whole, by width or by height.
  bool fitEnlargeSmaller = false;
  bool fitReduceBigger = true;
  bool widthEnlargeSmaller = false;
  bool widthReduceBigger = true;
  bool heightEnlargeSmaller = false;
  bool heightReduceBigger = true;
  /// Pixels in a window, a `tImageViewSize` in a view.
  int32_t otherSize = 1024;
  bool hideToolbar = false;
};

inline void initPreviewPreferencesRec(tPreviewPreferencesRec* preview) { *preview = {}; }

class CApplicationPreferences final : public CModulePreferences {
 public:
  struct Sorting {
    bool sort = false;
    CXString fieldName;
    GUID field = "00000000-0000-0000-0000-0000C0000000"_guid;
    bool descending = false;
  };

  CApplicationPreferences() : CModulePreferences("ApplicationPreferences") {}
  static bool createApplicationPreferences(CPictaraSession* session, bool child, CApplicationPreferences** preferences);

  /// Sets one number in a group (`option_key::kDisplayGroup` and so on), here and in the store.
  bool storeNumber(FourCC group, FourCC key, int32_t value);

  // ---- Asset handling sets
  /// Whether they are chosen for each catalog ("advanced") and not once for all ("simple").
  bool getAssetHandlingSetState() const { return prefs::flag(general(), general_key::kSetPerCatalog); }
  bool getAskAssetHandlingSetSimple() const;
  bool getAskAssetHandlingSetAdvanced(const CXString& catalogName) const;
  /// The user's choice, else the shared default set, else empty.
  CXString getDefaultAssetHandlingSetNameSimple(DefaultSetKind kind) const;
  CXString getDefaultAssetHandlingSetNameAdvanced(DefaultSetKind kind, const CXString& catalogName) const;

  // ---- General
  int32_t getDoubleClickOnRecord() const { return prefs::number(general(), general_key::kDoubleClick); }
  int32_t getAfterCataloging() const { return prefs::number(general(), general_key::kAfterCataloging); }
  int32_t getWhileCataloging() const { return prefs::number(general(), general_key::kWhileCataloging); }
  int32_t getMeasurement() const { return prefs::number(general(), general_key::kMeasurement); }
  int32_t getAtStartup() const { return prefs::number(general(), general_key::kAtStartup); }
  bool getAlwaysCatalogInFrontmostCollection() const {
    return prefs::number(general(), general_key::kCatalogInFrontmost, 1) > 0;
  }
  int32_t getUseCheckoutLocation() const;
  CXString getCheckoutLocation() const;
  bool getPrintingUseHiRes() const;

  // ---- Display. Colours are 0xRRGGBB.
  bool getUseGridForResizing() const { return prefs::flag(display(), display_key::kUseGrid, true); }
  bool getSynchViewSets() const { return prefs::flag(display(), display_key::kLinkViewSets, true); }
  bool getShowActiveSubview(uint32_t* color = nullptr) const;
  uint32_t getAlarmColor() const;
  CXString getPrinterProfile() const { return prefs::text(display(), display_key::kPrinterProfile); }
  /// `*pixels` is 0 unless the size is a custom one.
  tPreviewSize getPreviewWindowSize(int32_t* pixels) const;
  tPreviewDisplay getPreviewDisplay() const;
  bool getPreviewEnlargeImages() const;
  tPreviewPreferencesRec getPreviewViewPreferences(PreviewPlace place) const;
  tPreviewPreferencesRec getPreviewPreferences() const { return getPreviewViewPreferences(PreviewPlace::kWindow); }

  // ---- Searching and sorting
  int32_t getSearchFlags() const;
  bool setSearchFlag(int32_t flag, bool on);
  int32_t getSearchThumbnailSimilarityMeanValueRange() const;
  int32_t getSearchThumbnailSimilarityStdDevRange() const;
  bool getSearchKeepSortingPersistant() const { return prefs::flag(search(), search_key::kKeepSorting, true); }
  int32_t getSearchMaxRecordsForSorting() const;
  /// For a program that shows lists: they stay sorted at any length, unless the user has chosen a limit.
  bool liftSortingLimit();
  Sorting getSearchSortingAfterCatalogOpen() const;
  /// The fields of the quick search.
  CListOf<tSearchFieldRec> getSearchFieldList() const;

 private:
  CInterfacePtr<IPack> search() const { return prefs::child(moduleRecord(), option_key::kSearchGroup); }
  CInterfacePtr<IPack> setChoiceFor(const CXString& catalogName) const;
  CXString chosenSetName(IPack* choice, DefaultSetKind kind) const;
  bool hasHandlingSet(const CXString& name) const;
  CXString getDefaultAssetHandlingSetName() const;
};
