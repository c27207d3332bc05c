// The way to all preferences of a session, which makes one on request. The caller releases what it hands out.
// Getters and factories may be called from any thread.
#pragma once

#include "base/containers/list_of.h"
#include "base/text/cxstring.h"
#include "platform/com/four_cc.h"
#include "services/heap/object_heap.h"
#include "services/preferences/session_ref.h"

class CApplicationPreferences;
class CAssetActions;
class CAssetHandlingSets;
class CCategoryViewSets;
class CLRUSettings;
class CMetadataTemplates;
class CModulePreferences;
class CNamedSets;
class CPrintSets;
class CRecordFilterSets;
class CRecordViewSets;
struct IPack;

/// Whose named sets are meant. The user's come first.
enum class SetScope { kNone = 0, kUser = 1, kShared = 2, kAll = 3 };

enum class ThumbnailKind : int32_t { kSmall = 1, kMedium = 2, kLarge = 3 };

class CPreferences final : public CObjectHeap {
 public:
  CPreferences() : CObjectHeap("Preferences") {}
  bool initialize(CPictaraSession* session, bool child);
  void reset() override { session_.reset(); }

  bool getPictaraSession(CPictaraSession** session) const { return session_.handOut(session); }
  CPictaraSession* peekPictaraSession() const { return session_.get(); }

  // ---- Values of the application's preferences. The setters store them for good.
  bool getResolveRelatedCategories(bool* on) const;
  bool getSearchAllSelectedCategories(bool* on) const;
  bool getSearchForCategoriesAbove(bool* on) const;
  bool getSearchForCategoriesBelow(bool* on) const;
  bool setResolveRelatedCategories(bool on);
  bool setSearchAllSelectedCategories(bool on);
  bool setSearchForCategoriesAbove(bool on);
  bool setSearchForCategoriesBelow(bool on);

  bool getThumbnailSize(ThumbnailKind kind, int32_t* pixels) const;
  /// 16 to 1024 pixels.
  bool setThumbnailSize(ThumbnailKind kind, int32_t pixels);
  bool getThumbnailSimilarityMeanValue(int32_t* range) const;
  bool getThumbnailSimilarityStdDev(int32_t* range) const;
  bool setThumbnailSimilarityMeanValue(int32_t range);
  bool setThumbnailSimilarityStdDev(int32_t range);

  // ---- The other preferences
  bool getApplicationPreferences(CApplicationPreferences** preferences) const;
  bool getUserModulePreferences(const CXString& moduleID, CModulePreferences** preferences) const;
  bool getSharedModulePreferences(const CXString& moduleID, CModulePreferences** preferences) const;
  bool getModuleLRUSettings(const CXString& name, CLRUSettings** settings) const;

  bool getNamedSets(FourCC kind, CNamedSets** sets) const;
  bool getAssetHandlingSets(CAssetHandlingSets** sets) const;
  bool getRecordViewSets(CRecordViewSets** sets) const;
  bool getCategoryViewSets(CCategoryViewSets** sets) const;
  bool getPrintSets(CPrintSets** sets) const;
  bool getRecordFilterSets(CRecordFilterSets** sets) const;
  bool getAssetActions(CAssetActions** sets) const;
  bool getMetadataTemplates(CMetadataTemplates** sets) const;
  bool getSetNames(FourCC kind, SetScope scope, CListOf<CXString>* names) const;

  // ---- asset_formats.cpp. Both put the session on a temporary pack, and fail when it is on one already.
  /// Rewrites the list as a filter manager sees it that was set up with these values.
  bool updateAssetFormatList(IPack* formats, bool addNewFormats, IPack* modulePreferences);
  /// The formats whose filter is installed.
  bool getAvailableAssetFormats(IPack* modulePreferences, IPack** formats);

  // ---- preferences_pages.cpp. Main thread only.
  /// Whether the extension that has the pages of the preferences is there.
  static bool CanShowPrefs();
  /// Opens a page. The second sub-page counts only with the first.
  static void ShowPrefs(const char* page, const CXString* subPage = nullptr, const CXString* subPage2 = nullptr);

 private:
  CRefPtr<CApplicationPreferences> application() const;
  bool getSearchFlag(int32_t flag, bool* on) const;
  bool setSearchFlag(int32_t flag, bool on);
  bool storeNumber(FourCC group, FourCC key, int32_t value);

  SessionRef session_;
};
