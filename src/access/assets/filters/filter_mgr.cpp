/*
 * Starts and ends the filter manager, finds its plug-in modules and answers a peer's request for a
 * preview. The module list is made on first use, and the table and the callees of a walk are
 * derived from it, so all three are dropped together. A reload only sets a flag, which later calls
 * act on under the lock. Starting comes first, since modules are looked for only once there are
 * options.
 */
#include "access/assets/filters/filter_mgr.h"

#include "access/assets/asset/reference_pack.h"
#include "access/assets/common/asset_error.h"
#include "access/assets/remote/pixmap_server.h"
#include "access/assets/remote/protocol.h"
#include "access/assets/remote/served_files.h"
#include "interfaces/com/component_registry.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "platform/com/answer.h"

using namespace assets;

HRESULT CFilterMgr::start(IUnknown* host, IOptions* options, bool withStoredList) {
  const auto link = queryInterface<IManagerLink>(host);
  // The lock is swapped before the guard is taken. Swapped afterwards, the old mutex could be
  // destroyed while the guard still held it. A host without the link leaves the manager its own
  // lock.
  if (link && link->callLock() != lock_) lock_ = link->callLock();
  const std::scoped_lock guard(*lock_);
  host_.set(host);
  options_ = options;
  withStoredList_ = withStoredList;
  return S_OK;
}

HRESULT CFilterMgr::Shutdown() {
  const std::scoped_lock guard(*lock_);
  callees_.reset();
  table_.clear();
  modules_.clear();
  host_.set(nullptr);
  options_.release();
  return S_OK;
}

HRESULT CFilterMgr::ReloadModules() {
  // This takes no lock, so it does not wait for a call that holds it.
  reloadAsked_ = true;
  return S_OK;
}

void CFilterMgr::reloadIfAsked() {
  // The exchange clears the flag before the lists go, so a request that arrives during the
  // clearing stays set for the next call. Walks under way keep their own shared callees.
  if (!reloadAsked_.exchange(false)) return;
  callees_.reset();
  table_.clear();
  modules_.clear();
}

ModuleList& CFilterMgr::modules() {
  // An empty list counts as not yet made, so when no module is found the search runs again at the
  // next call.
  if (modules_.empty() && options_) modules_ = discoverModules(CATID_Filter, unknown(), options_);
  return modules_;
}

CInterfacePtr<IFilter> CFilterMgr::genericFilter() {
  const tModuleDesc* found = findModule(modules(), CLSID_AnyFileReader);
  return found ? found->module.as<IFilter>() : nullptr;
}

HRESULT CFilterMgr::GetModuleCount(int32_t* count) {
  const std::scoped_lock guard(*lock_);
  reloadIfAsked();
  return answer(count, static_cast<int32_t>(modules().size()));
}

HRESULT CFilterMgr::GetModuleClassID(int32_t index, CLSID* id) {
  const std::scoped_lock guard(*lock_);
  // The bounds check calls modules(), which fills modules_ before it is indexed.
  return index >= 0 && index < std::ssize(modules()) ? answer(id, modules_[index].id) : E_FAIL;
}

HRESULT CFilterMgr::GetModule(const CLSID& id, IPlugInModule** module) {
  const std::scoped_lock guard(*lock_);
  const tModuleDesc* found = findModule(modules(), id);
  if (!found) return fail(AssetError::kNoFilterModule);
  return found->module.handOut(module);
}

HRESULT CFilterMgr::GetModuleName(const CLSID& id, uint8_t language, CXString* name) {
  const std::scoped_lock guard(*lock_);
  CInterfacePtr<IPlugInModule> module;
  // GetModule takes the same lock again, which works because the mutex is recursive.
  return SUCCEEDED(GetModule(id, module.out())) ? module->GetName(language, name) : E_FAIL;
}

HRESULT assets::setUpGenericFilter(IFilterMgr* filters, bool* changed) {
  CInterfacePtr<IPlugInModule> module;
  if (FAILED(filters->GetModule(CLSID_AnyFileReader, module.out()))) return E_FAIL;
  const auto filter = module.as<IFilter>();
  // The index behind the last format stands for a new one.
  int32_t newFormat = 0;
  if (!filter || FAILED(filter->GetFormatCount(&newFormat))) return E_FAIL;
  // The answers are compared with S_OK because S_FALSE is a success code too. With three formats,
  // 0 to 2, the index asked about is 3. Having no setup at all is a success that leaves `changed`
  // alone.
  if (filter->HasFormatSetup(newFormat) != S_OK && module->HasSetup() != S_OK) return S_OK;
  return filter->FormatSetup(newFormat, changed);
}

HRESULT CFilterMgr::SetupGenericFilter() {
  bool changed = false;
  const HRESULT result = setUpGenericFilter(this, &changed);
  return SUCCEEDED(result) && changed ? UpdateFormatTable() : result;
}

HRESULT CFilterMgr::handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget*, IPack** reply,
                                  IMessageSink** newSink) {
  if (code == kMessagePeerGone) return kSinkClosed;
  if (code != message::kGetPreview || packs::get<GUID>(request, key::kPreviewInterface) != IPixmap::kIID) {
    return fail(AccessError::kBadArgument);
  }

  const auto host = host_.get();
  const auto rights = host.as<IManagerLink>();
  const auto asset = reference_pack::loadAsset(host.as<IAssetStoreMgr>(), packs::getPack(request, key::kReference));
  // The lambda copies both pointers, because it is moved into the server and outlives this call.
  // It refuses when either is null.
  AssetRight right(
      [=](IUserInfo* viewer) { return rights && asset && rights->checkUse(viewer, asset, AssetUse::kView); });
  const ServedFiles files(rights, user, AssetUse::kView);
  CInterfacePtr<IAssetAccess> access;
  CInterfacePtr<IPixmap> preview;
  // The right is tested first, so nothing of the asset is opened for a user who may not view it.
  if (!right.isHeldBy(user) || FAILED(asset->GetAssetAccess(0, access.out())) ||
      FAILED(GetAssetObjectNoGeneric(access, IPixmap::kIID, 0, 0, preview.outVoid(), nullptr))) {
    return E_FAIL;
  }
  return CPixmapServer::serve(preview, reply, newSink, std::move(right), rights);
}
