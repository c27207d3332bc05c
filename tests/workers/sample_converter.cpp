#include "tests/workers/sample_converter.h"

#include <csignal>

#include "base/com/module.h"
#include "base/text/cxstring.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"

namespace {

class SampleConverter final : public ComObject<IPlugInModule, IAssetConvert2> {
 public:
  HRESULT Initialize(IUnknown*, IOptions*) override { return S_OK; }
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
};

constexpr ComponentClass kClasses[] = {
    componentClass<SampleConverter>(CLSID_SampleConverter, "Orvid.AssetStore.Sample.1", "Sample", CATID_AssetStore),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)
