// How the asset-store manager reaches assets: by the user's choice, by path, as a copy, over streams.
#include "access/assets/asset/asset_access.h"
#include "access/assets/asset/asset_obj.h"
#include "access/assets/asset/single_type_asset.h"
#include "access/assets/common/asset_error.h"
#include "access/assets/stores/asset_store_mgr.h"
#include "access/assets/stores/store_chooser.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/powerpoint_asset.h"

using namespace assets;

namespace {

/// Null unless the collection is just one file.
CInterfacePtr<IAssetAccess> onlyFileOf(IAssetAccessCollection* assets) {
  int32_t count = 0;
  CInterfacePtr<IAssetAccess> asset;
  // A count that cannot be read is treated like a wrong count, so BrowseAssets stops and hands out
  // the selection it has.
  if (!assets || FAILED(assets->GetCount(&count)) || count != 1 || FAILED(assets->GetItem(0, asset.out()))) {
    return nullptr;
  }
  // A lone container is turned down too, which keeps BrowseAssets from looking for stores that
  // would open it.
  return asset->IsContainer() ? nullptr : asset;
}

/// An archive may contain itself, and then there is no innermost one.
bool liesTooDeep(IAssetAccess* asset) {
  // Counts the steps outwards. An asset inside seven containers climbs seven times, finds no
  // eighth and passes; with eight or more the loop runs out and the answer is true. An archive
  // that contains itself never runs out of containers, so without this limit the climb would not
  // end.
  constexpr int kDeepest = 8;
  CInterfacePtr<IAssetAccess> current = asset;
  for (int depth = 0; depth < kDeepest; ++depth) {
    const auto inner = current.as<IAssetAccessInAsset>();
    CInterfacePtr<IAssetAccess> container;
    // The outermost asset has been reached, or it cannot say what contains it; either way the
    // nesting ends here.
    if (!inner || FAILED(inner->GetContainerAsset(container.out())) || !container) return false;
    current = container;
  }
  return true;
}

}  // namespace

// Works on copies from players(), so accepts may call into a store for as long as it likes without
// the lock being held.
template <class I, class Accepts>
StoreList CAssetStoreMgr::storesThat(Accepts accepts) {
  StoreList stores;
  for (const auto& [id, store] : players<IAssetStore>(ModuleRole::kStore)) {
    const auto face = queryInterface<I>(store.get());
    // Compared with S_OK and not tested with SUCCEEDED, because a store can refuse with S_FALSE,
    // which is a success code.
    if (face && accepts(face.get()) == S_OK) stores.push_back(store);
  }
  return stores;
}

bool CAssetStoreMgr::hasFileContainers() {
  return std::ranges::any_of(
      players<IAssetStoreInAsset>(ModuleRole::kStore), [](const Player<IAssetStoreInAsset>& store) {
        const auto extended = store.module.as<IAssetStoreInAsset2>();
        bool has = false;
        // A store with the newer interface speaks for itself, and a failing answer counts as no.
        // Of the stores without it, only the slide deck store is taken to have file containers.
        return extended ? SUCCEEDED(extended->HasFileContainers(&has)) && has : store.id == CLSID_SlideDeckStore;
      });
}

// Lets the user choose a store and an asset in it, then goes inwards step by step: as long as the
// asset reached is no container and some store can look inside it, that store offers what it
// holds. The last asset reached is handed out. A failure at any step, also one from the store
// chooser, becomes the result of the whole call.
HRESULT CAssetStoreMgr::GetAssetAccess2(uint32_t flags, const CXString& prompt, int32_t* option, IAssetAccess** asset) {
  // Done before any store is asked, so that the choice of stores, the first selection and every
  // step inwards work with the same reduced flags.
  if (hasFileContainers()) flags &= ~access_flag::kFolder;

  CInterfacePtr<IAssetStore> store;
  HRESULT result =
      ChooseAssetStore(storesThat<IAssetStore>([&](IAssetStore* s) { return s->CanChooseAsset(flags); }), store);
  if (FAILED(result)) return result;
  CInterfacePtr<IAssetAccess> reached;
  // Null both when the caller wants no option and when the store lacks IAssetStore2. In the second
  // case the caller's option is not written, so it should hold a sensible value beforehand.
  const auto extended = option ? store.as<IAssetStore2>() : nullptr;
  result = extended ? extended->ChooseAssetEx(flags, prompt, option, reached.out())
                    : store->ChooseAsset(flags, prompt, reached.out());

  while (SUCCEEDED(result) && reached && !reached->IsContainer()) {
    const StoreList candidates =
        storesThat<IAssetStoreInAsset>([&](IAssetStoreInAsset* s) { return s->CanChooseAssetInAsset(flags, reached); });
    // Nobody can look inside, so the asset reached is itself the answer. This is the usual way out
    // for an ordinary file.
    if (candidates.empty()) break;
    result = ChooseAssetStore(candidates, store);
    if (FAILED(result)) break;
    int32_t finished = 0;
    CInterfacePtr<IAssetAccess> inner;
    result = store.as<IAssetStoreInAsset>()->ChooseAssetInAsset(flags, prompt, reached, &finished, inner.out());
    // The store says that the selection ends with the outer asset, so that one is handed out and
    // not the inner one. This comes before the result is looked at.
    if (finished) return reached.handOut(asset);
    // Goes one level deeper. If the store failed, the loop condition ends the walk and the failure
    // is returned below.
    reached = inner;
  }
  return FAILED(result) ? result : reached.handOut(asset);
}

// The same descent as in GetAssetAccess2, but over selections, and it continues only while the
// selection is a single file. If the user picks three files, onlyFileOf gives null and the three
// are handed out as they are; if the user picks one archive, a store may offer its contents, which
// then replace the selection.
HRESULT CAssetStoreMgr::BrowseAssets(uint32_t flags, const CXString& prompt, IAssetAccessCollection** assets) {
  CInterfacePtr<IAssetStore> store;
  HRESULT result =
      ChooseAssetStore(storesThat<IAssetStore>([&](IAssetStore* s) { return s->CanBrowse(flags); }), store);
  if (FAILED(result)) return result;
  CInterfacePtr<IAssetAccessCollection> chosen;
  result = store->BrowseAssets(flags, prompt, chosen.out());

  while (SUCCEEDED(result)) {
    const auto file = onlyFileOf(chosen);
    if (!file) break;
    const StoreList candidates =
        storesThat<IAssetStoreInAsset>([&](IAssetStoreInAsset* s) { return s->CanBrowseInAsset(flags, file); });
    if (candidates.empty()) break;
    result = ChooseAssetStore(candidates, store);
    if (FAILED(result)) break;
    int32_t finished = 0;
    CInterfacePtr<IAssetAccessCollection> inner;
    result = store.as<IAssetStoreInAsset>()->BrowseAssetsInAsset(flags, prompt, file, &finished, inner.out());
    // The file itself was wanted, so the selection it came from is handed out instead of its
    // contents.
    if (finished) return chosen.handOut(assets);
    chosen = inner;
  }
  return FAILED(result) ? result : chosen.handOut(assets);
}

HRESULT CAssetStoreMgr::CreateFileAssetAccess(const CXString& path, IAssetAccess** asset) {
  CInterfacePtr<IPlugInModule> module;
  // GetModule does not look at roles, so paths keep working when the file store has been switched
  // off as a store.
  if (FAILED(GetModule(CLSID_WindowsFileStore, module.out()))) return E_FAIL;
  CInterfacePtr<IAssetAccess> file;
  HRESULT result = module.as<IAssetStore>()->CreateAssetAccess(IWinFileAssetAccess::kIID, 0, file.out());
  // If the path is refused, the new access is dropped and the store's error goes back to the
  // caller.
  if (SUCCEEDED(result)) result = file.as<IWinFileAssetAccess>()->SetPath(path);
  return FAILED(result) ? result : file.handOut(asset);
}

// The first store that can both create the temporary asset and fill it wins; failing stores are
// passed over.
HRESULT CAssetStoreMgr::CreateTemporaryCopy(IAssetAccess* source, const IID& iid, IAssetAccess** copy) {
  for (const auto& [id, store] : players<IAssetStore>(ModuleRole::kStore)) {
    CInterfacePtr<IAssetAccess> temporary;
    if (FAILED(store->CreateTemporaryAsset(source, iid, temporary.out())) || !temporary) continue;
    if (SUCCEEDED(temporary->CopyFrom(source))) return temporary.handOut(copy);
    // The temporary asset already exists although the copying failed, so it is removed before the
    // next store is tried.
    temporary->Delete();
  }
  return fail(AssetError::kNoAssetStore);
}

HRESULT CAssetStoreMgr::CreateStreamAssetAccess(const StreamAssetDescription& description, IAssetAccess** asset) {
  // A description without data gets an empty memory stream to write into. The description is
  // copied below because the caller's own must not change.
  const auto data = description.data ? CInterfacePtr(description.data) : newMemoryStream();
  if (!data) return fail(AccessError::kCannotCreate);
  StreamAssetDescription complete = description;
  complete.data = data;
  return makeObject<CAssetAccess>(complete).handOut(asset);
}

HRESULT CAssetStoreMgr::GetAssetParser(IAssetAccess* asset, IAssetParser** parser) {
  if (!asset) return fail(AccessError::kBadArgument);
  // A container brings its own parser, so the stores are asked only about single files.
  if (asset->IsContainer()) return asset->GetAssetParser(parser);
  if (liesTooDeep(asset)) return E_NOTIMPL;

  // One wrapper serves all the stores asked, so they share it instead of each working on the bare
  // asset.
  const auto wrapped = makeObject<CSingleTypeAsset>(asset);
  for (const Player<IAssetStoreInAsset>& store : players<IAssetStoreInAsset>(ModuleRole::kStore)) {
    CInterfacePtr<IAssetParser> found;
    const HRESULT result = callGuarded([&] { return store.module->GetAssetParserOfAsset(wrapped, found.out()); });
    // A store may succeed without giving a parser; that means it does not know the file, and the
    // next one is asked.
    if (SUCCEEDED(result) && found) return found.handOut(parser);
  }
  return E_NOTIMPL;
}

HRESULT CAssetStoreMgr::NewAsset(IAsset** asset) {
  // The lock covers the reading of options_, which Shutdown may release on another thread.
  const std::scoped_lock guard(*lock_);
  return makeObject<CAssetObj>(this, options_).handOut(asset);
}
