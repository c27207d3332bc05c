// How a filter has other filters work on an asset.
#include "base/error/error.h"
#include "base/values/source_switch.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/plugins/filter_results.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/sdk/filter/filter_module.h"

namespace {

// `filter` is set last, so both members can be relied on only after readEntry has answered S_OK.
// An entry that is passed over may still have changed `index`.
struct ActiveFormat {
  CInterfacePtr<IFilter> filter;
  int32_t index = kNoFormat;
};

/// S_FALSE when the entry is switched off or belongs to another filter.
HRESULT readEntry(IFilterMgr* manager, int32_t position, const CLSID& wanted, ActiveFormat* format) {
  CInterfacePtr<IFormatEntry> entry;
  bool active = false;
  // E_FAIL ends the whole walk in callFormats, while S_FALSE only passes on to the next entry.
  if (FAILED(manager->GetFormatEntry(position, entry.out())) || FAILED(entry->IsActive(&active))) return E_FAIL;
  if (!active) return S_FALSE;

  CLSID id;
  if (FAILED(entry->GetModuleClassID(&id)) || FAILED(entry->GetFormatIndex(&format->index))) return E_FAIL;
  // An entry of the wanted filter that has no format number is passed over just like one of
  // another filter.
  if (id != wanted || format->index == kNoFormat) return S_FALSE;

  CInterfacePtr<IPlugInModule> module;
  if (FAILED(entry->GetFilterModule(module.out()))) return E_FAIL;
  format->filter = module.as<IFilter>();
  // The entry has matched by now, so a module without IFilter is a failure and not an entry to
  // skip.
  return toResult(format->filter != nullptr);
}

// Walks the manager's entries in their order and stops at the first failure. What earlier formats
// have put into the record or the asset stays there. True also when no entry matches, but false
// without a manager.
bool callFormats(IFilterMgr* manager, const CLSID& id, IAssetAccess* asset, FilterDirection direction,
                 IAssetInformation* record) {
  int32_t count = 0;
  if (!manager || FAILED(manager->GetFormatCount(&count))) return false;
  SourceSwitch source(record);
  const auto results = queryInterface<IFilterResults>(record);
  for (int32_t position = 0; position < count; ++position) {
    ActiveFormat format;
    const HRESULT found = readEntry(manager, position, id, &format);
    if (found == S_FALSE) continue;
    const auto fields = format.filter.as<IFieldSupport>();
    // `source` is tested only here, so a switch that cannot be used fails the call only when some
    // entry matches.
    if (FAILED(found) || !fields || !source) return false;
    source.set(id, fields);

    if (direction == FilterDirection::kRead) {
      const HRESULT result = format.filter->GetAssetInformation(asset, format.index, record);
      // Noted before the result is tested, so that the record learns of failed readings too.
      if (results) results->NoteFilter(id, fields, result);
      if (FAILED(result)) return false;
    } else if (const auto writer = format.filter.as<IFilter3>()) {
      if (FAILED(writer->WriteAssetInformation(record, format.index, asset))) return false;
    } else {
      // PutAssetInformation takes no format number, so one call stands for all formats. The return
      // keeps a filter without IFilter3 that has, say, two active formats from writing the same
      // record twice.
      return SUCCEEDED(format.filter->PutAssetInformation(record, asset));
    }
  }
  return true;
}

}  // namespace

HRESULT CFilterModule::CallAllFilters(IAssetAccess* asset, FilterDirection direction, IAssetInformation* record) {
  const ErrorSilencer silence;
  const bool reads = direction == FilterDirection::kRead;
  // The newer manager is preferred because it can leave out the generic reading. When its call
  // fails, that result stands, and the older interface is not tried.
  if (const auto manager = host<IFilterMgr3>()) {
    return toResult(SUCCEEDED(reads ? manager->GetAssetInformationNoGeneric(asset, record)
                                    : manager->WriteAssetInformation(record, asset)));
  }
  const auto manager = host<IFilterMgr>();
  if (!manager) return E_FAIL;
  return toResult(
      SUCCEEDED(reads ? manager->GetAssetInformation(asset, record) : manager->WriteAssetInformation(record, asset)));
}

HRESULT CFilterModule::CallFilter(const CLSID& filter, IAssetAccess* asset, FilterDirection direction,
                                  IAssetInformation* record) {
  const ErrorSilencer silence;
  try {
    // The manager may be null here; callFormats answers false for that, which becomes E_FAIL.
    return toResult(callFormats(host<IFilterMgr>(), filter, asset, direction, record));
  } catch (...) {
    // What one filter cannot read must not end the work of the filter that called it.
    return E_FAIL;
  }
}

HRESULT CFilterModule::CallIptcReader(IAssetAccess* asset, FilterDirection direction, IAssetInformation* record) {
  return CallFilter(CLSID_IptcReader, asset, direction, record);
}

HRESULT CFilterModule::CallCompoundDocumentFilter(IAssetAccess* asset, IPixmap** thumbnail) {
  const ErrorSilencer silence;
  const auto manager = host<IFilterMgr>();
  CInterfacePtr<IPlugInModule> module;
  if (!manager || FAILED(manager->GetModule(CLSID_OleDocReader, module.out()))) return E_FAIL;
  // The module may exist without this interface, so the pointer is tested before it is used.
  const auto documents = module.as<ICompoundDocumentFilter>();
  return toResult(documents && SUCCEEDED(documents->GetStoredThumbnail(asset, thumbnail)));
}
