#include "tests/workers/sample_converter.h"

#include <unistd.h>

#include <csignal>

#include "base/com/module.h"
#include "base/text/cxstring.h"
#include "base/values/pack_access.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"
#include "interfaces/values/pack.h"

namespace {

class SampleConverter final
    : public ComObject<IPlugInModule, IAssetConvert2, IAssetProcessor, IExternalMetadata, IAssetStoreInAsset> {
 public:
  HRESULT Initialize(IUnknown* host, IOptions*) override {
    stores_ = queryInterface<IAssetStoreMgr>(host);
    return S_OK;
  }
  HRESULT GetName(uint8_t, CXString* name) override {
    *name = u"Sample Converter";
    return S_OK;
  }
  HRESULT GetFlags(uint32_t* flags) override {
    *flags = kStandardFlags;
    return S_OK;
  }
  HRESULT ShowAbout() override { return S_OK; }
  HRESULT HasSetup() override { return S_FALSE; }
  HRESULT Setup(bool*) override { return E_FAIL; }

  HRESULT ConvertInto(IAssetAccess* source, IAssetInformation*, const CXString& parameters, IAssetAccess* destination,
                      IAssetAccess** result) override {
    if (parameters == u"die") std::raise(SIGKILL);
    return FAILED(destination->CopyInto(kFileAssetType, 0, source, result)) ? E_FAIL : (*result)->CopyFrom(source);
  }

  HRESULT Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters, IAssetAccess* destination, bool,
                  bool* created, IAssetAccess** result) override {
    const auto sameObject = packs::find<bool>(queryInterface<IPack>(parameters), kHandBackKey);
    *created = !sameObject;
    if (*created) return ConvertInto(asset, record, {}, destination, result);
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
  HRESULT GetMetadataAsset(IAssetAccess* asset, IAssetAccess** sideFile) override {
    return findBeside(asset, u".tag", sideFile);
  }

  /// The files of a folder beside the asset pass for what it holds.
  HRESULT GetAssetParserOfAsset(IAssetAccess* asset, IAssetParser** parser) override {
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
  HRESULT findBeside(IAssetAccess* asset, const CXString& suffix, IAssetAccess** found) {
    const auto file = queryInterface<IWinFileAssetAccess>(asset);
    CXString path;
    if (!file || FAILED(file->GetPath(&path))) return E_FAIL;
    path += suffix;
    return access(path.toUtf8().c_str(), F_OK) == 0 ? stores_->CreateFileAssetAccess(path, found) : E_FAIL;
  }

  CInterfacePtr<IAssetStoreMgr> stores_;
};

constexpr ComponentClass kClasses[] = {
    componentClass<SampleConverter>(CLSID_SampleConverter, "Orvid.AssetStore.Sample.1", "Sample", CATID_AssetStore),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)
