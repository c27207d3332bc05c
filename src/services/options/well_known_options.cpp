#include "services/options/well_known_options.h"

#include <algorithm>

#include "interfaces/assets/opi_processor.h"
#include "interfaces/options/option_ids.h"
#include "services/utilities/identifiers.h"

namespace well_known_options {
namespace {

using Set = HandlingSetting;
using Application = ApplicationSetting;

template <class Setting>
struct Option {
  GUID id;
  Setting setting;
  int32_t fallback;
  bool isSwitch = false;
};

constexpr Option<Set> kSetOptions[] = {
    {option_id::kThumbnailSize, Set::kThumbnailSize, 256},
    {option_id::kAddAndUpdate, Set::kAddAndUpdate, 1},
    {option_id::kHandleDuplicates, Set::kHandleDuplicates, 0},
    {option_id::kOptimizeThumbnail, Set::kOptimizeThumbnail, 0},
    {option_id::kResolveLinkedAsset, Set::kResolveLinkedAsset, 0},
    {option_id::kCopyToCentralAssetLocation, Set::kCopyToCentralAssetLocation, 0},
    {option_id::kCatalogUnknownFormats, Set::kCatalogUnknownFormats, 1, true},
    {option_id::kAskVersionToGet, Set::kAskVersionToGet, 1},
    {option_id::kAskVersionToDelete, Set::kAskVersionToDelete, 1},
    {option_id::kDeleteAssetAfterCopy, Set::kDeleteAssetAfterCopy, 0},
    {option_id::kWriteMetadata, Set::kWriteMetadata, 1},
    {option_id::kCatalogMissingReferencedAssets, Set::kCatalogMissingReferencedAssets, 0, true},
    {option_id::kCopySubAssetsToCollectionFolder, Set::kCopySubAssetsToCollectionFolder, 0, true},
};

constexpr Option<Application> kApplicationOptions[] = {
    {option_id::kWhileCataloging, Application::kWhileCataloging, 0},
    {option_id::kSearchFlags, Application::kSearchFlags, 20},
    {option_id::kSimilarityMeanValueRange, Application::kSimilarityMeanValueRange, 10},
    {option_id::kSimilarityStdDevRange, Application::kSimilarityStdDevRange, 30},
    {option_id::kLargeThumbnailViewSize, Application::kLargeThumbnailViewSize, 256},
    {option_id::kMediumThumbnailViewSize, Application::kMediumThumbnailViewSize, 128},
    {option_id::kSmallThumbnailViewSize, Application::kSmallThumbnailViewSize, 64},
    {option_id::kUseCheckoutLocation, Application::kUseCheckoutLocation, 0},
};

constexpr std::pair<GUID, int32_t> kStoredDefaults[] = {
    {"C50D5C42-68B5-11D2-8F2A-0000C0E166DC"_guid, 1}, {"385D7B20-6AB7-11D3-A70A-0080AD783065"_guid, 3},
    {"624E4510-2644-11D4-A7BF-0080AD783065"_guid, 3}, {"2D2BE382-C356-434C-92BE-9506F2E9A0CD"_guid, 1},
    {"2B417C52-026D-4C90-9322-9BB4C74466AE"_guid, 3}, {option_id::kExportAsUTF8, 1},
};

/// One module's option, which every other module may read.
constexpr GUID kBorrowedOption = kOPIResolutionOption;
constexpr CLSID kBorrowedOptionOwner = "FCD43330-CD7C-11D2-8FA2-0000C0E166DC"_guid;
constexpr int32_t kBorrowedOptionDefault = static_cast<int32_t>(OPIResolution::kAsCataloged);

/// Asset stores that are off until a handling set lists them.
constexpr CLSID kOptionalStores[] = {
    "117F9D51-F36C-11D3-9ADC-0080AD783086"_guid, "3BAA1935-C9C6-11D4-83E8-0080AD78309D"_guid,
    "84645CCC-4F85-457F-A4AC-072F60A931F9"_guid, "76A5F1A0-1D53-4DEE-8FDC-2C1E5BF0CA69"_guid,
    "F9D2DAC5-FE45-425E-B243-519B43850367"_guid,
};

/// The empty name stands for no set here, not for the default one.
std::optional<int32_t> settingOf(OptionsSource& source, const CXString& handlingSet, Set which) {
  return handlingSet.isEmpty() ? std::nullopt : source.setting(handlingSet, which);
}

/// Modules number the sources differently from handling sets.
int32_t thumbnailSource(std::optional<int32_t> stored) {
  constexpr int32_t kByStoredValue[] = {1, 2, 0};
  constexpr int32_t kDefault = 2;
  return stored && *stored >= 0 && *stored < std::ssize(kByStoredValue) ? kByStoredValue[*stored] : kDefault;
}

int32_t thumbnailQuality(OptionsSource& source, const CXString& handlingSet) {
  const auto bit = [&](Set setting, int32_t mask) { return settingOf(source, handlingSet, setting) == 0 ? 0 : mask; };
  return bit(Set::kThumbnailQualityLineart, option_id::kQualityLineArt) |
         bit(Set::kThumbnailQualityGrayscale, option_id::kQualityGrayscale) |
         bit(Set::kThumbnailQualityColor, option_id::kQualityColor);
}

int32_t borrowedOption(OptionsSource& source, const CXString& handlingSet) {
  const auto store =
      handlingSet.isEmpty() ? nullptr : source.openModuleOptions(handlingSet, kBorrowedOptionOwner.toString());
  const auto value = store ? store->getInteger(guidToLowerCaseString(kBorrowedOption)) : std::nullopt;
  return value.value_or(kBorrowedOptionDefault);
}

}  // namespace

std::optional<int32_t> read(OptionsSource& source, const CXString& handlingSet, const CXString& module,
                            const GUID& option) {
  for (const auto& known : kSetOptions) {
    if (known.id != option) continue;
    const int32_t value = settingOf(source, handlingSet, known.setting).value_or(known.fallback);
    return known.isSwitch ? value != 0 : value;
  }
  for (const auto& known : kApplicationOptions) {
    if (known.id == option) return source.setting(known.setting).value_or(known.fallback);
  }
  if (option == option_id::kThumbnailSource)
    return thumbnailSource(settingOf(source, handlingSet, Set::kThumbnailSource));
  if (option == option_id::kThumbnailQuality) return thumbnailQuality(source, handlingSet);
  if (option == kBorrowedOption && module != kBorrowedOptionOwner.toString()) {
    return borrowedOption(source, handlingSet);
  }
  if (option == option_id::kUniqueCategoryNames) return 0;
  return std::nullopt;
}

int32_t defaultOfStored(const GUID& option) {
  for (const auto& [id, fallback] : kStoredDefaults) {
    if (id == option) return fallback;
  }
  return 0;
}

std::vector<CLSID> inactiveModules(const HandlingSetModules& modules) {
  using Entry = HandlingSetModules::Entry;
  std::vector<CLSID> inactive;
  const auto addInactive = [&](const std::vector<Entry>& entries) {
    for (const Entry& entry : entries) {
      if (!entry.active) inactive.push_back(entry.id);
    }
  };
  addInactive(modules.storages);
  for (const CLSID& store : kOptionalStores) {
    if (std::ranges::count(modules.storages, store, &Entry::id) == 0) inactive.push_back(store);
  }
  addInactive(modules.processors);
  addInactive(modules.bridges);
  return inactive;
}

}  // namespace well_known_options
