// What an options wrapper needs of a user's preferences. Many wrappers, on any threads, share one source.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

class CPreferences;
struct IAssetTag;

/// Values under names that are compared without case. A getter answers nothing for a missing value or another type.
class OptionValueStore {
 public:
  virtual ~OptionValueStore() = default;

  virtual std::optional<int32_t> getInteger(const CXString& name) = 0;
  virtual std::optional<CXString> getString(const CXString& name) = 0;
  virtual std::optional<std::vector<uint8_t>> getBytes(const CXString& name) = 0;
  virtual bool has(const CXString& name) = 0;

  virtual bool setInteger(const CXString& name, int32_t value) = 0;
  virtual bool setString(const CXString& name, const CXString& value) = 0;
  virtual bool setBytes(const CXString& name, std::span<const uint8_t> value) = 0;
  virtual bool remove(const CXString& name) = 0;
};

/// The settings of an asset handling set that modules may ask for.
enum class HandlingSetting {
  kThumbnailSize,
  kThumbnailSource,
  kThumbnailQualityLineart,
  kThumbnailQualityGrayscale,
  kThumbnailQualityColor,
  kAddAndUpdate,
  kHandleDuplicates,
  kOptimizeThumbnail,
  kResolveLinkedAsset,
  kCopyToCentralAssetLocation,
  kCatalogUnknownFormats,
  kAskVersionToGet,
  kAskVersionToDelete,
  kDeleteAssetAfterCopy,
  kWriteMetadata,
  kCatalogMissingReferencedAssets,
  kCopySubAssetsToCollectionFolder,
  kAddNewFormatsAutomatically,
};

/// The same, of the application's preferences.
enum class ApplicationSetting {
  kWhileCataloging,
  kSearchFlags,
  kSimilarityMeanValueRange,
  kSimilarityStdDevRange,
  kSmallThumbnailViewSize,
  kMediumThumbnailViewSize,
  kLargeThumbnailViewSize,
  kUseCheckoutLocation,
};

/// The modules that a handling set lists, in its order.
struct HandlingSetModules {
  struct Entry {
    CLSID id;
    bool active;
  };

  std::vector<Entry> storages;
  std::vector<Entry> processors;
  std::vector<Entry> bridges;
};

/// A handling set is given by name. Whatever concerns a missing set is answered with nothing.
class OptionsSource {
 public:
  virtual ~OptionsSource() = default;

  /// A new reference.
  virtual bool getPreferences(CPreferences** preferences) = 0;
  virtual bool hasUI() = 0;
  /// Whether the session's user may do this with the record.
  virtual bool hasPermission(IAssetTag* record, const CXString& permission) = 0;
  virtual bool isTempOptionsPackSet() = 0;
  /// The session's whole tree.
  virtual CInterfacePtr<IPack> rootOptions() = 0;

  /// The values that the user has last used with the module.
  virtual std::unique_ptr<OptionValueStore> openRecentSettings(const CXString& moduleID) = 0;
  /// The module's options in the handling set, or the user's own for an empty name.
  virtual std::unique_ptr<OptionValueStore> openModuleOptions(const CXString& handlingSet,
                                                              const CXString& moduleID) = 0;

  /// These are asked many times for each cataloged file.
  virtual std::optional<int32_t> setting(const CXString& handlingSet, HandlingSetting which) = 0;
  virtual std::optional<int32_t> setting(ApplicationSetting which) = 0;

  virtual CXString checkoutLocation() = 0;
  virtual std::optional<HandlingSetModules> modules(const CXString& handlingSet) = 0;
  virtual CInterfacePtr<IPack> formatList(const CXString& handlingSet) = 0;
};
