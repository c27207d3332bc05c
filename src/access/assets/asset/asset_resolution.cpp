// From an open asset to its references, and back.
#include "access/assets/asset/asset_obj.h"
#include "access/assets/common/asset_error.h"
#include "access/assets/common/manager_link.h"
#include "base/error/error_state.h"
#include "base/language/language.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/plugins/plug_in_module.h"
#include "interfaces/users/permission_names.h"
#include "services/options/options_wrapper.h"

namespace {

/// Answered by the assets of a versioning repository.
constexpr IID kVersionedAsset = "6D525631-592F-11D3-9F1A-0080AD783050"_guid;
constexpr int32_t kUnsupportedComparison = 2;
// Ends a chain of containers that would otherwise never stop, such as one that leads back to
// itself. Level 64 is still stored, and a further one fails.
constexpr size_t kDeepestNesting = 64;

bool isVersioned(IAssetAccess* access) {
  CInterfacePtr<IUnknown> versions;
  return SUCCEEDED(access->QueryInterface(kVersionedAsset, versions.outVoid()));
}

// Asks the store through the most specific interface that it has. Only IAssetStoreInAsset can name
// a container, so with other stores the asset counts as outermost.
CInterfacePtr<IAssetRef> makeReference(IAssetStore* store, IAssetAccess* access, bool mayAskServers,
                                       CInterfacePtr<IAssetAccess>& container) {
  CInterfacePtr<IAssetRef> reference;
  HRESULT result = S_OK;
  if (const auto inAsset = queryInterface<IAssetStoreInAsset>(store)) {
    result = inAsset->CreateAssetRefInAsset(access, reference.out(), container.out());
  } else if (const auto extended = queryInterface<IAssetStore3>(store)) {
    result = extended->CreateAssetRefEx(access, mayAskServers, reference.out());
  } else {
    result = store->CreateAssetRef(access, reference.out());
  }
  if (SUCCEEDED(result)) return reference;
  // A container left from a failed call would make referencesOf stop before the other stores are
  // asked.
  container.release();
  return nullptr;
}

}  // namespace

bool CAssetObj::isStoreOn(const CLSID& id) const {
  bool on = false;
  const auto roles = stores_.as<IAssetStoreMgr7>();
  // A manager that knows roles is asked about the store role in particular, an older one only
  // whether the module is active. A failed question counts as switched off.
  return SUCCEEDED(roles ? roles->GetModuleRole(id, ModuleRole::kStore, &on) : stores_->IsModuleActive(id, &on)) && on;
}

bool CAssetObj::isStoreOn(IAssetRef* reference) const {
  CLSID id;
  return SUCCEEDED(reference->GetStoreClassID(&id)) && isStoreOn(id);
}

CAssetObj::Level CAssetObj::referencesOf(IAssetAccess* access, bool mayAskServers,
                                         CInterfacePtr<IAssetAccess>& container) const {
  Level level;
  const auto manager = stores_.as<IManagerLink>();
  for (const auto& store : manager ? manager->activeStores() : std::vector<CInterfacePtr<IAssetStore>>()) {
    // S_FALSE would also pass as success, so the answer is compared with S_OK.
    if (store->CanCreateAssetRef() != S_OK) continue;
    if (auto reference = makeReference(store, access, mayAskServers, container)) level.push_back(std::move(reference));
    // The next level continues from this one container, and a further store could overwrite it.
    if (container) break;
  }
  return level;
}

HRESULT CAssetObj::SetFromAssetAccess2(IAssetAccess* access, bool mayAskServers) {
  if (!access) return fail(AccessError::kBadArgument);
  // Keeps the open asset, so GetAssetAccess can hand it out without resolving the new references.
  resolved_ = access;
  levels_.clear();
  pack_.release();
  for (auto current = resolved_; current;) {
    CInterfacePtr<IAssetAccess> container;
    Level level = referencesOf(current, mayAskServers, container);
    if (level.empty() || levels_.size() == kDeepestNesting) return fail(AssetError::kNoAssetStore);
    // The walk goes from the asset outwards, so each container is put in front. For a picture in
    // an archive, the picture's level is stored first and the archive's then becomes level 0,
    // where resolveLevels begins.
    levels_.insert(levels_.begin(), std::move(level));
    current = container;
  }
  return S_OK;
}

bool CAssetObj::mayTransfer() const {
  const auto options = options_.as<COptionsWrapper>();
  // The permission matters only for an asset that came from a record. Without a record or an
  // options wrapper, transfer is allowed.
  return !record_ || !options || options->source().hasPermission(record_, permission::kTransferAssets);
}

// Works in two passes. References with IAssetRef2 are only prepared, and one failure there gives
// up the level. The others are then resolved in order, and the first that opens wins.
CInterfacePtr<IAssetAccess> CAssetObj::resolveLevel(const Level& level, uint32_t flags, IAssetAccess* container) const {
  for (const auto& reference : level) {
    const auto early = reference.as<IAssetRef2>();
    if (early && isStoreOn(reference) && FAILED(early->PrepareResolve(flags, container))) return nullptr;
  }
  SavedError firstError;
  for (const auto& reference : level) {
    if (reference.as<IAssetRef2>() || !isStoreOn(reference)) continue;
    CInterfacePtr<IAssetAccess> access;
    if (SUCCEEDED(reference->Resolve(flags, container, access.out())) && access) return access;
    // A cancelled question must not lead to the next alternative, which might ask again. The error
    // stays pending, so GetAssetAccess won't try the server either.
    if (isPendingError(Error::kUserCancel)) return nullptr;
    // Put aside, since the next alternative may work.
    const SavedError error = SavedError::take();
    // If all alternatives fail, the error of the first is the one reported.
    if (!firstError) firstError = error;
  }
  firstError.restore();
  return nullptr;
}

void CAssetObj::reportUnresolved(const Level& level) const {
  // A switched-off store is the most useful explanation, so it is looked for first. If its name
  // can't be found, the message depends on whether the level has references.
  const auto switchedOff = std::ranges::find_if(level, [&](IAssetRef* reference) { return !isStoreOn(reference); });
  CLSID id;
  CXString name;
  if (switchedOff != level.end() && SUCCEEDED((*switchedOff)->GetStoreClassID(&id))) {
    if (const auto module = storeOf(id).as<IPlugInModule>()) module->GetName(uiuGetModuleDefaultLanguage(), &name);
  }
  if (!name.isEmpty()) {
    reportError(AssetError::kStoreSwitchedOff, name);
  } else if (level.empty()) {
    // A level is empty when readReference had to leave out all its references because their stores
    // are absent.
    reportError(AssetError::kNoReference);
  } else {
    reportError(Error::kFileNotFound);
  }
}

CInterfacePtr<IAssetAccess> CAssetObj::resolveLevels(uint32_t flags, bool mayTransfer) const {
  if (levels_.empty()) reportError(AssetError::kNoReference);
  CInterfacePtr<IAssetAccess> access;
  for (const Level& level : levels_) {
    // Each level is opened inside the asset of the level before, and level 0 starts without a
    // container.
    access = resolveLevel(level, flags, access);
    if (!access) {
      reportUnresolved(level);
      return nullptr;
    }
    // Checked at each level, because the versioned asset may be a container around the wanted one.
    if (!mayTransfer && isVersioned(access)) {
      reportError(AccessError::kNotAllowed, permission::kTransferAssets);
      return nullptr;
    }
  }
  return access;
}

CInterfacePtr<IAssetAccess> CAssetObj::fetchFromServer() const {
  const auto remote = stores_.as<IRemoteModule5>();
  // The stored pack is preferred, since a rebuilt one lacks the references that readReference left
  // out. Rebuilding serves references that were set or added here.
  const auto pack = pack_ ? pack_ : buildPack();
  CInterfacePtr<IAssetAccess> access;
  return remote && pack && SUCCEEDED(remote->GetRemoteAssetAccess(pack, access.out())) ? access : nullptr;
}

HRESULT CAssetObj::GetAssetAccess(uint32_t flags, IAssetAccess** access) {
  if (resolved_) return resolved_.handOut(access);

  const bool transferAllowed = mayTransfer();
  {
    // Nothing is shown while a server may still deliver.
    const ErrorKeeper keep;
    // The stores get only the flag for asking the user. Whether to transfer is decided below, so
    // flags with nothing but kMayTransfer reach them as 0.
    resolved_ = resolveLevels(flags & resolve_flag::kMayAskUser, transferAllowed);
    // The server is the last resort: local resolution failed, the caller and the permission allow
    // a transfer, and the user didn't cancel.
    if (!resolved_ && transferAllowed && (flags & resolve_flag::kMayTransfer) && !isPendingError(Error::kUserCancel)) {
      resolved_ = fetchFromServer();
      // The asset has arrived after all, so the error of the local attempt no longer counts.
      if (resolved_) uerIgnoreError();
    }
  }
  // Comes after the block, when the ErrorKeeper is gone.
  if (!resolved_) assets::raisePendingError();
  return resolved_.handOut(access);
}

HRESULT CAssetObj::GetAccessOnServer(IAssetAccess** access) {
  if (!mayTransfer()) return fail(AccessError::kNotAllowed, permission::kTransferAssets);
  const auto found = fetchFromServer();
  if (found || !isPendingError(AccessError::kNotAllowed)) return found.handOut(access);
  uerIgnoreError();
  // A refusal by the server becomes S_FALSE with no error pending, so callers can tell it from a
  // failure. A missing local permission fails above instead.
  return S_FALSE;
}

HRESULT CAssetObj::IsSameAsset(IAsset* other, int32_t mode, bool* same) {
  if (mode == kUnsupportedComparison) return E_NOTIMPL;
  if (!other) return fail(AccessError::kBadArgument);
  CInterfacePtr<IAssetAccess> theirs;
  CInterfacePtr<IAssetAccess> ours;
  // Flags of 0 mean that neither asset may ask the user or be transferred for a mere comparison.
  // If either can't be opened that way, the answer is a failure and not "different".
  if (FAILED(other->GetAssetAccess(0, theirs.out())) || FAILED(GetAssetAccess(0, ours.out()))) return E_FAIL;
  return theirs->IsSameAsset(ours, same);
}
