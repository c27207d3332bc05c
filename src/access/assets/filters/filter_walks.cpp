// Running the filters over an asset. Every active format's filter sees every asset, and only a cancel ends a walk.
#include "access/assets/asset/multi_type_asset.h"
#include "access/assets/common/asset_error.h"
#include "access/assets/filters/filter_mgr.h"
#include "base/error/error_state.h"
#include "base/values/source_switch.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/plugins/plug_in_ids.h"

using namespace assets;

namespace {

/// Keeps the count of a walk. A filter's error is dropped, since it may only mean that the file is not its own.
class Walk {
 public:
  Walk() : earlier_(SavedError::take()) {}
  Walk(const Walk&) = delete;
  Walk& operator=(const Walk&) = delete;
  ~Walk() { earlier_.restore(); }

  template <class Call>
  void attempt(Call call) {
    if (cancelled_) return;
    const ErrorKeeper keep;
    const HRESULT result = callGuarded(call);
    cancelled_ = isPendingError(Error::kUserCancel);
    if (cancelled_) return;
    uerIgnoreError();
    anySucceeded_ |= SUCCEEDED(result);
    anyFailed_ |= FAILED(result) && result != E_NOTIMPL;
  }

  bool anySucceeded() const { return anySucceeded_; }
  bool anyFailed() const { return anyFailed_; }

  HRESULT result() const {
    if (cancelled_) return E_ABORT;
    if (!anySucceeded_) return fail(AssetError::kNoFilterSucceeded);
    return S_OK;
  }

  bool wasCancelled() const { return cancelled_; }

 private:
  const SavedError earlier_;
  bool cancelled_ = earlier_.code() == static_cast<int32_t>(Error::kUserCancel);
  bool anySucceeded_ = false;
  bool anyFailed_ = false;
};

/// The record knows the filter as the source of its values while `call` runs.
template <class Call>
HRESULT callAsSource(const CLSID& module, IFilter* filter, IAssetInformation* record, Call call) {
  const auto fields = queryInterface<IFieldSupport>(filter);
  if (!fields) return E_NOTIMPL;
  SourceSwitch source(record);
  if (!source) return E_NOINTERFACE;
  source.set(module, fields);
  return call();
}

HRESULT readWith(const CLSID& module, IFilter* filter, int32_t format, IAssetAccess* asset, IAssetInformation* record) {
  return callAsSource(module, filter, record, [&] { return filter->GetAssetInformation(asset, format, record); });
}

HRESULT writeWith(const CLSID& module, IFilter* filter, int32_t format, IAssetInformation* record,
                  IAssetAccess* asset) {
  return callAsSource(module, filter, record, [&] {
    const auto writer = queryInterface<IFilter3>(filter);
    return writer ? writer->WriteAssetInformation(record, format, asset) : filter->PutAssetInformation(record, asset);
  });
}

}  // namespace

/// A filter may take long, and may change the table while it runs.
CFilterMgr::Callees CFilterMgr::callees() {
  const std::scoped_lock guard(*lock_);
  reloadIfAsked();
  Callees callees;
  for (const auto& entry : table()) {
    if (entry->isUsable()) callees.formats.push_back({entry->format().module, entry->filter(), entry->formatIndex()});
  }
  callees.generic = genericFilter();
  callees.options = options_;
  return callees;
}

bool CFilterMgr::Callees::catalogUnknownFormats() const {
  int32_t wanted = 0;
  return options && SUCCEEDED(options->getOptionIntegerValue(option_id::kCatalogUnknownFormats, &wanted)) && wanted;
}

CInterfacePtr<IAssetAccess> CFilterMgr::wrap(IAssetAccess* asset, IAssetAccess* source) const {
  return makeObject<CMultiTypeAsset>(asset, source, host_.get().as<IAssetStoreMgr>());
}

HRESULT CFilterMgr::read(IAssetAccess* asset, IAssetAccess* source, IAssetInformation* record, Generic generic) {
  if (!asset || !record) return fail(AccessError::kBadArgument);
  const Callees called = callees();
  const auto wrapped = wrap(asset, source);
  Walk walk;
  for (const auto& [module, filter, format] : called.formats) {
    walk.attempt([&] { return readWith(module, filter, format, wrapped, record); });
  }
  if (generic == Generic::kIncluded && (walk.anySucceeded() || called.catalogUnknownFormats())) {
    walk.attempt([&] { return readWith(CLSID_AnyFileReader, called.generic, kNoFormat, wrapped, record); });
  }
  return walk.result();
}

HRESULT CFilterMgr::ObjectRequest::askFilter(IFilter* filter, IAssetAccess* asset, int32_t format) const {
  return filter ? filter->GetAssetObject(asset, format, iid, width, height, object) : E_NOTIMPL;
}

HRESULT CFilterMgr::makeAssetObject(IAssetAccess* asset, const ObjectRequest& request, IAssetAccess** cache,
                                    Generic generic) {
  if (!asset || !request.object) return fail(AccessError::kBadArgument);
  const Callees called = callees();
  *request.object = nullptr;
  const auto wrapped = cache && *cache ? CInterfacePtr(*cache) : wrap(asset, asset);
  if (cache && !*cache) wrapped.handOut(cache);

  Walk walk;
  for (const auto& [module, filter, format] : called.formats) {
    walk.attempt([&] { return request.askFilter(filter, wrapped, format); });
    if (walk.anySucceeded()) return S_OK;
  }
  if (generic == Generic::kIncluded && called.catalogUnknownFormats()) {
    walk.attempt([&] { return request.askFilter(called.generic, wrapped, kNoFormat); });
  }
  // A server's preview is a small picture.
  if (!walk.anySucceeded() && request.iid == IPixmap::kIID && request.width != kEveryPixel) {
    if (const auto remote = queryInterface<IRemoteAssetAccess>(asset)) {
      walk.attempt([&] { return remote->GetRemotePreview(request.iid, request.object); });
    }
  }
  return walk.result();
}

HRESULT CFilterMgr::WriteAssetInformation(IAssetInformation* record, IAssetAccess* asset) {
  if (!asset || !record) return fail(AccessError::kBadArgument);
  Walk walk;
  for (const auto& [module, filter, format] : callees().formats) {
    walk.attempt([&] { return writeWith(module, filter, format, record, asset); });
  }
  // That no filter has anything to write is no failure.
  return walk.wasCancelled() || walk.anyFailed() ? walk.result() : S_OK;
}
