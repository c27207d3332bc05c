#include "services/sets/asset_handling_sets.h"

#include "base/language/language.h"
#include "interfaces/plugins/filter.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/pack/ref_pack.h"

using namespace module_list_key;
using prefs::PackPtr;

namespace {

/// By their stored code. The next code stands for the custom size.
constexpr int32_t kThumbnailSizes[] = {64, 128, 256};

constexpr char kUserManagerFilter[] = "{661B4FF1-DA99-11d6-B6BE-0050BAEBA6C7}";
constexpr char kUserManagerBridge[] = "{A09947F1-4D57-11d7-B71A-0050BAEBA6C7}";

template <class Getter>
bool inUserLanguage(Getter get) {
  return SUCCEEDED(get(uiuGetModuleDefaultLanguage())) || SUCCEEDED(get(kLanguageNone));
}

PackPtr getIndFormatPack(IFilter* filter, const CXString& filterID, int32_t index) {
  CXString name;
  CXString extension;
  CXString macType;
  if (!inUserLanguage([&](uint8_t language) { return filter->GetFormatName(index, language, &name); }) ||
      FAILED(filter->GetFormatExtension(index, &extension)) || FAILED(filter->GetFormatMacType(index, &macType))) {
    return nullptr;
  }
  return packs::record(kFormatActive, 1, kFormatIndex, index, kFormatState, kFormatHasFilter, option_key::kModuleID,
                       filterID, kFormatName, name, kFormatExtensions, extension, kFormatMacTypes, macType);
}

PackPtr getFormatList(const CAppEnv& environment, const char* filterID) {
  CInterfacePtr<IPlugInModule> module;
  environment.filterMgr->GetModule(*GUID::parse(filterID), module.out());
  const auto filter = module.as<IFilter>();
  int32_t count = 0;
  if (!filter || FAILED(filter->GetFormatCount(&count))) return nullptr;
  const PackPtr list = newListPack();
  for (int32_t index = 0; index < count; ++index) {
    const PackPtr format = getIndFormatPack(filter, filterID, index);
    if (!format || FAILED(list->listAppendPack(format))) return nullptr;
  }
  return list;
}

PackPtr getModuleList(const CAppEnv& environment, const char* moduleID) {
  CInterfacePtr<IPlugInModule> module;
  environment.assetStoreMgr->GetModule(*GUID::parse(moduleID), module.out());
  CXString name;
  if (!module || !inUserLanguage([&](uint8_t language) { return module->GetName(language, &name); })) return nullptr;
  const PackPtr record = packs::record(option_key::kModuleID, CXString(moduleID), kModuleActive, 1, kModuleName, name);
  const PackPtr list = newListPack();
  return record && SUCCEEDED(list->listAppendPack(record)) ? list : nullptr;
}

FoundSet findModule(IPack* modules, const CXString& moduleID) {
  return findSetInList(modules, option_key::kModuleID, moduleID, kCompareIgnoreCase);
}

}  // namespace

CAssetHandlingSet::Setting CAssetHandlingSet::getThumbnailSize() const {
  const Setting code = stored(handling_key::kThumbnailSize);
  if (!code || *code < 0 || *code > std::ssize(kThumbnailSizes)) return std::nullopt;
  return *code < std::ssize(kThumbnailSizes) ? kThumbnailSizes[*code] : stored(handling_key::kCustomThumbnailSize);
}

CAssetHandlingSet::Setting CAssetHandlingSet::inverted(FourCC key) const {
  const Setting value = stored(key);
  return value ? Setting(*value == 0) : std::nullopt;
}

bool CAssetHandlingSets::getSet(const CXString& name, CAssetHandlingSet** set) const {
  if (name.equals(kUserManagerSetName, kCompareIgnoreCase)) {
    const PackPtr record = getUserManagerSet();
    return record && (!set || CAssetHandlingSet::createAssetHandlingSet(session(), isChild(), record, set));
  }
  return (name.isEmpty() && set && getDefaultSet(set)) || TypedSetList::getSet(name, set);
}

PackPtr CAssetHandlingSets::getUserManagerSet() const {
  CAppEnv* environment = nullptr;
  if (!session() || !session()->getAppEnv({}, &environment)) return nullptr;
  const PackPtr formats = getFormatList(*environment, kUserManagerFilter);
  const PackPtr bridges = getModuleList(*environment, kUserManagerBridge);
  if (!formats || !bridges) return nullptr;
  return rpkClonePack(packs::record(option_key::kSetName, CXString(kUserManagerSetName), option_key::kIsDefault, 0,
                                    handling_key::kCatalogUnknownFormats, 0, kAddNewFormats, 0, kFormats, formats,
                                    kMetadataBridges, bridges));
}

PackPtr CAssetHandlingSets::getModuleOptions(const CXString& setName, const CXString& moduleID) const {
  const ErrorSilencer silence;
  PackPtr set;
  findSetPack(setName, set.out());
  const PackPtr general = prefs::child(findModule(prefs::child(set, set_kind::kModulePreferences), moduleID).pack,
                                       option_key::kGeneralGroup);
  return general ? rpkClonePack(general) : rpkNewRec();
}

bool CAssetHandlingSets::setModuleOptions(const CXString& setName, const CXString& moduleID, IPack* options) {
  PackPtr stored;
  if (!findSetPack(setName, stored.out())) return false;
  const PackPtr set = rpkClonePack(stored);
  const PackPtr modules = prefs::ensureList(set, set_kind::kModulePreferences);
  PackPtr module = findModule(modules, moduleID).pack;
  if (!module) {
    module = rpkNewRec();
    if (!modules || !packs::put(module, option_key::kModuleID, moduleID) || FAILED(modules->listAppendPack(module))) {
      return false;
    }
  }
  PackPtr general = prefs::child(module, option_key::kGeneralGroup);
  if (!general) {
    general = rpkNewRec();
    if (!packs::put(module, option_key::kGeneralGroup, general)) return false;
  }
  const PackPtr list = prefs::child(options, general_key::kOptions);
  return list && packs::put(general, general_key::kOptions, list) && replaceSet(setName, set);
}
