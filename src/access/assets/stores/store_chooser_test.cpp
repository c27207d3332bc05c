#include "access/assets/stores/store_chooser.h"

#include "base/error/error.h"
#include "tests/support/asset_managers.h"
#include "tests/support/gui.h"

#include "interfaces/plugins/plug_in_module.h"

namespace {

using StoreChooser = GuiTest;

TEST_F(StoreChooser, TakesOnlyASelectedStore) {
  const AssetManagers managers[2];
  assets::StoreList candidates;
  for (const AssetManagers& each : managers) {
    CInterfacePtr<IPlugInModule> module;
    each.stores->GetModule(CLSID_WindowsFileStore, module.out());
    candidates.push_back(module.as<IAssetStore>());
  }
  CInterfacePtr<IAssetStore> chosen;
  const auto choose = [&](std::vector<std::string> keys) {
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      for (const std::string& key : keys) {
        pressKey(key);
        dialog.EnableButtons();
      }
    });
    return assets::ChooseAssetStore(candidates, chosen);
  };
  EXPECT_EQ(choose({"Return", "Escape"}), E_ABORT);
  uerIgnoreError();
  EXPECT_EQ(choose({"End", "Return"}), S_OK);
  EXPECT_EQ(chosen.get(), candidates[1].get());
}

}  // namespace
