#include "services/sets/asset_actions.h"

#include "services/preferences/module_lists.h"

using prefs::PackPtr;

namespace {

/// By `ActionLevel`.
constexpr FourCC kLevels[] = {"AAPr"_fcc, "AAPa"_fcc, "AASa"_fcc};
constexpr FourCC kUseHandlingSet = "UAHS"_fcc;
constexpr FourCC kHandlingSet = "AHS "_fcc;
constexpr FourCC kPosition = "Pos "_fcc;
constexpr FourCC kShowUI = "ShUI"_fcc;
constexpr FourCC kConfiguration = "Conf"_fcc;
constexpr FourCC kLevelActive = "MAct"_fcc;

}  // namespace

PackPtr CAssetAction::stepsOf(ActionLevel level) const {
  const auto index = static_cast<size_t>(level);
  return index < std::size(kLevels) ? prefs::child(pack(), kLevels[index]) : nullptr;
}

PackPtr CAssetAction::findStep(ActionLevel level, int32_t position) const {
  for (const PackPtr& step : prefs::items(stepsOf(level))) {
    if (prefs::value<int32_t>(step, kPosition) == position) return step;
  }
  return nullptr;
}

bool CAssetAction::getLevelActive(ActionLevel level) const {
  const PackPtr first = findStep(level, 0);
  return first && (level == ActionLevel::kProcessing || prefs::flag(first, kLevelActive, true));
}

bool CAssetAction::getShowUserInterface(ActionLevel level, int32_t position) const {
  return prefs::flag(findStep(level, position), kShowUI, true);
}

bool CAssetAction::getConfiguration(ActionLevel level, int32_t position, IPack** configuration) const {
  return prefs::handOut(prefs::child(findStep(level, position), kConfiguration), configuration);
}

bool CAssetAction::getModuleID(ActionLevel level, int32_t position, CXString* id) const {
  return prefs::read(findStep(level, position), option_key::kModuleID, id);
}

bool CAssetAction::getModuleClassID(ActionLevel level, int32_t position, GUID* id) const {
  return prefs::readID(findStep(level, position), option_key::kModuleID, id);
}

bool CAssetAction::getModuleName(ActionLevel level, int32_t position, CXString* name) const {
  return prefs::read(findStep(level, position), module_list_key::kModuleName, name);
}

bool CAssetAction::getAssetHandlingSet(CXString* name) const {
  if (name) *name = prefs::text(pack(), kHandlingSet);
  return prefs::flag(pack(), kUseHandlingSet);
}

bool CAssetActions::createDefaultSetPack(IPack** set) const {
  return TypedSetList::createDefaultSetPack(set) &&
         std::ranges::all_of(kLevels, [&](FourCC level) { return prefs::ensureList(*set, level) != nullptr; });
}
