/*
 * Keeps the list of asset-store modules, with the roles each may play, and hands modules out by
 * class or index. Initialize3 stores the collaborators and fills the list through discover; later
 * calls reach it through modules(), which fills it again after a reload request or while it is
 * still empty. An InactiveModules, read from the options' handling set, decides the first roles,
 * and SetModuleRole can change them until the list is next rebuilt. The list is used with lock_
 * held, because pointers into it last only until it is cleared.
 */
#include "access/assets/stores/asset_store_mgr.h"

#include "access/assets/common/asset_error.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/com/component_registry.h"
#include "platform/com/answer.h"
#include "services/options/options_wrapper.h"
#include "services/options/well_known_options.h"

using namespace assets;

namespace {

/// The OPI and the DCS converter, which are stores only for the sake of converting.
constexpr CLSID kConvertingStores[] = {"FCD43330-CD7C-11D2-8FA2-0000C0E166DC"_guid,
                                       "5B9E8EC0-CCC7-11D2-8FA0-0000C0E166DC"_guid};

/// What a handling set has switched off.
class InactiveModules {
 public:
  /// Nothing when the set cannot be read.
  static std::optional<InactiveModules> of(IOptions* options) {
    // Nullopt and an empty InactiveModules differ: with nullopt discover gives up and leaves the
    // list as it was, while an empty one leaves every role on.
    const auto wrapper = queryInterface<COptionsWrapper>(options);
    CXString set;
    if (!wrapper || FAILED(wrapper->getAssetHandlingSet(&set))) return std::nullopt;
    InactiveModules inactive;
    if (set.isEmpty()) return inactive;

    const auto listed = wrapper->source().modules(set);
    if (!listed) return std::nullopt;
    inactive.stores_ = well_known_options::inactiveModules({listed->storages, {}, {}});
    inactive.listed_ = *listed;
    return inactive;
  }

  // The order counts, since the store role is worked out from the other two. Take a module of
  // kConvertingStores whose processor entry is inactive: isProcessor becomes false, so
  // offAsConverter is true and isStore is false, even if the set's storages never mention it. A
  // module that offers IAssetMetadata ignores the list of inactive stores, and loses its store
  // role only together with its bridge role.
  void assignRoles(tModuleDesc& module) const {
    module.isProcessor = !isOff(listed_.processors, module.id);
    module.isBridge = !isOff(listed_.bridges, module.id);
    const bool offAsStore = std::ranges::count(stores_, module.id) != 0 && !module.module.as<IAssetMetadata>();
    const bool offAsConverter = !module.isProcessor && std::ranges::count(kConvertingStores, module.id) != 0;
    module.isStore = module.isBridge && !offAsStore && !offAsConverter;
  }

 private:
  // A module the set does not list counts as on; it takes an entry with the same id that is not
  // active to switch it off.
  static bool isOff(const std::vector<HandlingSetModules::Entry>& entries, const CLSID& id) {
    return std::ranges::any_of(entries, [&](const auto& entry) { return entry.id == id && !entry.active; });
  }

  std::vector<CLSID> stores_;
  HandlingSetModules listed_;
};

}  // namespace

// Callers that ask with the SDK's identifier get the same interface as those that ask for
// IAssetStoreMgr.
void* CAssetStoreMgr::findInterface(const IID& iid) {
  return ComObject::findInterface(iid == IID_IAssetStoreMgrSDK ? IAssetStoreMgr::kIID : iid);
}

// The filter manager is asked first and the host only if that fails, so the host's result is the
// one a caller sees when neither has the interface.
HRESULT CAssetStoreMgr::forwardQuery(const IID& iid, void** object) {
  return SUCCEEDED(assets::forwardQuery(filters_, iid, object)) ? S_OK : assets::forwardQuery(host_, iid, object);
}

HRESULT CAssetStoreMgr::Initialize3(IFilterMgr* filters, IOptions* options, IConnectionManager* connections,
                                    IUserInfo* user) {
  const std::scoped_lock guard(*lock_);
  filters_.set(filters);
  options_ = options;
  servers_.use(connections, user);
  discover();
  return S_OK;
}

HRESULT CAssetStoreMgr::Shutdown() {
  const std::scoped_lock guard(*lock_);
  options_.release();
  modules_.clear();
  filters_.set(nullptr);
  host_.set(nullptr);
  servers_.use(nullptr, nullptr);
  return S_OK;
}

HRESULT CAssetStoreMgr::GetUserInfo(IUserInfo** user) {
  const std::scoped_lock guard(*lock_);
  return CInterfacePtr(servers_.user()).handOut(user);
}

HRESULT CAssetStoreMgr::SetHost(IAssetHost* host) {
  host_.set(host);
  return S_OK;
}

void CAssetStoreMgr::discover() {
  // A module may ask for others while it is initialised.
  if (discovering_) return;
  // The recursive lock lets the same thread come back in here, so it is this flag, not the lock,
  // that ends the recursion. A nested caller sees the list as it stood before this discovery.
  const ScopedValue busy(discovering_, true);
  const auto inactive = InactiveModules::of(options_);
  if (!inactive) return;
  modules_ = discoverModules(CATID_AssetStore, unknown(), options_);
  for (tModuleDesc& module : modules_) inactive->assignRoles(module);
}

ModuleList& CAssetStoreMgr::modules() {
  // The exchange takes the request back in the same step, so one request clears the list once, and
  // a request made during the rebuilding is kept for the next call.
  if (reloadAsked_.exchange(false)) modules_.clear();
  if (modules_.empty()) discover();
  return modules_;
}

// Only leaves a note, without waiting for the lock; the list is rebuilt by the next call that goes
// through modules().
HRESULT CAssetStoreMgr::ReloadModules() {
  reloadAsked_ = true;
  return S_OK;
}

std::vector<CInterfacePtr<IAssetStore>> CAssetStoreMgr::activeStores() {
  std::vector<CInterfacePtr<IAssetStore>> stores;
  for (Player<IAssetStore>& player : players<IAssetStore>(ModuleRole::kStore)) {
    stores.push_back(std::move(player.module));
  }
  return stores;
}

HRESULT CAssetStoreMgr::GetModuleCount(int32_t* count) {
  const std::scoped_lock guard(*lock_);
  return answer(count, static_cast<int32_t>(modules().size()));
}

HRESULT CAssetStoreMgr::GetModuleClassID(int32_t index, CLSID* id) {
  const std::scoped_lock guard(*lock_);
  // modules() comes first in the condition, so modules_ is up to date when it is indexed. With
  // three modules the indexes 0 to 2 are answered, and -1 or 3 gives E_FAIL.
  return index >= 0 && index < std::ssize(modules()) ? answer(id, modules_[index].id) : E_FAIL;
}

HRESULT CAssetStoreMgr::GetModule(const CLSID& id, IPlugInModule** module) {
  const std::scoped_lock guard(*lock_);
  const tModuleDesc* found = findModule(modules(), id);
  if (!found) return fail(AssetError::kNoAssetStore);
  return found->module.handOut(module);
}

HRESULT CAssetStoreMgr::IsModuleActive(const CLSID& id, bool* active) {
  const std::scoped_lock guard(*lock_);
  const tModuleDesc* found = findModule(modules(), id);
  // Wants all three roles at once, and an unknown module is simply not active. To ask about one
  // role, use GetModuleRole.
  return answer(active, found && found->isStore && found->isProcessor && found->isBridge);
}

HRESULT CAssetStoreMgr::GetModuleRole(const CLSID& id, ModuleRole role, bool* active) {
  const std::scoped_lock guard(*lock_);
  // A module that is not listed is answered with the flags of a fresh tModuleDesc rather than with
  // an error.
  tModuleDesc unlisted;
  tModuleDesc* found = findModule(modules(), id);
  const bool* flag = (found ? *found : unlisted).flagOf(role);
  if (!flag) return fail(AccessError::kBadArgument);
  return answer(active, *flag);
}

HRESULT CAssetStoreMgr::SetModuleRole(const CLSID& id, ModuleRole role, bool active) {
  const std::scoped_lock guard(*lock_);
  tModuleDesc* found = findModule(modules(), id);
  // Unknown modules are passed over with S_OK. A role that flagOf does not know is reported, but
  // the call still answers S_OK.
  if (!found) return S_OK;
  if (bool* flag = found->flagOf(role)) return answer(flag, active);
  reportError(AccessError::kBadArgument);
  return S_OK;
}
