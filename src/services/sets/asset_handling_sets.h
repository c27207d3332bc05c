// The sets that say how files are cataloged and which plug-ins take part. docs/settings.md describes the values.
#pragma once

#include "services/preferences/module_lists.h"
#include "services/preferences/module_preferences.h"
#include "services/sets/named_sets.h"

namespace handling_key {
inline constexpr FourCC kThumbnailSize = "THSI"_fcc;
inline constexpr FourCC kCustomThumbnailSize = "THSO"_fcc;
inline constexpr FourCC kThumbnailSource = "CTFR"_fcc;
inline constexpr FourCC kOptimizeThumbnail = "THOT"_fcc;
inline constexpr FourCC kThumbnailQualityLineart = "TQLA"_fcc;
inline constexpr FourCC kThumbnailQualityGrayscale = "TQGS"_fcc;
inline constexpr FourCC kThumbnailQualityColor = "TQCR"_fcc;
inline constexpr FourCC kAddAndUpdate = "CWCT"_fcc;
inline constexpr FourCC kWriteMetadata = "CWMD"_fcc;
inline constexpr FourCC kHandleCategoryNames = "CCNa"_fcc;
inline constexpr FourCC kDeleteAssetAfterCopy = "DAAC"_fcc;
inline constexpr FourCC kHandleDuplicates = "CDUP"_fcc;
inline constexpr FourCC kCopyToCentralAssetLocation = "CCAL"_fcc;
inline constexpr FourCC kResolveLinkedAsset = "CLiA"_fcc;
inline constexpr FourCC kCatalogUnknownFormats = "CUnF"_fcc;
inline constexpr FourCC kUseMetadataTemplate = "UMDT"_fcc;
inline constexpr FourCC kCatalogMissingReferencedAssets = "AXCM"_fcc;
inline constexpr FourCC kCopySubAssetsToCollectionFolder = "CSAF"_fcc;
inline constexpr FourCC kVersionToGet = "Vglv"_fcc;
inline constexpr FourCC kVersionToDelete = "Vada"_fcc;
inline constexpr FourCC kMetadataTemplateName = "MDTT"_fcc;
}  // namespace handling_key

/// The name of a set that is built on request, with nothing but what the pictures of users need.
inline constexpr char16_t kUserManagerSetName[] = u"{835E54C8-9044-481e-A1B3-E38195471F57}";

class CAssetHandlingSet final : public CPrefsSet {
 public:
  using Setting = std::optional<int32_t>;

  CAssetHandlingSet() : CPrefsSet("AssetHandlingSet") {}
  static bool createAssetHandlingSet(CPictaraSession* session, bool child, IPack* pack, CAssetHandlingSet** set) {
    return prefs::create(set, session, child, pack);
  }

  // Where these have no answer, the caller chooses.
  /// In pixels.
  Setting getThumbnailSize() const;
  Setting getThumbnailSource() const { return stored(handling_key::kThumbnailSource); }
  Setting getOptimizeThumbnail() const { return stored(handling_key::kOptimizeThumbnail); }
  Setting getThumbnailQualityLineart() const { return stored(handling_key::kThumbnailQualityLineart); }
  Setting getThumbnailQualityGrayscale() const { return stored(handling_key::kThumbnailQualityGrayscale); }
  Setting getThumbnailQualityColor() const { return stored(handling_key::kThumbnailQualityColor); }
  Setting getAddAndUpdate() const { return stored(handling_key::kAddAndUpdate); }
  Setting getWriteMetadata() const { return stored(handling_key::kWriteMetadata); }
  Setting getHandleCategoryNames() const { return stored(handling_key::kHandleCategoryNames); }
  Setting getDeleteAssetAfterCopy() const { return stored(handling_key::kDeleteAssetAfterCopy); }
  Setting getHandleDuplicates() const { return inverted(handling_key::kHandleDuplicates); }
  Setting getCopyToCentralAssetLocation() const { return inverted(handling_key::kCopyToCentralAssetLocation); }
  Setting getResolveLinkedAsset() const { return inverted(handling_key::kResolveLinkedAsset); }

  bool getCatalogUnknownFormats() const { return prefs::flag(pack(), handling_key::kCatalogUnknownFormats, true); }
  bool getUseMetadataTemplate() const { return prefs::flag(pack(), handling_key::kUseMetadataTemplate); }
  bool getCatalogMissingReferencedAssets() const {
    return prefs::flag(pack(), handling_key::kCatalogMissingReferencedAssets);
  }
  bool getCopySubAssetsToCollectionFolder() const {
    return prefs::flag(pack(), handling_key::kCopySubAssetsToCollectionFolder);
  }
  bool getAddNewFormatFormatsAutomatically() const {
    return prefs::flag(pack(), module_list_key::kAddNewFormats, true);
  }
  bool getAskVersionToGet() const { return stored(handling_key::kVersionToGet) != kWithoutAsking; }
  bool getAskVersionToDelete() const { return stored(handling_key::kVersionToDelete) != kWithoutAsking; }
  bool getMetadataTemplateName(CXString* name) const {
    return prefs::read(pack(), handling_key::kMetadataTemplateName, name);
  }

  bool getFormatListAsPack(IPack** list) const {
    return prefs::handOut(prefs::child(pack(), module_list_key::kFormats), list);
  }
  bool getFilterListAsPack(IPack** list) const {
    return prefs::handOut(prefs::child(pack(), module_list_key::kFilters), list);
  }
  bool getAssetStorages(CPrefsAssetStorages** modules) const {
    return CPrefsAssetStorages::createAssetStorages(session(), isChild(), pack(), modules);
  }
  bool getAssetProcessors(CPrefsAssetProcessors** modules) const {
    return CPrefsAssetProcessors::createAssetProcessors(session(), isChild(), pack(), modules);
  }
  bool getMetadataBridges(CPrefsMetadataBridges** modules) const {
    return CPrefsMetadataBridges::createMetadataBridges(session(), isChild(), pack(), modules);
  }
  bool getGeneralModules(CPrefsGeneralModules** modules) const {
    return CPrefsGeneralModules::createGeneralModules(session(), isChild(), pack(), modules);
  }
  bool getFilters(CPrefsFilters** modules) const {
    return CPrefsFilters::createFilters(session(), isChild(), pack(), modules);
  }
  bool getModulePreferences(const CXString& moduleID, CModulePreferences** preferences) const {
    return CModulePreferences::createModulePreferences(session(), isChild(), pack(), moduleID, preferences);
  }

 private:
  static constexpr int32_t kWithoutAsking = 1;

  Setting stored(FourCC key) const { return prefs::value<int32_t>(pack(), key); }
  Setting inverted(FourCC key) const;
};

class CAssetHandlingSets final : public TypedSetList<CAssetHandlingSet> {
 public:
  CAssetHandlingSets() : TypedSetList("AssetHandlingSets") {}
  static bool createAssetHandlingSets(CPictaraSession* session, bool child, CAssetHandlingSets** sets) {
    return prefs::create(sets, session, child, set_kind::kAssetHandling);
  }

  /// An empty name gives the shared default set, if there is one.
  bool getSet(const CXString& name, CAssetHandlingSet** set) const override;

  /// A copy of a module's general preferences in the set, which hold its options as the list "SOpt". Empty when it has
  /// none.
  CInterfacePtr<IPack> getModuleOptions(const CXString& setName, const CXString& moduleID) const;
  /// Stores the list "SOpt" of `options`.
  bool setModuleOptions(const CXString& setName, const CXString& moduleID, IPack* options);

 private:
  CInterfacePtr<IPack> getUserManagerSet() const;
};
