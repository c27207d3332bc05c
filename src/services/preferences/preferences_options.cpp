// How an options wrapper reads a session's preferences.
#include <map>
#include <mutex>

#include "base/product/product_info.h"
#include "model/session/pictara_session.h"
#include "services/options/options_wrapper.h"
#include "services/pack/ref_pack.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/options_generation.h"
#include "services/sets/asset_handling_sets.h"

namespace {

using Setting = std::optional<int32_t>;

/// Settings that have been looked up, until the options change.
template <class Key>
class SettingCache {
 public:
  /// `lookUp` runs outside the lock, since it takes the session's.
  template <class LookUp>
  Setting get(const Key& key, LookUp lookUp) {
    // Read before the look-up, so that a change during it is not missed. If the generation is 7
    // here and becomes 8 while lookUp runs, the value is filed under 7, and the next call finds 7
    // unequal to 8 and looks again. Reading it afterwards would pass an old value off as current.
    const uint64_t now = optionsGeneration();
    std::unique_lock guard(lock_);
    // An entry of another generation counts as missing. It stays in the map until the new value
    // replaces it.
    if (const auto found = entries_.find(key); found != entries_.end() && found->second.generation == now)
      return found->second.value;
    guard.unlock();
    // Two threads may get here with the same key and both look it up. The later one overwrites the
    // entry, and if it brings the older generation, that merely causes another look-up.
    const Setting value = lookUp();
    guard.lock();
    // An empty result is kept too, so a set or value that does not exist is not searched for again
    // until the generation changes.
    entries_[key] = {now, value};
    return value;
  }

 private:
  struct Entry {
    uint64_t generation = 0;
    Setting value;
  };

  std::mutex lock_;
  std::map<Key, Entry> entries_;
};

/// Changes are written back at once: a wrapper lives until its session closes, when it would be too late.
class SettingListStore final : public OptionValueStore {
 public:
  explicit SettingListStore(CRefPtr<CSettingList> list) : list_(std::move(list)) {}

  // Integers alone go through the cache; strings, bytes and the test for a value ask the list each
  // time.
  Setting getInteger(const CXString& name) override {
    return integers_.get(name, [&] { return list_->getOptionIntegerValue(name); });
  }
  std::optional<CXString> getString(const CXString& name) override { return list_->getOptionStringValue(name); }
  std::optional<std::vector<uint8_t>> getBytes(const CXString& name) override {
    return list_->getOptionBinaryValue(name);
  }
  bool has(const CXString& name) override { return list_->optionHasValue(name); }

  bool setInteger(const CXString& name, int32_t value) override {
    return keep(list_->setOptionIntegerValue(name, value));
  }
  bool setString(const CXString& name, const CXString& value) override {
    return keep(list_->setOptionStringValue(name, value));
  }
  bool setBytes(const CXString& name, std::span<const uint8_t> value) override {
    return keep(list_->setOptionBinaryValue(name, value));
  }
  bool remove(const CXString& name) override { return keep(list_->deleteOption(name)); }

 private:
  /// A value that cannot be stored now still holds, and goes along with the next.
  bool keep(bool changed) {
    // A refused change writes nothing. The result of writeBack is not passed on, so true means
    // that the list took the change, not that it has been stored.
    if (changed) list_->writeBack();
    return changed;
  }

  const CRefPtr<CSettingList> list_;
  SettingCache<CXString> integers_;
};

Setting readSetting(const CAssetHandlingSet& set, HandlingSetting which) {
  switch (which) {
    using enum HandlingSetting;
    case kThumbnailSize:
      return set.getThumbnailSize();
    case kThumbnailSource:
      return set.getThumbnailSource();
    case kThumbnailQualityLineart:
      return set.getThumbnailQualityLineart();
    case kThumbnailQualityGrayscale:
      return set.getThumbnailQualityGrayscale();
    case kThumbnailQualityColor:
      return set.getThumbnailQualityColor();
    case kAddAndUpdate:
      return set.getAddAndUpdate();
    case kHandleDuplicates:
      return set.getHandleDuplicates();
    case kOptimizeThumbnail:
      return set.getOptimizeThumbnail();
    case kResolveLinkedAsset:
      return set.getResolveLinkedAsset();
    case kCopyToCentralAssetLocation:
      return set.getCopyToCentralAssetLocation();
    case kCatalogUnknownFormats:
      return set.getCatalogUnknownFormats();
    case kAskVersionToGet:
      return set.getAskVersionToGet();
    case kAskVersionToDelete:
      return set.getAskVersionToDelete();
    case kDeleteAssetAfterCopy:
      return set.getDeleteAssetAfterCopy();
    case kWriteMetadata:
      return set.getWriteMetadata();
    case kCatalogMissingReferencedAssets:
      return set.getCatalogMissingReferencedAssets();
    case kCopySubAssetsToCollectionFolder:
      return set.getCopySubAssetsToCollectionFolder();
    case kAddNewFormatsAutomatically:
      return set.getAddNewFormatFormatsAutomatically();
  }
  // Reached when the number matches no enumerator. The switch has no default, so a new
  // HandlingSetting needs a case of its own or it ends here as a missing value.
  return std::nullopt;
}

Setting readSetting(const CApplicationPreferences& application, ApplicationSetting which) {
  // This getter reports failure through its result, so the failure becomes nullopt. Otherwise the
  // initial 0 would pass for a stored size.
  const auto thumbnailSize = [&](tImageViewSize kind) {
    int32_t size = 0;
    return application.getThumbnailSize(kind, &size) ? Setting(size) : std::nullopt;
  };
  switch (which) {
    using enum ApplicationSetting;
    case kWhileCataloging:
      return application.getWhileCataloging();
    case kSearchFlags:
      return application.getSearchFlags();
    case kSimilarityMeanValueRange:
      return application.getSearchThumbnailSimilarityMeanValueRange();
    case kSimilarityStdDevRange:
      return application.getSearchThumbnailSimilarityStdDevRange();
    case kSmallThumbnailViewSize:
      return thumbnailSize(tImageViewSize::kSmall);
    case kMediumThumbnailViewSize:
      return thumbnailSize(tImageViewSize::kMedium);
    case kLargeThumbnailViewSize:
      return thumbnailSize(tImageViewSize::kLarge);
    case kUseCheckoutLocation:
      return application.getUseCheckoutLocation();
  }
  return std::nullopt;
}

// Copies the modules of one list with their active state. The getter is passed as a member pointer
// because the lists differ in type but offer the same calls.
template <class List>
std::vector<HandlingSetModules::Entry> entriesOf(const CAssetHandlingSet& set,
                                                 bool (CAssetHandlingSet::*getList)(List**) const) {
  std::vector<HandlingSetModules::Entry> entries;
  CRefPtr<List> list;
  // A list that cannot be had looks the same to the caller as one without modules.
  if (!(set.*getList)(list.out())) return entries;
  for (int32_t index = 0; index < list->countModules(); ++index) {
    CLSID id;
    // Modules that are switched off are included with false; one whose ID cannot be read is left
    // out, and the others keep their order.
    if (list->getModuleID(index, &id)) entries.push_back({id, list->getModuleActive(index)});
  }
  return entries;
}

// Answers the questions of an options wrapper from a CPreferences. Whatever depends on a handling
// set goes through findSet, so a subclass can replace the set by overriding that one method.
// isTempOptionsPackSet also decides whether settings are cached.
class PreferencesOptions : public OptionsSource {
 public:
  explicit PreferencesOptions(CPreferences* preferences) : preferences_(preferences) {}

  bool getPreferences(CPreferences** preferences) override { return SUCCEEDED(preferences_.handOut(preferences)); }
  bool hasPermission(IAssetTag* record, const CXString& permission) override {
    return CPermissionHelper::hasPermission(preferences_->peekPictaraSession(), record, permission);
  }
  bool hasUI() override { return updGetProductHasUI(); }
  bool isTempOptionsPackSet() override { return session() && session()->isTempOptionsPackSet(); }

  CInterfacePtr<IPack> rootOptions() override {
    CInterfacePtr<IPack> root;
    if (session()) getRootOptionPack(root.out(), session());
    return root;
  }

  std::unique_ptr<OptionValueStore> openRecentSettings(const CXString& moduleID) override {
    CRefPtr<CLRUSettings> settings;
    // A temporary pack has no users, and the values then last as long as the wrapper.
    if (!preferences_->getModuleLRUSettings(moduleID, settings.out())) return nullptr;
    return std::make_unique<SettingListStore>(settings);
  }

  std::unique_ptr<OptionValueStore> openModuleOptions(const CXString& handlingSet, const CXString& moduleID) override {
    CRefPtr<CModulePreferences> module;
    // An empty name stands for the user's own preferences of the module, any other for the options
    // inside that set. If no such set is found, module stays null and the result is nullptr; there
    // is no fallback to the user's preferences.
    if (handlingSet.isEmpty()) {
      preferences_->getUserModulePreferences(moduleID, module.out());
    } else if (const auto set = findSet(handlingSet)) {
      set->getModulePreferences(moduleID, module.out());
    }
    CRefPtr<CModuleOptionsList> list;
    if (!module || !module->getOptionsList(list.out())) return nullptr;
    return std::make_unique<SettingListStore>(list);
  }

  Setting setting(const CXString& handlingSet, HandlingSetting which) override {
    const auto lookUp = [&] {
      const auto set = findSet(handlingSet);
      return set ? readSetting(*set, which) : std::nullopt;
    };
    // On a temporary pack the cache is neither read nor filled. A value found there thus cannot
    // outlast the pack, and one cached earlier cannot hide what the pack says. Subclasses that
    // always report a temporary pack look up every time.
    return isTempOptionsPackSet() ? lookUp() : setSettings_.get({which, handlingSet}, lookUp);
  }

  Setting setting(ApplicationSetting which) override {
    const auto lookUp = [&] {
      const auto preferences = application();
      return preferences ? readSetting(*preferences, which) : std::nullopt;
    };
    // Bypasses the cache on a temporary pack for the same reason as the settings of a handling
    // set. The setting alone is the key, since no set name is involved.
    return isTempOptionsPackSet() ? lookUp() : applicationSettings_.get(which, lookUp);
  }

  CXString checkoutLocation() override {
    const auto preferences = application();
    return preferences ? preferences->getCheckoutLocation() : CXString();
  }

  std::optional<HandlingSetModules> modules(const CXString& handlingSet) override {
    const auto set = findSet(handlingSet);
    // Nullopt means that there is no such set, which differs from a set whose lists are empty.
    if (!set) return std::nullopt;
    // The order of the three lists has to match the members of HandlingSetModules, because they
    // are filled by position. Their entries have one type, so the compiler would not notice a
    // swap.
    return HandlingSetModules{entriesOf(*set, &CAssetHandlingSet::getAssetStorages),
                              entriesOf(*set, &CAssetHandlingSet::getAssetProcessors),
                              entriesOf(*set, &CAssetHandlingSet::getMetadataBridges)};
  }

  CInterfacePtr<IPack> formatList(const CXString& handlingSet) override {
    CInterfacePtr<IPack> formats;
    if (const auto set = findSet(handlingSet)) set->getFormatListAsPack(formats.out());
    return formats;
  }

 protected:
  CPictaraSession* session() const { return preferences_->peekPictaraSession(); }
  virtual CRefPtr<CAssetHandlingSet> findSet(const CXString& name) const {
    // Declared first, so it lasts over both calls below. A missing set is an ordinary answer here,
    // given as a null pointer.
    const ErrorSilencer silence;
    CRefPtr<CAssetHandlingSets> sets;
    CRefPtr<CAssetHandlingSet> set;
    if (preferences_->getAssetHandlingSets(sets.out())) sets->getSet(name, set.out());
    return set;
  }

 private:
  CRefPtr<CApplicationPreferences> application() const {
    CRefPtr<CApplicationPreferences> preferences;
    preferences_->getApplicationPreferences(preferences.out());
    return preferences;
  }

  const CRefPtr<CPreferences> preferences_;
  // Keyed by setting and set name together, since one source can be asked about several sets. The
  // caches belong to this object, so a new wrapper starts with empty ones.
  SettingCache<std::pair<HandlingSetting, CXString>> setSettings_;
  SettingCache<ApplicationSetting> applicationSettings_;
};

/// With one set, which is stored nowhere.
class GivenSetOptions final : public PreferencesOptions {
 public:
  // Keeps a clone, so the wrapper does not work on the caller's own pack.
  GivenSetOptions(CPreferences* preferences, IPack* set) : PreferencesOptions(preferences), set_(rpkClonePack(set)) {}

  /// Makes the modules write to the set rather than to what the user has last used.
  bool isTempOptionsPackSet() override { return true; }

 protected:
  // The name is ignored: whichever set is asked for, the answer is made from the given pack.
  // Inherited methods such as setting, modules and formatList therefore work on it unchanged.
  CRefPtr<CAssetHandlingSet> findSet(const CXString&) const override {
    CRefPtr<CAssetHandlingSet> set;
    CAssetHandlingSet::createAssetHandlingSet(session(), true, set_, set.out());
    return set;
  }

 private:
  const CInterfacePtr<IPack> set_;
};

// Used while one module is being set up. Options of that module come from the list passed in,
// while settings still come from the handling set that findSet looks up by name.
class SetupOptions final : public PreferencesOptions {
 public:
  SetupOptions(CPreferences* preferences, CXString moduleID, CModuleOptionsList* setUp)
      : PreferencesOptions(preferences), moduleID_(std::move(moduleID)), setUp_(setUp) {}

  /// Makes the wrappers write to the module's options rather than to what the user has last used.
  bool isTempOptionsPackSet() override { return true; }

  std::unique_ptr<OptionValueStore> openModuleOptions(const CXString&, const CXString& moduleID) override {
    CRefPtr<CModuleOptionsList> list = setUp_;
    // IDs are compared without regard to case. Another module gets a new list, so what it writes
    // does not end up among the options being set up.
    if (!moduleID.equals(moduleID_, kCompareIgnoreCase)) {
      // Lets go of the list before out() fills the pointer again. The list itself lives on, since
      // setUp_ holds its own reference.
      list.release();
      CModuleOptionsList::createModuleOptionsList(session(), true, nullptr, list.out());
    }
    return list ? std::make_unique<SettingListStore>(list) : nullptr;
  }

  /// Nothing is switched off, so that any module can be set up.
  std::optional<HandlingSetModules> modules(const CXString&) override { return HandlingSetModules(); }

 private:
  const CXString moduleID_;
  const CRefPtr<CModuleOptionsList> setUp_;
};

}  // namespace

bool COptionsWrapper::createOptionsWrapper(CPreferences* preferences, const CXString& moduleID, OptionsModuleType type,
                                           const CXString& handlingSet, IOptions** options) {
  return preferences &&
         createOptionsWrapper(std::make_shared<PreferencesOptions>(preferences), moduleID, type, handlingSet, options);
}

bool COptionsWrapper::createOptionsWrapperForSet(CPreferences* preferences, IPack* set, IOptions** options) {
  // The name is needed although findSet ignores it: an empty one would make openModuleOptions turn
  // to the user's own preferences instead of the given set. A pack without a name is therefore
  // refused.
  const CXString name = prefs::text(set, option_key::kSetName);
  return preferences && !name.isEmpty() &&
         createOptionsWrapper(std::make_shared<GivenSetOptions>(preferences, set), kApplicationModuleID,
                              OptionsModuleType::kApplication, name, options);
}

bool COptionsWrapper::createSetupOptionsWrapper(CPreferences* preferences, const CXString& moduleID,
                                                CModuleOptionsList* setUp, const CXString& handlingSet,
                                                IOptions** options) {
  // The wrapper is made for the application, and the module's ID goes to the source alone, which
  // uses it to tell the module being set up from others.
  return preferences && setUp &&
         createOptionsWrapper(std::make_shared<SetupOptions>(preferences, moduleID, setUp), kApplicationModuleID,
                              OptionsModuleType::kApplication, handlingSet, options);
}
