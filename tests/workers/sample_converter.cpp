/*
 * Offers two plug-in classes whose outcome a test can steer: one copies an asset, the other joins
 * several into one file. Flags in the parameter pack choose between success, failure, cancel and
 * handing the asset back. Initialize() has to come first, because it fetches the store manager
 * through which both classes make accesses to files. The copying class also answers for side files
 * and contained assets, which it finds by adding a suffix to the asset's path.
 */
#include "tests/workers/sample_converter.h"

#include <unistd.h>

#include <csignal>
#include <fstream>

#include "base/com/module.h"
#include "base/text/cxstring.h"
#include "base/values/pack_access.h"
#include "interfaces/assets/asset_action.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"
#include "interfaces/values/pack.h"

namespace {

// Stays empty for an asset that does not offer IWinFileAssetAccess.
CXString pathOf(IAssetAccess* asset) {
  CXString path;
  if (const auto file = queryInterface<IWinFileAssetAccess>(asset)) file->GetPath(&path);
  return path;
}

// Tells three cases apart: no such key, false and true. Callers that test the optional itself ask
// only whether the key is there.
std::optional<bool> flagIn(IPackSDK* parameters, FourCC key) {
  return packs::find<bool>(queryInterface<IPack>(parameters), key);
}

template <class... Interfaces>
class SampleModule : public ComObject<IPlugInModule, Interfaces...> {
 public:
  HRESULT Initialize(IUnknown* host, IOptions*) override {
    stores_ = queryInterface<IAssetStoreMgr>(host);
    return S_OK;
  }
  HRESULT GetFlags(uint32_t* flags) override {
    *flags = IPlugInModule::kStandardFlags;
    return S_OK;
  }
  HRESULT ShowAbout() override { return S_OK; }
  // S_FALSE means no but is still a success code, so SUCCEEDED() cannot tell it from a yes.
  HRESULT HasSetup() override { return S_FALSE; }
  HRESULT Setup(bool*) override { return E_FAIL; }

 protected:
  CInterfacePtr<IAssetStoreMgr> stores_;
};

class SampleConverter final
    : public SampleModule<IAssetConvert2, IAssetProcessor, IExternalMetadata, IAssetStoreInAsset> {
 public:
  HRESULT GetName(uint8_t, CXString* name) override {
    *name = u"Sample Converter";
    return S_OK;
  }

  // The result is used only after CopyInto() has succeeded, since it holds no access before that.
  HRESULT ConvertInto(IAssetAccess* source, IAssetInformation*, const CXString& parameters, IAssetAccess* destination,
                      IAssetAccess** result) override {
    // SIGKILL cannot be caught, so the process ends without an answer and the caller has to notice
    // the loss itself.
    if (parameters == u"die") std::raise(SIGKILL);
    return FAILED(destination->CopyInto(kFileAssetType, 0, source, result)) ? E_FAIL : (*result)->CopyFrom(source);
  }

  // Without kHandBackKey it copies and reports a new asset; kGiveUpKey with either value then
  // makes it fail, though the copy is already written. With kHandBackKey nothing is copied, and
  // created is true only if kClaimNewKey is there as well. The copy gets empty parameters, so
  // "die" has no effect on this path.
  HRESULT Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters, IAssetAccess* destination, bool,
                  bool* created, IAssetAccess** result) override {
    const auto sameObject = flagIn(parameters, kHandBackKey);
    *created = !sameObject || flagIn(parameters, kClaimNewKey);
    if (!sameObject) {
      return toResult(SUCCEEDED(ConvertInto(asset, record, {}, destination, result)) &&
                      !flagIn(parameters, kGiveUpKey));
    }
    // True hands out the object that came. False adds an empty suffix, so findBeside() makes a
    // second access to the same path.
    return *sameObject ? CInterfacePtr(asset).handOut(result) : findBeside(asset, {}, result);
  }
  HRESULT GetProcessorFlags(uint32_t* flags) override {
    *flags = kNeedsAsset;
    return S_OK;
  }

  HRESULT IsMetadataAsset(IAssetAccess*, bool* isSideFile) override {
    *isSideFile = false;
    return S_OK;
  }
  // For "a.jpg" this is "a.jpg.tag"; it fails if there is no such file.
  HRESULT GetMetadataAsset(IAssetAccess* asset, IAssetAccess** sideFile) override {
    return findBeside(asset, u".tag", sideFile);
  }

  /// The files of a folder beside the asset pass for what it holds.
  HRESULT GetAssetParserOfAsset(IAssetAccess* asset, IAssetParser** parser) override {
    // "book.txt" holds whatever lies in the folder "book.txt.parts". A file without such a folder
    // gives E_FAIL.
    CInterfacePtr<IAssetAccess> parts;
    return FAILED(findBeside(asset, u".parts", parts.out())) ? E_FAIL : parts->GetAssetParser(parser);
  }
  HRESULT CreateAssetRefInAsset(IAssetAccess*, IAssetRef**, IAssetAccess**) override { return E_FAIL; }
  HRESULT CanChooseAssetInAsset(uint32_t, IAssetAccess*) override { return E_FAIL; }
  HRESULT ChooseAssetInAsset(uint32_t, const CXString&, IAssetAccess*, int32_t*, IAssetAccess**) override {
    return E_FAIL;
  }
  HRESULT CanBrowseInAsset(uint32_t, IAssetAccess*) override { return E_FAIL; }
  HRESULT BrowseAssetsInAsset(uint32_t, const CXString&, IAssetAccess*, int32_t*, IAssetAccessCollection**) override {
    return E_FAIL;
  }

 private:
  // Checks that the path exists before it asks for an access, so a missing neighbour is a plain
  // E_FAIL.
  HRESULT findBeside(IAssetAccess* asset, const CXString& suffix, IAssetAccess** found) {
    const CXString path = pathOf(asset) + suffix;
    return access(path.toUtf8().c_str(), F_OK) == 0 ? stores_->CreateFileAssetAccess(path, found) : E_FAIL;
  }
};

class SamplePackager final : public SampleModule<IAssetPackaging, IAssetAction> {
 public:
  HRESULT GetName(uint8_t, CXString* name) override {
    *name = u"Sample Packager";
    return S_OK;
  }

  HRESULT PackAssets(IAssetAccessCollection* assets, IPackSDK* parameters, IAssetAccess* destination, bool, IProgress*,
                     bool* cancelled, IAssetAccess** result) override {
    // The name is fixed, so packing into the same folder again overwrites the earlier package.
    const CXString path = pathOf(destination) + u"/package";
    std::ofstream package(path.toUtf8());
    int32_t count = 0;
    assets->GetCount(&count);
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IAssetAccess> asset;
      assets->GetItem(index, asset.out());
      package << std::ifstream(pathOf(asset).toUtf8()).rdbuf();
    }
    package.close();
    // The package is written and closed by now, whatever follows. No key gives an access to it.
    // True leaves cancelled false and reports a failure; false sets cancelled and reports success.
    // Neither of these two sets a result.
    const auto fails = flagIn(parameters, kGiveUpKey);
    if (!fails) return stores_->CreateFileAssetAccess(path, result);
    *cancelled = !*fails;
    return toResult(*cancelled);
  }

  HRESULT RunAction(IAssetAccessCollection2*, IPackSDK*, bool, IAssetAccessCollection2*) override { return S_OK; }
};

constexpr ComponentClass kClasses[] = {
    componentClass<SampleConverter>(CLSID_SampleConverter, "Orvid.AssetStore.Sample.1", "Sample", CATID_AssetStore),
    componentClass<SamplePackager>(CLSID_SamplePackager, "Orvid.AssetStore.SamplePackager.1", "Sample Packager",
                                   CATID_AssetStore),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)
