#include "access/assets/stores/store_chooser.h"

#include "base/error/error.h"
#include "tests/support/asset_managers.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"

#include "interfaces/plugins/plug_in_module.h"

namespace {

using StoreChooser = GuiTest;

TEST_F(StoreChooser, AnswersTheSelectedStoreOrACancel) {
  const AssetManagers managers[2];
  assets::StoreList candidates;
  for (const AssetManagers& each : managers) {
    CInterfacePtr<IPlugInModule> module;
    each.stores->GetModule(CLSID_WindowsFileStore, module.out());
    candidates.push_back(module.as<IAssetStore>());
  }
  CInterfacePtr<IAssetStore> chosen;
  const auto choose = [&](int32_t button) {
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      dialog.GetItemPane<CUI_ListControl>(4)->GetListview()->SelectOne(1);
      dialog.EndDialog(button);
    });
    return assets::ChooseAssetStore(candidates, chosen);
  };
  EXPECT_EQ(choose(kDialogCancel), E_ABORT);
  uerIgnoreError();
  EXPECT_EQ(choose(kDialogOK), S_OK);
  EXPECT_EQ(chosen.get(), candidates[1].get());
}

}  // namespace
