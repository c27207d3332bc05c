#include "plugins/sdk/module/plug_in_module.h"

#include "base/product/product_info.h"
#include "plugins/sdk/module/about_dialog.h"
#include "plugins/sdk/module/plug_in.h"

CPlugInModule::CPlugInModule(CXString aboutDialog, FieldTable fields, FieldTable categoryFields)
    : ComDerived(fields),
      aboutDialog_(std::move(aboutDialog)),
      categoryFields_(makeObject<CFieldSupport>(categoryFields)) {}

HRESULT CPlugInModule::Initialize(IUnknown* host, IOptions* options) {
  host_ = host;
  options_ = options;
  return S_OK;
}

HRESULT CPlugInModule::GetName(uint8_t language, CXString* name) {
  return GetResourceString(language, plug_in::kNameString, name);
}

HRESULT CPlugInModule::GetFlags(uint32_t* flags) {
  *flags = kStandardFlags;
  return S_OK;
}

HRESULT CPlugInModule::ShowAbout() {
  if (aboutDialog_.isEmpty()) return E_NOTIMPL;
  if (ProductHasUI()) CAboutDlg(aboutDialog_).executeInMainThreadInternal();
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
