/*
 * Reads the application's preferences out of groups in the user's module record and turns the
 * stored numbers, flags and texts into checked values. Each getter fetches its group anew, so it
 * sees a change as soon as the module record has been replaced. Changes go through storeNumber,
 * which saves a whole group, updates the session's cached options and then refreshes this object's
 * record. The tables near the top tie stored keys to flags and struct members, so that reading and
 * writing agree on inversion and defaults.
 */
#include "services/preferences/application_preferences.h"

#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "model/session/pictara_session.h"
#include "services/pack/ref_pack.h"
#include "services/preferences/options_generation.h"
#include "services/sets/asset_handling_sets.h"
#include "services/utilities/option_path.h"

using prefs::PackPtr;

namespace {

// In a choice of asset handling sets.
constexpr FourCC kCatalogName = "CNam"_fcc;
constexpr FourCC kAsk = "AskC"_fcc;
constexpr FourCC kCatalogingSet = "AHSC"_fcc;
constexpr FourCC kAccessSet = "AHSA"_fcc;

constexpr FourCC kUseCheckoutLocation = "UWIN"_fcc;
constexpr FourCC kCheckoutLocation = "WIN "_fcc;
constexpr FourCC kPrintHighResolution = "HIRS"_fcc;
constexpr FourCC kSearchField = "GUID"_fcc;
constexpr FourCC kSearchFieldName = "FNam"_fcc;

// Red 0xFF, green 0xDE and blue 0xA5.
constexpr int32_t kDefaultActiveSubviewColor = 0xFFDEA5;
constexpr int32_t kDefaultAlarmColor = 0xFF0000;
constexpr int32_t kDefaultMeanValueRange = 10;
constexpr int32_t kDefaultStdDevRange = 30;
constexpr int32_t kDefaultMaxRecordsToSort = 1000;
// Serves both as the bit to test and as the default, so images are not enlarged while nothing is
// stored.
constexpr int32_t kNeverEnlarge = 1;

// A flag counts as on when the stored value differs from `inverted`. `storedByDefault` is the
// value before that inversion, not the state of the flag.
struct SearchSwitch {
  int32_t flag;
  FourCC key;
  bool inverted;
  bool storedByDefault;
};

// With nothing stored, kCategoriesBelow is on because its default is true, and
// kAllSelectedCategories is on because its stored false is inverted. getSearchFlags then gives
// 0x04 | 0x10 = 0x14.
constexpr SearchSwitch kSearchSwitches[] = {
    {search_flag::kCategoriesAbove, search_key::kCategoriesAbove, false, false},
    {search_flag::kCategoriesBelow, search_key::kCategoriesBelow, false, true},
    {search_flag::kRelatedCategories, search_key::kRelatedCategories, false, false},
    {search_flag::kAllSelectedCategories, search_key::kMatchAnyCategory, true, false},
};

// Windows and views keep their settings in the same group, under keys that differ only in the case
// of letters, so the case must be preserved.
struct PreviewKey {
  FourCC window;
  FourCC view;

  constexpr FourCC in(PreviewPlace place) const { return place == PreviewPlace::kWindow ? window : view; }
};

using Preview = tPreviewPreferencesRec;
// The defaults are not repeated here: getPreviewViewPreferences takes them from the member
// initializers of the struct.
constexpr std::pair<PreviewKey, bool Preview::*> kPreviewSwitches[] = {
    {{"PESm"_fcc, "pESm"_fcc}, &Preview::fitEnlargeSmaller},
    {{"PRBg"_fcc, "pRBg"_fcc}, &Preview::fitReduceBigger},
    {{"FWSm"_fcc, "fWSm"_fcc}, &Preview::widthEnlargeSmaller},
    {{"FWBg"_fcc, "fWBg"_fcc}, &Preview::widthReduceBigger},
    {{"FHSm"_fcc, "fHSm"_fcc}, &Preview::heightEnlargeSmaller},
    {{"FHBg"_fcc, "fHBg"_fcc}, &Preview::heightReduceBigger},
};
constexpr PreviewKey kPreviewImageSize{"PvIS"_fcc, "pvIS"_fcc};
constexpr PreviewKey kPreviewOtherSize{"PROt"_fcc, "pROt"_fcc};
constexpr FourCC kPreviewViewSize = "pRdS"_fcc;
constexpr FourCC kPreviewSizing = "PvSz"_fcc;
constexpr FourCC kPreviewKeepsSize = "DnCh"_fcc;
constexpr FourCC kPreviewHidesToolbar = "HidT"_fcc;
// Both the highest image size that is accepted and the one for which `otherSize` gives the size.
constexpr int32_t kOtherImageSize = 5;

/// The stored value if it lies between 0 and `last`.
template <class Choice>
Choice choice(IPack* group, FourCC key, Choice last, Choice fallback) {
  // The enumerators must run from 0 to `last` without gaps, as only the two ends are checked. With
  // `last` 2, a stored 2 is taken, while 3 and -1 give the fallback.
  const auto stored = prefs::value<int32_t>(group, key);
  return stored && *stored >= 0 && *stored <= static_cast<int32_t>(last) ? static_cast<Choice>(*stored) : fallback;
}

// Empty optional means that the standard fields apply. An own list without entries is a valid
// result and is returned as an empty list.
std::optional<CListOf<tSearchFieldRec>> ownSearchFields(IPack* search) {
  if (!prefs::flag(search, search_key::kUseOwnFields)) return std::nullopt;
  CListOf<tSearchFieldRec> fields;
  for (const PackPtr& entry : prefs::items(prefs::child(search, search_key::kOwnFields))) {
    GUID field;
    // One unreadable ID rejects the whole list, so a search does not quietly run over a part of
    // the user's fields.
    if (!prefs::readID(entry, kSearchField, &field)) return std::nullopt;
    fields.append({field, prefs::text(entry, kSearchFieldName)});
  }
  return fields;
}

}  // namespace

bool CApplicationPreferences::createApplicationPreferences(CPictaraSession* session, bool child,
                                                           CApplicationPreferences** preferences) {
  PackPtr user;
  return getUserRecordOfSession(session, true, user.out()) &&
         prefs::create(preferences, session, child, user, kApplicationModuleID);
}

// The order matters: the store comes first, then the session's cache, then this object. A failed
// save therefore leaves the cache and the object as they were, whereas a failure after it returns
// false although the value has been stored.
bool CApplicationPreferences::storeNumber(FourCC group, FourCC key, int32_t value) {
  CXString userID;
  if (!session() || !session()->getUserUID(&userID)) return false;
  const PackPtr old = prefs::child(moduleRecord(), group);
  // The save covers the whole group, so its other keys must be carried along. Working on a clone
  // keeps the current group unchanged until the save has succeeded.
  const PackPtr changed = old ? rpkClonePack(old) : rpkNewRec();
  const CXString path = getApplicationOptionsPath(userID) + optionsPathStep(group);
  if (!changed || !packs::put(changed, key, value) || !session()->saveOptionsPack(path, changed)) return false;

  // The session may hear of the change only later, on the main thread.
  PackPtr root;
  PackPtr user;
  const bool cached = getRootOptionPack(root.out(), session()) && setOptionsPackByPath(root, path, changed);
  // Announced even when the cache could not be updated, because the store has already changed.
  noteOptionsChanged();
  // The user record is read again only after the cache has the new group, since otherwise this
  // object would take back the old value.
  return cached && getUserRecord(false, user.out()) && setPack(prefs::child(user, set_kind::kModulePreferences));
}

PackPtr CApplicationPreferences::setChoiceFor(const CXString& catalogName) const {
  return findSetInList(prefs::child(general(), general_key::kCatalogSetChoices), kCatalogName, catalogName,
                       kCompareExact)
      .pack;
}

bool CApplicationPreferences::getAskAssetHandlingSetSimple() const {
  // Without a stored choice the user is asked.
  return prefs::flag(prefs::child(general(), general_key::kSetChoice), kAsk, true);
}

bool CApplicationPreferences::getAskAssetHandlingSetAdvanced(const CXString& catalogName) const {
  // A catalog that has no entry of its own also gets true, so the user is asked there.
  return prefs::flag(setChoiceFor(catalogName), kAsk, true);
}

CXString CApplicationPreferences::getDefaultAssetHandlingSetNameSimple(DefaultSetKind kind) const {
  return chosenSetName(prefs::child(general(), general_key::kSetChoice), kind);
}

CXString CApplicationPreferences::getDefaultAssetHandlingSetNameAdvanced(DefaultSetKind kind,
                                                                         const CXString& catalogName) const {
  return chosenSetName(setChoiceFor(catalogName), kind);
}

// Only a name for access is checked for existence. If a set "A" has been deleted, a stored "A"
// gives the default set for access, but is still returned as "A" for cataloging.
CXString CApplicationPreferences::chosenSetName(IPack* choice, DefaultSetKind kind) const {
  const bool forAccess = kind == DefaultSetKind::kForAccess;
  const CXString name = prefs::text(choice, forAccess ? kAccessSet : kCatalogingSet);
  // After somebody has renamed or deleted the set, every original would seem to be missing. Cataloging fails instead
  // and names the set, since another one might leave the files on a card that is then erased.
  return name.isEmpty() || (forAccess && !hasHandlingSet(name)) ? getDefaultAssetHandlingSetName() : name;
}

bool CApplicationPreferences::hasHandlingSet(const CXString& name) const {
  // A missing set is an expected answer here and not an error to report. The silencer lives until
  // the return, so it covers both the creation of the sets and the lookup.
  const ErrorSilencer silence;
  CRefPtr<CAssetHandlingSets> sets;
  // If the sets cannot be created, the answer is no, and chosenSetName falls back to the default
  // set.
  return CAssetHandlingSets::createAssetHandlingSets(session(), isChild(), sets.out()) && sets->getSet(name, nullptr);
}

CXString CApplicationPreferences::getDefaultAssetHandlingSetName() const {
  CRefPtr<CAssetHandlingSets> sets;
  CRefPtr<CAssetHandlingSet> set;
  // Stays empty if the sets or their default cannot be had, so callers must expect an empty name.
  CXString name;
  if (CAssetHandlingSets::createAssetHandlingSets(session(), isChild(), sets.out()) && sets->getDefaultSet(set.out()))
    set->getName(&name);
  return name;
}

int32_t CApplicationPreferences::getUseCheckoutLocation() const {
  return prefs::number(prefs::child(general(), general_key::kCheckout), kUseCheckoutLocation);
}

CXString CApplicationPreferences::getCheckoutLocation() const {
  return prefs::text(prefs::child(general(), general_key::kCheckout), kCheckoutLocation);
}

bool CApplicationPreferences::getPrintingUseHiRes() const {
  return prefs::flag(prefs::child(general(), general_key::kPrinting), kPrintHighResolution);
}

bool CApplicationPreferences::getShowActiveSubview(uint32_t* color) const {
  // The colour is delivered even if the highlight is switched off, so the caller has to use the
  // result to decide whether to draw it.
  if (color) *color = prefs::number(display(), display_key::kActiveSubviewColor, kDefaultActiveSubviewColor);
  return prefs::flag(display(), display_key::kShowActiveSubview, true);
}

uint32_t CApplicationPreferences::getAlarmColor() const {
  return prefs::number(display(), display_key::kAlarmColor, kDefaultAlarmColor);
}

tPreviewSize CApplicationPreferences::getPreviewWindowSize(int32_t* pixels) const {
  *pixels = 0;
  const auto kind =
      choice(display(), display_key::kPreviewWindowSize, tPreviewSize::kCustom, tPreviewSize::kFirstPreset);
  // A custom size is worth nothing without its pixels. A stored kCustom whose pixels cannot be
  // read becomes the first preset, and for a preset the pixels are not read at all.
  const bool complete =
      kind != tPreviewSize::kCustom || prefs::read(display(), display_key::kPreviewWindowPixels, pixels);
  return complete ? kind : tPreviewSize::kFirstPreset;
}

tPreviewDisplay CApplicationPreferences::getPreviewDisplay() const {
  return choice(display(), display_key::kPreviewDisplay, tPreviewDisplay::kGamutAlarm, tPreviewDisplay::kPlain);
}

bool CApplicationPreferences::getPreviewEnlargeImages() const {
  // Only the lowest bit counts: a stored 1 or 3 forbids enlarging, 0 or 2 allows it.
  return (prefs::number(display(), display_key::kPreviewScaling, kNeverEnlarge) & kNeverEnlarge) == 0;
}

tPreviewPreferencesRec CApplicationPreferences::getPreviewViewPreferences(PreviewPlace place) const {
  const PackPtr group = display();
  // The freshly initialized struct supplies each fallback below. With an empty group, a window
  // gets image size 1 and 1024 pixels.
  Preview preview;
  preview.imageSize = choice(group, kPreviewImageSize.in(place), kOtherImageSize, preview.imageSize);
  preview.otherSize = prefs::number(group, kPreviewOtherSize.in(place), preview.otherSize);
  for (const auto& [key, member] : kPreviewSwitches)
    preview.*member = prefs::flag(group, key.in(place), preview.*member);
  if (place == PreviewPlace::kWindow) {
    // This key and the next are stored in the opposite sense of their members. Their defaults are
    // chosen so that missing keys give the struct's own values, false here and true for
    // `changeWindowSize`.
    preview.sizeWindowToImage = !prefs::flag(group, kPreviewSizing, true);
    preview.changeWindowSize = !prefs::flag(group, kPreviewKeepsSize);
    preview.hideToolbar = prefs::flag(group, kPreviewHidesToolbar);
  } else if (preview.imageSize == kOtherImageSize) {
    // For a view this is a `tImageViewSize` from a key of its own, so it replaces the number read
    // above. With any other image size that number stays.
    preview.otherSize =
        static_cast<int32_t>(choice(group, kPreviewViewSize, tImageViewSize::kLarge, tImageViewSize::kMedium));
  }
  return preview;
}

int32_t CApplicationPreferences::getSearchFlags() const {
  const PackPtr group = search();
  int32_t flags = 0;
  for (const SearchSwitch& option : kSearchSwitches) {
    // Comparing with `inverted` flips the stored value where needed. setSearchFlag does the same
    // in the other direction, and the two must stay matched.
    if (prefs::flag(group, option.key, option.storedByDefault) != option.inverted) flags |= option.flag;
  }
  return flags;
}

bool CApplicationPreferences::setSearchFlag(int32_t flag, bool on) {
  // Takes one flag at a time: a combination such as 0x06 equals no row and fails with
  // kBadArgument.
  const auto option = std::ranges::find(kSearchSwitches, flag, &SearchSwitch::flag);
  if (option == std::end(kSearchSwitches)) return fail(Error::kBadArgument);
  // Switching kAllSelectedCategories on stores 0, since its key has the opposite meaning;
  // switching kCategoriesAbove on stores 1.
  return storeNumber(option_key::kSearchGroup, option->key, on != option->inverted);
}

int32_t CApplicationPreferences::getSearchThumbnailSimilarityMeanValueRange() const {
  return prefs::number(search(), search_key::kMeanValueRange, kDefaultMeanValueRange);
}

int32_t CApplicationPreferences::getSearchThumbnailSimilarityStdDevRange() const {
  return prefs::number(search(), search_key::kStdDevRange, kDefaultStdDevRange);
}

int32_t CApplicationPreferences::getSearchMaxRecordsForSorting() const {
  return prefs::number(search(), search_key::kMaxRecordsToSort, kDefaultMaxRecordsToSort);
}

bool CApplicationPreferences::liftSortingLimit() {
  // Any stored limit counts as chosen, including the INT32_MAX from an earlier call, so repeated
  // calls do not write again.
  return packs::has(search(), search_key::kMaxRecordsToSort) ||
         storeNumber(option_key::kSearchGroup, search_key::kMaxRecordsToSort, INT32_MAX);
}

CApplicationPreferences::Sorting CApplicationPreferences::getSearchSortingAfterCatalogOpen() const {
  const PackPtr group = search();
  Sorting sorting;
  sorting.sort = prefs::flag(group, search_key::kSortAfterOpen);
  sorting.fieldName = prefs::text(group, search_key::kSortFieldName);
  // A missing field is fine and leaves the default one in place. A field that is present but
  // unreadable also cancels the descending order, which was meant for that field.
  const bool fieldIsSound =
      !packs::has(group, search_key::kSortField) || prefs::readID(group, search_key::kSortField, &sorting.field);
  sorting.descending = fieldIsSound && prefs::flag(group, search_key::kSortDescending);
  return sorting;
}

CListOf<tSearchFieldRec> CApplicationPreferences::getSearchFieldList() const {
  using namespace record_field_uid;
  using namespace slide_show_field_uid;
  // Reached with no value both when the user has no own fields switched on and when their list is
  // damaged; either way the nine fields below are searched, with empty names.
  if (auto own = ownSearchFields(search())) return std::move(*own);
  return {{kRecordName, {}}, {kDescription, {}},  {kCategories, {}}, {kKeywords, {}}, {kCaption, {}},
          {kTitle, {}},      {kDocumentText, {}}, {kSlideText, {}},  {kNotesText, {}}};
}
