#include "base/language/language.h"
#include "base/util/scope_guard.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/pack/ref_pack.h"
#include "services/preferences/module_lists.h"
#include "services/preferences/preferences.h"
#include "services/utilities/identifiers.h"

using namespace module_list_key;
using prefs::PackPtr;

namespace {

/// Options that hold nothing but one asset handling set.
PackPtr optionsWithSet(const CXString& name, IPack* formats, bool addNewFormats, IPack* modulePreferences) {
  const auto orEmpty = [](IPack* list) { return packs::kind(list) == 0 ? newListPack() : PackPtr(list); };
  const PackPtr set = packs::record(option_key::kSetName, name, kAddNewFormats, int32_t{addNewFormats}, kFormats,
                                    orEmpty(formats), set_kind::kModulePreferences, orEmpty(modulePreferences));
  const PackPtr sets = newListPack();
  if (!set || FAILED(sets->listAppendPack(set))) return nullptr;
  return rpkClonePack(packs::record(option_key::kSharedSets, packs::record(set_kind::kAssetHandling, sets)));
}

PackPtr formatRecord(IFormatEntry* entry) {
  const auto details = queryInterface<IFormatEntry2>(entry);
  CXString name;
  CXString extensions;
  CXString macTypes;
  CLSID filter;
  int32_t index = 0;
  bool active = false;
  bool present = false;
  const bool read = details &&
                    (SUCCEEDED(entry->GetFormatName(uiuGetModuleDefaultLanguage(), &name)) ||
                     SUCCEEDED(entry->GetFormatName(kLanguageNone, &name))) &&
                    SUCCEEDED(entry->GetExtensions(&extensions)) && SUCCEEDED(entry->GetMacType(&macTypes)) &&
                    SUCCEEDED(entry->GetModuleClassID(&filter)) && SUCCEEDED(entry->GetFormatIndex(&index)) &&
                    SUCCEEDED(details->GetActiveFlag(&active)) && SUCCEEDED(details->HasFilter(&present));
  if (!read) return nullptr;
  const int32_t state = present ? kFormatHasFilter | (entry->HasSetup() == S_OK ? kFormatHasSetup : 0) : 0;
  return packs::record(kFormatName, name, kFormatExtensions, extensions, kFormatMacTypes, macTypes, kFormatActive,
                       int32_t{active}, kFormatIndex, index, option_key::kModuleID, guidToLowerCaseString(filter),
                       kFormatState, state);
}

/// The table of a filter manager that is set up with these values; empty on failure.
PackPtr formatTable(CPictaraSession* session, IPack* formats, bool addNewFormats, IPack* modulePreferences) {
  const CXString setName = guidToLowerCaseString(GUID::generate());
  const PackPtr options = optionsWithSet(setName, formats, addNewFormats, modulePreferences);
  if (!session || !options || !session->setTempOptionsPack(options)) return nullptr;
  const ScopeGuard restore([&] { session->resetOptionsPack(); });

  CAppEnv* environment = nullptr;
  int32_t count = 0;
  if (!session->getAppEnv(setName, &environment) || FAILED(environment->filterMgr->BuildFormatTable()) ||
      FAILED(environment->filterMgr->GetFormatCount(&count))) {
    return nullptr;
  }
  const PackPtr table = newListPack();
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IFormatEntry> entry;
    const PackPtr record =
        SUCCEEDED(environment->filterMgr->GetFormatEntry(index, entry.out())) ? formatRecord(entry) : nullptr;
    if (!record || FAILED(table->listAppendPack(record))) return nullptr;
  }
  return table;
}

}  // namespace

bool CPreferences::updateAssetFormatList(IPack* formats, bool addNewFormats, IPack* modulePreferences) {
  if (!formats) return fail(Error::kBadArgument);
  const PackPtr table = formatTable(session_.get(), formats, addNewFormats, modulePreferences);
  const auto bytes = packs::bytes(table);
  return table && SUCCEEDED(formats->setData(bytes.data(), static_cast<int32_t>(bytes.size())));
}

bool CPreferences::getAvailableAssetFormats(IPack* modulePreferences, IPack** formats) {
  const PackPtr table = formatTable(session_.get(), nullptr, true, modulePreferences);
  const PackPtr available = table ? newListPack() : nullptr;
  for (const PackPtr& format : prefs::items(table)) {
    const bool present = (prefs::number(format, kFormatState) & kFormatHasFilter) != 0;
    if (present && FAILED(available->listAppendPack(format))) return false;
  }
  return prefs::handOut(available, formats);
}
