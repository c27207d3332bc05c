/*
 * Finds out which asset formats a session's filter manager offers under given settings. The
 * settings are wrapped in a temporary handling set, the filter manager builds its table while that
 * set is in force, and each entry is copied into a record. One public method writes the full table
 * back into the caller's list, the other hands out a new list of just the formats that have a
 * filter.
 */
#include "base/language/language.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/preferences/module_lists.h"
#include "services/preferences/preferences.h"
#include "services/utilities/identifiers.h"

using namespace module_list_key;
using prefs::PackPtr;

namespace {

PackPtr newHandlingSet(IPack* formats, bool addNewFormats, IPack* modulePreferences) {
  // A filter manager gets a list in both places even if the caller has none, as when
  // getAvailableAssetFormats passes null for the formats.
  const auto orEmpty = [](IPack* list) { return packs::kind(list) == 0 ? newListPack() : PackPtr(list); };
  // The generated GUID keeps the temporary set from sharing a name with one of the user's sets.
  return packs::record(option_key::kSetName, guidToLowerCaseString(GUID::generate()), kAddNewFormats,
                       int32_t{addNewFormats}, kFormats, orEmpty(formats), set_kind::kModulePreferences,
                       orEmpty(modulePreferences));
}

// All or nothing: if any property cannot be read the result is null, and formatTable then gives up
// the whole table.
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
  // The setup bit is set only together with the filter bit. HasSetup is compared with S_OK because
  // SUCCEEDED would also accept S_FALSE.
  const int32_t state = present ? kFormatHasFilter | (entry->HasSetup() == S_OK ? kFormatHasSetup : 0) : 0;
  return packs::record(kFormatName, name, kFormatExtensions, extensions, kFormatMacTypes, macTypes, kFormatActive,
                       int32_t{active}, kFormatIndex, index, option_key::kModuleID, guidToLowerCaseString(filter),
                       kFormatState, state);
}

/// The table of a filter manager that is set up with these values; empty on failure.
PackPtr formatTable(CPictaraSession* session, IPack* formats, bool addNewFormats, IPack* modulePreferences) {
  const PackPtr set = newHandlingSet(formats, addNewFormats, modulePreferences);
  const PackPtr table = newListPack();
  // Runs inside withHandlingSet, since the table has to be built under the temporary set. The
  // table must be built before its entries are counted.
  const auto fill = [&](const CAppEnv& environment) {
    int32_t count = 0;
    if (FAILED(environment.filterMgr->BuildFormatTable()) || FAILED(environment.filterMgr->GetFormatCount(&count))) {
      return false;
    }
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IFormatEntry> entry;
      const PackPtr record =
          SUCCEEDED(environment.filterMgr->GetFormatEntry(index, entry.out())) ? formatRecord(entry) : nullptr;
      // The first entry that fails ends the filling, so a list with gaps is not passed off as
      // complete.
      if (!record || FAILED(table->listAppendPack(record))) return false;
    }
    return true;
  };
  return session && set && session->withHandlingSet(set, fill) ? table : nullptr;
}

}  // namespace

bool CPreferences::updateAssetFormatList(IPack* formats, bool addNewFormats, IPack* modulePreferences) {
  if (!formats) return fail(Error::kBadArgument);
  const PackPtr table = formatTable(session_.get(), formats, addNewFormats, modulePreferences);
  const auto bytes = packs::bytes(table);
  // `formats` is both input and output. It is overwritten only once the new table is complete, so
  // a failure before that leaves the caller's list intact. Formats without a filter stay in it,
  // with state 0.
  return table && SUCCEEDED(formats->setData(bytes.data(), static_cast<int32_t>(bytes.size())));
}

bool CPreferences::getAvailableAssetFormats(IPack* modulePreferences, IPack** formats) {
  const PackPtr table = formatTable(session_.get(), nullptr, true, modulePreferences);
  const PackPtr available = table ? newListPack() : nullptr;
  for (const PackPtr& format : prefs::items(table)) {
    // Tests the one bit, so a format counts whether or not it also has a setup.
    const bool present = (prefs::number(format, kFormatState) & kFormatHasFilter) != 0;
    if (present && FAILED(available->listAppendPack(format))) return false;
  }
  return prefs::handOut(available, formats);
}
