#include "plugins/processors/dcs/dcs_converter.h"

#include "base/error/error.h"
#include "base/file/companions.h"
#include "plugins/sdk/postscript/ps_data.h"
#include "plugins/sdk/store/companions.h"

namespace {

enum class DcsError : int32_t { kNoSuchFile = 8, kIsPlate = 204 };

using AssetPtr = CInterfacePtr<IAssetAccess>;
using Endings = std::span<const std::u16string_view>;

constexpr std::u16string_view kMainEndings[] = {u".Main", u".EPS", u".DCS", u""};
constexpr std::u16string_view kCyanEndings[] = {u".C", u"_C", u"_C.EPS"};
constexpr std::u16string_view kMagentaEndings[] = {u".M", u"_M", u"_M.EPS"};
constexpr std::u16string_view kYellowEndings[] = {u".Y", u".J", u"_Y", u"_Y.EPS"};
constexpr std::u16string_view kBlackEndings[] = {u".K", u".N", u"_K", u"_K.EPS"};
constexpr std::u16string_view kPlateEndings[] = {u".C", u".M", u".Y", u".K",     u".J",     u".N",     u"_C",
                                                 u"_M", u"_Y", u"_K", u"_C.EPS", u"_M.EPS", u"_Y.EPS", u"_K.EPS"};

struct Plate {
  std::u16string_view conversion;
  Endings endings;
};
/// In the order of DcsComments::Plate.
constexpr Plate kPlates[] = {{u"GetCyan", kCyanEndings},
                             {u"GetMagenta", kMagentaEndings},
                             {u"GetYellow", kYellowEndings},
                             {u"GetBlack", kBlackEndings}};

/// The name without the first of the endings that it has; nothing when it has none.
std::optional<CXString> withoutEnding(const CXString& name, Endings endings) {
  for (const std::u16string_view ending : endings) {
    if (name.endsWith(CXString(ending), kCompareIgnoreCase)) {
      return name.substring(0, name.length() - static_cast<uint32_t>(ending.size()));
    }
  }
  return std::nullopt;
}

/// The first file beside the asset that passes: of the given name, or of the asset's name with another ending.
template <class Passes>
AssetPtr FindCompanionFile(IAssetAccess* asset, const CXString& given, Endings own, Endings wanted, Passes passes) {
  const AssetPtr folder = folderOf(asset);
  const CXString name = nameOf(asset);
  const auto lookUp = [&](const CXString& candidate) {
    const AssetPtr found = findCompanion(folder, candidate);
    return found && !isSameAsset(found, asset) && passes(found.get()) ? found : nullptr;
  };
  if (const AssetPtr found = lookUp(given)) return found;
  const auto base = withoutEnding(name, own);
  if (!base) return nullptr;
  for (const std::u16string_view ending : wanted) {
    if (const AssetPtr found = lookUp(*base + CXString(ending))) return found;
  }
  return nullptr;
}

/// Only a file that names plates has any, whatever the files beside it are called.
AssetPtr findPlate(IAssetAccess* mainFile, DcsComments::Plate plate) {
  const auto comments = ReadDcsComments(mainFile);
  if (!comments || !comments->namesPlates()) return nullptr;
  const auto find = [&](const CXString& given, Endings endings) {
    return FindCompanionFile(mainFile, given, kMainEndings, endings,
                             [](IAssetAccess* found) { return ReadDcsComments(found).has_value(); });
  };
  // A copy beside another picture of its name is renamed with its plates. The comments name those of the other one.
  const CXString& given = comments->plates[plate];
  const CXString name = nameOf(mainFile);
  CXString own = companionName(given, comments->title, name);
  // Not every program writes the former name as the title, but the plates had it too.
  const auto formerStem = withoutEnding(given, kPlateEndings);
  if (own == given && formerStem) own = companionName(given, *formerStem + u".eps", name);
  const AssetPtr renamed = find(own, {});
  return renamed ? renamed : find(given, kPlates[plate].endings);
}

bool hasPlate(IAssetAccess* mainFile, IAssetAccess* asset) {
  using enum DcsComments::Plate;
  return std::ranges::any_of(std::array{kCyan, kMagenta, kYellow, kBlack},
                             [&](DcsComments::Plate plate) { return isSameAsset(findPlate(mainFile, plate), asset); });
}

/// Null unless the asset is a plate.
AssetPtr findMainFile(IAssetAccess* asset) {
  // Most files are neither, which shows at once.
  if (!mayBePostScript(asset) || !withoutEnding(nameOf(asset), kPlateEndings)) return nullptr;
  const auto comments = ReadDcsComments(asset);
  if (!comments) return nullptr;
  return FindCompanionFile(asset, comments->title, kPlateEndings, kMainEndings,
                           [asset](IAssetAccess* found) { return hasPlate(found, asset); });
}

}  // namespace

HRESULT CDcsConverter::GetAssetInformation(IAssetAccess* asset, IAssetInformation*) {
  if (findMainFile(asset)) return fail(DcsError::kIsPlate);
  return S_OK;
}

HRESULT CDcsConverter::Convert(IAssetAccess* asset, uint32_t, const CXString& conversion, IAssetAccess** result) {
  const auto isWanted = [&](std::u16string_view name) { return conversion.equals(CXString(name), kCompareIgnoreCase); };
  AssetPtr found;
  if (isWanted(u"GetMain")) found = findMainFile(asset);
  for (size_t plate = 0; plate < std::size(kPlates); ++plate) {
    if (isWanted(kPlates[plate].conversion)) found = findPlate(asset, static_cast<DcsComments::Plate>(plate));
  }
  if (!found) return fail(DcsError::kNoSuchFile, conversion);
  return found.handOut(result);
}
