/*
 * Gives access to a session's preferences by making the wanted object on request and keeping none
 * of them. The only state is the session reference with its child flag, which the factories pass
 * on, so initialize has to come first; without a session they return false. Getters and setters of
 * single values make application preferences through application() for one call and let go of them
 * at its end. Search options share one number, in which each has its flag, while the other setters
 * store a number under a group and a key.
 */
#include "services/preferences/preferences.h"

#include "services/classes_error.h"
#include "services/preferences/application_preferences.h"
#include "services/sets/asset_actions.h"
#include "services/sets/asset_handling_sets.h"
#include "services/sets/metadata_templates.h"
#include "services/sets/print_sets.h"
#include "services/sets/record_filter_sets.h"
#include "services/sets/view_sets.h"

namespace {

constexpr int32_t kMinThumbnailSize = 16;
constexpr int32_t kMaxThumbnailSize = 1024;

// A ThumbnailKind can hold any int32_t, so a number cast by a caller may match no case.
// ThumbnailKind{4}, for instance, leaves the switch, sets kBadThumbnailKind and gives nullopt,
// which callers must test before they use the size.
std::optional<tImageViewSize> viewSizeOf(ThumbnailKind kind) {
  switch (kind) {
    case ThumbnailKind::kSmall:
      return tImageViewSize::kSmall;
    case ThumbnailKind::kMedium:
      return tImageViewSize::kMedium;
    case ThumbnailKind::kLarge:
      return tImageViewSize::kLarge;
  }
  fail(ClassesError::kBadThumbnailKind);
  return std::nullopt;
}

}  // namespace

// Returns true whatever it is given; a null session shows only later, when the factories return
// false.
bool CPreferences::initialize(CPictaraSession* session, bool child) {
  session_.reset(session, child);
  return true;
}

CRefPtr<CApplicationPreferences> CPreferences::application() const {
  CRefPtr<CApplicationPreferences> preferences;
  // The result is dropped because callers test the pointer instead.
  getApplicationPreferences(preferences.out());
  return preferences;
}

// Writes false to on when there are no preferences, so only the return value tells a flag that is
// off from one that could not be read.
bool CPreferences::getSearchFlag(int32_t flag, bool* on) const {
  const auto preferences = application();
  *on = preferences && (preferences->getSearchFlags() & flag) != 0;
  return preferences != nullptr;
}

bool CPreferences::setSearchFlag(int32_t flag, bool on) {
  const auto preferences = application();
  return preferences && preferences->setSearchFlag(flag, on);
}

bool CPreferences::storeNumber(FourCC group, FourCC key, int32_t value) {
  const auto preferences = application();
  return preferences && preferences->storeNumber(group, key, value);
}

bool CPreferences::getResolveRelatedCategories(bool* on) const {
  return getSearchFlag(search_flag::kRelatedCategories, on);
}

bool CPreferences::setResolveRelatedCategories(bool on) { return setSearchFlag(search_flag::kRelatedCategories, on); }

bool CPreferences::getSearchAllSelectedCategories(bool* on) const {
  return getSearchFlag(search_flag::kAllSelectedCategories, on);
}

bool CPreferences::setSearchAllSelectedCategories(bool on) {
  return setSearchFlag(search_flag::kAllSelectedCategories, on);
}

bool CPreferences::getSearchForCategoriesAbove(bool* on) const {
  return getSearchFlag(search_flag::kCategoriesAbove, on);
}

bool CPreferences::setSearchForCategoriesAbove(bool on) { return setSearchFlag(search_flag::kCategoriesAbove, on); }

bool CPreferences::getSearchForCategoriesBelow(bool* on) const {
  return getSearchFlag(search_flag::kCategoriesBelow, on);
}

bool CPreferences::setSearchForCategoriesBelow(bool on) { return setSearchFlag(search_flag::kCategoriesBelow, on); }

// The kind is translated first, so a bad one sets its error even without a session. In both cases
// pixels is left as it was.
bool CPreferences::getThumbnailSize(ThumbnailKind kind, int32_t* pixels) const {
  const auto size = viewSizeOf(kind);
  const auto preferences = application();
  return size && preferences && preferences->getThumbnailSize(*size, pixels);
}

bool CPreferences::setThumbnailSize(ThumbnailKind kind, int32_t pixels) {
  const auto size = viewSizeOf(kind);
  if (!size) return false;
  // Both limits are allowed: 16 and 1024 pass, 15 and 1025 are refused. The check comes before
  // storeNumber, which takes any number, so a refused size leaves the stored one in force.
  if (pixels < kMinThumbnailSize || pixels > kMaxThumbnailSize) return fail(ClassesError::kBadThumbnailSize);
  // The value of tImageViewSize is the index into kThumbnailSizes, so the order of the keys there
  // has to follow that enumeration.
  return storeNumber(option_key::kDisplayGroup, display_key::kThumbnailSizes[static_cast<size_t>(*size)], pixels);
}

// Unlike getSearchFlag, this leaves the caller's number untouched when there are no preferences.
bool CPreferences::getThumbnailSimilarityMeanValue(int32_t* range) const {
  const auto preferences = application();
  if (preferences) *range = preferences->getSearchThumbnailSimilarityMeanValueRange();
  return preferences != nullptr;
}

bool CPreferences::setThumbnailSimilarityMeanValue(int32_t range) {
  return storeNumber(option_key::kSearchGroup, search_key::kMeanValueRange, range);
}

bool CPreferences::getThumbnailSimilarityStdDev(int32_t* range) const {
  const auto preferences = application();
  if (preferences) *range = preferences->getSearchThumbnailSimilarityStdDevRange();
  return preferences != nullptr;
}

bool CPreferences::setThumbnailSimilarityStdDev(int32_t range) {
  return storeNumber(option_key::kSearchGroup, search_key::kStdDevRange, range);
}

bool CPreferences::getApplicationPreferences(CApplicationPreferences** preferences) const {
  // The session is tested first, so the factory is not called without one. The child flag goes
  // along with it, here as in the factories below.
  return session_ &&
         CApplicationPreferences::createApplicationPreferences(session_.get(), session_.isChild(), preferences);
}

bool CPreferences::getUserModulePreferences(const CXString& moduleID, CModulePreferences** preferences) const {
  return session_ &&
         CModulePreferences::createUserModulePreferences(session_.get(), session_.isChild(), moduleID, preferences);
}

bool CPreferences::getSharedModulePreferences(const CXString& moduleID, CModulePreferences** preferences) const {
  return session_ &&
         CModulePreferences::createSharedModulePreferences(session_.get(), session_.isChild(), moduleID, preferences);
}

bool CPreferences::getModuleLRUSettings(const CXString& name, CLRUSettings** settings) const {
  return session_ && CLRUSettings::createLRUSettings(session_.get(), session_.isChild(), name, settings);
}

bool CPreferences::getNamedSets(FourCC kind, CNamedSets** sets) const {
  return session_ && CNamedSets::createNamedSets(session_.get(), session_.isChild(), kind, sets);
}

bool CPreferences::getAssetHandlingSets(CAssetHandlingSets** sets) const {
  return session_ && CAssetHandlingSets::createAssetHandlingSets(session_.get(), session_.isChild(), sets);
}

bool CPreferences::getRecordViewSets(CRecordViewSets** sets) const {
  return session_ && CRecordViewSets::createRecordViewSets(session_.get(), session_.isChild(), sets);
}

bool CPreferences::getCategoryViewSets(CCategoryViewSets** sets) const {
  return session_ && CCategoryViewSets::createCategoryViewSets(session_.get(), session_.isChild(), sets);
}

bool CPreferences::getPrintSets(CPrintSets** sets) const {
  return session_ && CPrintSets::createPrintSets(session_.get(), session_.isChild(), sets);
}

bool CPreferences::getRecordFilterSets(CRecordFilterSets** sets) const {
  return session_ && CRecordFilterSets::createRecordFilterSets(session_.get(), session_.isChild(), sets);
}

bool CPreferences::getAssetActions(CAssetActions** sets) const {
  return session_ && CAssetActions::createAssetActions(session_.get(), session_.isChild(), sets);
}

bool CPreferences::getMetadataTemplates(CMetadataTemplates** sets) const {
  return session_ && CMetadataTemplates::createMetadataTemplates(session_.get(), session_.isChild(), sets);
}

bool CPreferences::getSetNames(FourCC kind, SetScope scope, CListOf<CXString>* names) const {
  // Emptied before anything can fail, so names of an earlier call do not survive a failure.
  names->removeAll();
  CRefPtr<CNamedSets> sets;
  if (!getNamedSets(kind, sets.out())) return false;
  // The same scope goes to countSets and getIndSetName, since an index counts within its scope.
  // The number of sets is read once, before the loop.
  for (int32_t index = 0, count = sets->countSets(scope); index < count; ++index) {
    CXString name;
    // Names read so far stay in the list, so a caller has to ignore it when the result is false.
    if (!sets->getIndSetName(index, &name, scope)) return false;
    names->append(std::move(name));
  }
  return true;
}
