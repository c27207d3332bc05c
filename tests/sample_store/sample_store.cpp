/*
 * Supplies small COM modules that tests plug into the asset-store manager: a store that presents a
 * file's bytes as one inner asset, and a bridge that works on metadata and conversions. Initialize
 * keeps the manager that the host offers, and the store calls back into it to make file and stream
 * accesses, so it has to run before anything is chosen or browsed. Choosing a member notes its
 * container in a map, which a later request for a reference reads. A reference leads back to the
 * member by having the store choose again. The class table at the end ties the classes to their
 * class IDs.
 */
#include "tests/sample_store/sample_store.h"

#include <map>

#include "base/com/module.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/com/component_registry.h"
#include "interfaces/plugins/plug_in_module.h"

namespace {

// The role interfaces are parameters, so that a module names just what it adds to IPlugInModule
// and gets the plug-in part from here.
template <class... Roles>
class SampleModule : public ComObject<IPlugInModule, Roles...> {
 public:
  HRESULT Initialize(IUnknown* host, IOptions*) override {
    stores_ = queryInterface<IAssetStoreMgr>(host);
    return S_OK;
  }
  HRESULT GetName(uint8_t, CXString*) override { return S_OK; }
  HRESULT GetFlags(uint32_t*) override { return E_NOTIMPL; }
  HRESULT ShowAbout() override { return E_NOTIMPL; }
  // S_FALSE is a success code, so this answers "no" where E_NOTIMPL would report a failure.
  HRESULT HasSetup() override { return S_FALSE; }
  HRESULT Setup(bool*) override { return E_NOTIMPL; }

 protected:
  // Set by Initialize and used without a check by ChooseAsset and ChooseAssetInAsset.
  CInterfacePtr<IAssetStoreMgr> stores_;
};

// A collection of exactly one asset, which its maker fills in before handing the collection out.
class OneAsset final : public ComObject<IAssetAccessCollection> {
 public:
  HRESULT GetCount(int32_t* count) override {
    *count = 1;
    return S_OK;
  }
  // The index is ignored, so every index gives the same asset.
  HRESULT GetItem(int32_t, IAssetAccess** item) override { return asset.handOut(item); }

  // Public so that the browse methods can have it filled in place through out().
  CInterfacePtr<IAssetAccess> asset;
};

// Carries no data about the member. A container has just one, so the store and the container
// passed to Resolve are enough to find it again.
class MemberRef final : public ComObject<IAssetRef> {
 public:
  explicit MemberRef(IAssetStoreInAsset* store) : store_(store) {}

  HRESULT GetStoreClassID(CLSID* store) override {
    *store = CLSID_SampleStore;
    return S_OK;
  }
  // Success with nothing written, and LoadFromPack reads nothing in turn: a reference that was
  // loaded resolves just like the one that was saved.
  HRESULT SaveToPack(IDataStream*) override { return S_OK; }
  HRESULT LoadFromPack(IDataStream*) override { return S_OK; }
  HRESULT GetDisplayName(CXString*, CXString*) override { return E_NOTIMPL; }
  // The empty prompt and the null pointer are allowed here because ChooseAssetInAsset looks at
  // neither.
  HRESULT Resolve(uint32_t, IAssetAccess* container, IAssetAccess** asset) override {
    return store_->ChooseAssetInAsset(0, {}, container, nullptr, asset);
  }

 private:
  const CInterfacePtr<IAssetStoreInAsset> store_;
};

// Browsing is built on choosing, both for paths and inside containers, so either way leads to the
// same kind of asset.
class SampleStore final : public SampleModule<IAssetStore, IAssetStoreInAsset, IRemoteHandler, IRemoteHandler2> {
 public:
  HRESULT CanChooseAsset(uint32_t) override { return S_OK; }
  HRESULT ChooseAsset(uint32_t, const CXString& path, IAssetAccess** asset) override {
    return stores_->CreateFileAssetAccess(path, asset);
  }
  HRESULT CanBrowse(uint32_t) override { return S_OK; }
  // The collection is handed out only once its asset is there; whatever made the choice fail, the
  // caller sees E_FAIL.
  HRESULT BrowseAssets(uint32_t, const CXString& path, IAssetAccessCollection** assets) override {
    const auto one = makeObject<OneAsset>();
    return SUCCEEDED(ChooseAsset(0, path, one->asset.out())) ? one.handOut(assets) : E_FAIL;
  }

  // An asset counts as a container if it offers the file interface. For others the answer is
  // S_FALSE, a "no" without an error, which ends the descent there.
  HRESULT CanChooseAssetInAsset(uint32_t, IAssetAccess* container) override {
    return queryInterface<IWinFileAssetAccess>(container) ? S_OK : S_FALSE;
  }
  HRESULT ChooseAssetInAsset(uint32_t, const CXString&, IAssetAccess* file, int32_t*, IAssetAccess** asset) override {
    CInterfacePtr<IDataStream> data;
    // The order matters: the member is made over the stream, so the file has to be opened first,
    // and || leaves out the second call if that fails.
    if (FAILED(file->OpenDataStream(StreamMode::kRead, data.out())) ||
        FAILED(stores_->CreateStreamAssetAccess({.name = u"member", .data = data}, asset))) {
      return E_FAIL;
    }
    // Noted for CreateAssetRefInAsset, which gets just the member and has to name its container.
    // An address that is already in the map takes the new container.
    containers_[*asset] = file;
    return S_OK;
  }
  HRESULT CanBrowseInAsset(uint32_t, IAssetAccess* container) override { return CanChooseAssetInAsset(0, container); }
  HRESULT BrowseAssetsInAsset(uint32_t, const CXString&, IAssetAccess* file, int32_t*,
                              IAssetAccessCollection** assets) override {
    const auto one = makeObject<OneAsset>();
    return SUCCEEDED(ChooseAssetInAsset(0, {}, file, nullptr, one->asset.out())) ? one.handOut(assets) : E_FAIL;
  }
  // Throws where a result code is expected. AStoreThatThrowsIsPassedOver relies on this to see
  // that the manager survives it.
  HRESULT GetAssetParserOfAsset(IAssetAccess*, IAssetParser**) override { throw std::runtime_error("a faulty store"); }

  HRESULT CanCreateAssetRef() override { return S_OK; }
  HRESULT CreateAssetRefInAsset(IAssetAccess* asset, IAssetRef** reference, IAssetAccess** container) override {
    // Files are refused, as are assets that ChooseAssetInAsset did not note. The test with
    // contains() has to precede the [] below, which would add an empty entry for an unknown asset.
    if (queryInterface<IWinFileAssetAccess>(asset) || !containers_.contains(asset)) return E_NOTIMPL;
    containers_[asset].handOut(container);
    return NewAssetRef(nullptr, reference);
  }
  // The stream can be ignored, since SaveToPack puts nothing into it.
  HRESULT NewAssetRef(IDataStream*, IAssetRef** reference) override {
    return makeObject<MemberRef>(this).handOut(reference);
  }

  HRESULT HandleRemoteRequest(const CLSID&, const CXString&, IDataStream* request, IDataStream* reply) override {
    return toResult(streams::copyAll(request, reply));
  }
  // The request stream itself becomes the opened stream, so the caller reads back what was sent
  // without a copy being made.
  HRESULT OpenRemoteStream(const CLSID&, const CXString&, IDataStream* request, StreamMode,
                           IDataStream** stream) override {
    return CInterfacePtr(request).handOut(stream);
  }

  HRESULT GetAssetTypeCount(int32_t*) override { return E_NOTIMPL; }
  HRESULT GetAssetTypeID(int32_t, GUID*) override { return E_NOTIMPL; }
  HRESULT GetAssetTypeName(const GUID&, CXString*, CXString*) override { return E_NOTIMPL; }
  HRESULT GetAssetInformation(IAssetAccess*, IAssetInformation*) override { return S_OK; }
  HRESULT WriteAssetInformation(IAssetInformation*, IAssetAccess*) override { return E_NOTIMPL; }
  HRESULT CreateAssetRef(IAssetAccess*, IAssetRef**) override { return E_NOTIMPL; }
  HRESULT CreateAssetAccess(const IID&, uint32_t, IAssetAccess**) override { return E_NOINTERFACE; }
  HRESULT CreateTemporaryAsset(IAssetAccess*, const IID&, IAssetAccess**) override { return E_NOINTERFACE; }
  HRESULT CanAcceptDrop(IUnknown*, bool*) override { return E_NOTIMPL; }
  HRESULT GetDroppedAssets(IUnknown*, IAssetAccessCollection**) override { return E_NOTIMPL; }

 private:
  // From a member that was handed out to the container it was read from. Entries are added by
  // ChooseAssetInAsset and stay as long as the store does.
  std::map<IAssetAccess*, CInterfacePtr<IAssetAccess>> containers_;
};

// Nothing in it depends on the class ID it was created under, so both registrations behave alike.
class SampleBridge final : public SampleModule<IAssetMetadata, IAssetConvert> {
 public:
  HRESULT ReadMetadata(IAssetAccess*, std::span<const uint8_t>, int32_t, IAssetInformation*) override {
    return E_NOTIMPL;
  }
  // The mark is looked up before it is set. On an empty record the first call therefore fails but
  // leaves the mark, and a second call with the same record finds it and succeeds.
  HRESULT WriteMetadata(std::span<const uint8_t>, int32_t, IAssetInformation* record, IAssetAccess*) override {
    bool written = false;
    record->hasValue(CLSID_SampleStore, &written);
    record->setBool(CLSID_SampleStore, true);
    return toResult(written);
  }

  HRESULT GetConversionName(IAssetAccess*, CXString* conversion) override {
    *conversion = u"Up";
    return S_OK;
  }
  // One step up per call: a file in "inner" becomes the folder "inner", and converting that gives
  // the folder around it.
  HRESULT Convert(IAssetAccess* asset, uint32_t, const CXString&, IAssetAccess** result) override {
    return asset->GetContainer(result);
  }
};

// The bridge has two rows with the same C++ class and display name; the class ID and the program
// ID keep them apart.
constexpr ComponentClass kClasses[] = {
    componentClass<SampleStore>(CLSID_SampleStore, "Sample.Store.1", "Sample store", CATID_AssetStore),
    componentClass<SampleBridge>(CLSID_FirstSampleBridge, "Sample.Bridge.1", "Sample bridge", CATID_AssetStore),
    componentClass<SampleBridge>(CLSID_SecondSampleBridge, "Sample.Bridge.2", "Sample bridge", CATID_AssetStore),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)
