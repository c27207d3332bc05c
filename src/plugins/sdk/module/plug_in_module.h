// The base of a plug-in class of any kind: its name, about box and field descriptions, and what the host hands it.
// Add the interfaces of the kind with `ComDerived<CPlugInModule, ...>`. After Initialize nothing here changes.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/options/options.h"
#include "interfaces/plugins/plug_in_module.h"
#include "plugins/sdk/module/field_support.h"
#include "plugins/sdk/module/plug_in.h"

struct IAssetStoreMgr;

/// Numbers in the plug-in's string list. Of several classes in one plug-in, each needs its own.
struct PlugInTexts {
  int32_t name = plug_in::kNameString;
  int32_t description = plug_in::kDescriptionString;
};

class CPlugInModule : public ComDerived<CFieldSupport, IPlugInModule, ICategoryFieldSupport> {
 public:
  explicit CPlugInModule(FieldTable fields = {}, FieldTable categoryFields = {}, PlugInTexts texts = {});

  HRESULT Initialize(IUnknown* host, IOptions* options) override;
  HRESULT GetName(uint8_t language, CXString* name) override;
  HRESULT GetFlags(uint32_t* flags) override;
  HRESULT ShowAbout() override;
  HRESULT HasSetup() override { return S_FALSE; }
  HRESULT Setup(bool* optionsChanged) override;
  HRESULT GetCategoryFieldSupport(IFieldSupport** fields) override { return categoryFields_.handOut(fields); }

  static HRESULT GetResourceString(uint8_t language, int32_t id, CXString* text);
  /// Dialogs may be shown only when this is true.
  static bool ProductHasUI();

 protected:
  /// Null before Initialize.
  IOptions* options() const { return options_; }
  /// One of the host's managers; empty when it has none.
  template <class I>
  CInterfacePtr<I> host() const {
    return host_.as<I>();
  }
  CInterfacePtr<IAssetStoreMgr> stores() const;
  /// Initialize for a plug-in that cannot do without `stores()`.
  HRESULT initializeWithStores(IUnknown* host, IOptions* options);

 private:
  const PlugInTexts texts_;
  const CInterfacePtr<CFieldSupport> categoryFields_;
  CInterfacePtr<IUnknown> host_;
  CInterfacePtr<IOptions> options_;
};
