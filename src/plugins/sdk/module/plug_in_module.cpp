#include "plugins/sdk/module/plug_in_module.h"

#include "base/product/product_info.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "plugins/sdk/module/about_dialog.h"
#include "ui/dialogs/modal_dialog.h"

CPlugInModule::CPlugInModule(FieldTable fields, FieldTable categoryFields, PlugInTexts texts)
    : ComDerived(fields), texts_(texts), categoryFields_(makeObject<CFieldSupport>(categoryFields)) {}

HRESULT CPlugInModule::Initialize(IUnknown* host, IOptions* options) {
  host_ = host;
  options_ = options;
  return S_OK;
}

HRESULT CPlugInModule::initializeWithStores(IUnknown* host, IOptions* options) {
  CPlugInModule::Initialize(host, options);
  return toResult(stores() != nullptr);
}

CInterfacePtr<IAssetStoreMgr> CPlugInModule::stores() const { return host<IAssetStoreMgr>(); }

HRESULT CPlugInModule::GetName(uint8_t language, CXString* name) {
  return GetResourceString(language, texts_.name, name);
}

HRESULT CPlugInModule::GetFlags(uint32_t* flags) {
  *flags = kStandardFlags;
  return S_OK;
}

HRESULT CPlugInModule::ShowAbout() {
  const CXString name = plug_in::string(texts_.name);
  const CXString description = plug_in::string(texts_.description);
  runModally<CAboutDlg>(name, description);
  return S_OK;
}

HRESULT CPlugInModule::Setup(bool* optionsChanged) {
  *optionsChanged = false;
  return E_NOTIMPL;
}

HRESULT CPlugInModule::GetResourceString(uint8_t language, int32_t id, CXString* text) {
  *text = plug_in::stringWithFallback(id, language);
  return S_OK;
}

bool CPlugInModule::ProductHasUI() { return updGetProductHasUI(); }
