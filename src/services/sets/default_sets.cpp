#include "services/sets/default_sets.h"

#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/resources/resource_files.h"
#include "interfaces/options/options_mgr.h"
#include "services/preferences/pack_lookup.h"

namespace {

constexpr char16_t kDefaultSetsFolder[] = u"DefaultSets";

}  // namespace

bool installDefaultSets(IOptionsMgr* manager) {
  const auto importer = queryInterface<IOptionsMgr5>(manager);
  prefs::PackPtr options;
  if (!importer || FAILED(manager->getOptions({}, options.out(), nullptr))) return false;
  if (prefs::countOf(prefs::child(prefs::child(options, option_key::kSharedSets), set_kind::kAssetHandling)) > 0)
    return true;
  const CXString folder =
      getResourceFileSpec(kDefaultSetsFolder, GetModuleRsrcFile()->module, kLanguageEnglish, ResourceFolder::kCommon);
  return SUCCEEDED(importer->importSettingsSetsFromFolder(folder, SetMergeMode::kKeep));
}
