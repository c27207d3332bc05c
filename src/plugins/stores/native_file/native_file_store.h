// The asset action that copies assets into a folder, through the file store, and may list and catalog the copies.
#pragma once

#include "interfaces/assets/asset_action.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/values/pack.h"
#include "plugins/sdk/module/plug_in_module.h"

namespace native_file {
inline constexpr FourCC kDestinationKey = "WPrm"_fcc;
inline constexpr FourCC kMacPathKey = "MPrm"_fcc;
inline constexpr FourCC kUnixPathKey = "UPrm"_fcc;
inline constexpr FourCC kReferenceKey = "ARef"_fcc;
inline constexpr FourCC kDisplayKey = "Disp"_fcc;
inline constexpr FourCC kPathKey = "Path"_fcc;
inline constexpr FourCC kShowListKey = "Slst"_fcc;
inline constexpr FourCC kCatalogKey = "CatA"_fcc;
inline constexpr FourCC kCatalogSettingsKey = "CatS"_fcc;

CXString locationOf(IAssetRef* reference);
}  // namespace native_file

class CNativeFileStore final : public ComDerived<CPlugInModule, IParametersDialog, IParametersDialog2, IAssetAction,
                                                 IAssetActionCataloger, IParametersDialogCataloger> {
 public:
  HRESULT Initialize(IUnknown* host, IOptions* options) override { return initializeWithStores(host, options); }

  // These are the file store's.
  HRESULT GetFlags(uint32_t* flags) override;
  HRESULT ShowAbout() override;
  HRESULT HasSetup() override;
  HRESULT Setup(bool* optionsChanged) override;

  HRESULT GetDialogFlags(uint32_t* flags) override;
  HRESULT EditParameters(IPackSDK* source, IPackSDK* result) override;
  HRESULT ChooseParameters(IPackSDK* source, IPackSDK* result) override;
  HRESULT EditParametersWithCataloger(IPackSDK* source, IParametersDialog* cataloger, IPackSDK* result) override;

  HRESULT RunAction(IAssetAccessCollection2* assets, IPackSDK* parameters, bool interactive,
                    IAssetAccessCollection2* results) override;
  HRESULT RunActionWithCataloger(IAssetAccessCollection2* assets, IAssetAction* cataloger, IPackSDK* parameters,
                                 bool interactive, IAssetAccessCollection2* results) override;

  /// The destination, which is the user's desktop unless the parameters name one.
  CInterfacePtr<IAssetRef> RefFromParameters(IPack* parameters) const;
  /// Lets the user choose the destination, and puts it into the parameters.
  bool chooseDestination(IPack* parameters) const;

 private:
  CInterfacePtr<IPlugInModule> fileModule() const;
  /// Empty while the file store is switched off.
  CInterfacePtr<IAssetStore> fileStore() const;
};
