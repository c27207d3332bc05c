#include "access/assets/stores/store_chooser.h"

#include "base/error/error.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/plugins/plug_in_module.h"
#include "tests/support/asset_managers.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"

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
  const auto choose = [&](std::vector<std::string> keys) {
    const WhenDialogShows user([&](CUI_Dialog&) { std::ranges::for_each(keys, pressKey); });
    return assets::ChooseAssetStore(candidates, chosen);
  };
  EXPECT_EQ(choose({"Return", "Escape"}), E_ABORT);
  uerIgnoreError();
  EXPECT_EQ(choose({"End", "Return"}), S_OK);
  EXPECT_EQ(chosen.get(), candidates[1].get());
}

TEST_F(StoreChooser, TheAddressDialogAnswersItsTextsAndRemembersTheAddress) {
  const auto network = startConnectionManager(false);
  const AssetManagers managers(network);
  const auto choose = [&](CXString* address, CXString* name, std::function<void(CUI_Dialog&)> fillIn) {
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      fillIn(dialog);
      dialog.EndDialog(kDialogOK);
    });
    return managers.stores.as<IRemoteModule>()->ChooseRemoteServer({}, address, name, nullptr);
  };
  CXString address;
  CXString name;
  EXPECT_EQ(choose(&address, &name,
                   [](CUI_Dialog& dialog) {
                     EXPECT_FALSE(dialog.GetItemPane(202)->IsVisible());
                     dialog.SetItemText(205, u"archive:9287");
                     dialog.SetItemText(201, u"ann");
                   }),
            S_OK);
  EXPECT_EQ(name, u"ann");
  address.clear();
  EXPECT_EQ(choose(&address, nullptr, [](CUI_Dialog&) {}), S_OK);
  EXPECT_EQ(address, u"archive:9287");
  network->shutdown(0);
}

}  // namespace
