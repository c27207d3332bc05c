/*
 * Fills gaps in the shared sets with defaults read from XML resource files. For each kind in the
 * table the stored options are looked at first, and its file is read only when that kind has no
 * shared set. What was read is collected in one pack, which the options manager imports in a
 * single call.
 */
#include "services/sets/default_sets.h"

#include "base/file/path.h"
#include "base/language/language.h"
#include "base/pack/pack.h"
#include "base/resources/module_resources.h"
#include "base/resources/resource_files.h"
#include "base/xml/pack_xml.h"
#include "interfaces/options/options_mgr.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "services/preferences/pack_lookup.h"

namespace {

constexpr char16_t kDefaultSetsFolder[] = u"DefaultSets";

constexpr std::pair<FourCC, const char*> kDefaultFiles[] = {
    {set_kind::kAssetHandling, "AssetHandlingSets.xml"}, {set_kind::kRecordView, "RecordViewSets.xml"},
    {set_kind::kCategoryView, "CategoryViewSets.xml"},   {set_kind::kPrint, "PrintSets.xml"},
    {set_kind::kRecordFilter, "RecordFilters.xml"},      {set_kind::kAssetAction, "AssetActions.xml"},
};

Pack readDefaults(const char* fileName) {
  const CXString folder =
      getResourceFileSpec(kDefaultSetsFolder, GetModuleRsrcFile()->module, kLanguageEnglish, ResourceFolder::kCommon);
  // Stays empty when the file cannot be read; the caller then leaves this kind out and goes on
  // with the next.
  Pack sets;
  if (const auto text = platform::readFile(platform::joinPath(nativePath(folder), fileName))) {
    xmlBufferToPack(text->data(), text->size(), sets.out());
  }
  return sets;
}

}  // namespace

bool installDefaultSets(IOptionsMgr* manager) {
  const auto importer = queryInterface<IOptionsMgr5>(manager);
  prefs::PackPtr options;
  if (!importer || FAILED(manager->getOptions({}, options.out(), nullptr))) return false;

  const ErrorSilencer silence;
  const packs::LockedBytes stored(options);
  Pack missing = Pack::record();
  for (const auto& [kind, fileName] : kDefaultFiles) {
    // One remaining shared set is enough to leave a kind alone, so a deleted default does not come
    // back beside others. Once the last is gone, the next call adds the defaults again.
    if (stored.view()[option_key::kSharedSets][kind].count() > 0) continue;
    if (const Pack sets = readDefaults(fileName)) missing.putPack(kind, sets);
  }
  if (missing.view().count() > 0) importer->importSettingsSets(newPack(missing.bytes()), SetMergeMode::kKeep);
  return true;
}
