#include <gtest/gtest.h>

#include <filesystem>

#include "base/com/registry.h"
#include "base/values/pack_access.h"
#include "cataloging/actions/action_manager.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/environments.h"
#include "platform/system/folders.h"
#include "services/sets/asset_actions.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/workers/sample_converter.h"

namespace {

CInterfacePtr<IPack> stepsOf(const CXString& module, std::initializer_list<CInterfacePtr<IPack>> configurations) {
  const auto steps = newListPack();
  for (const auto& configuration : configurations) {
    steps->listAppendPack(
        packs::record("Pos "_fcc, packs::count(steps), option_key::kModuleID, module, "Conf"_fcc, configuration.get()));
  }
  return steps;
}

int countActionFolders() {
  int count = 0;
  for (const auto& entry : std::filesystem::directory_iterator(platform::temporaryFolder())) {
    count += entry.path().filename().string().starts_with("PictaraAction_");
  }
  return count;
}

class AssetActions : public testing::Test {
 protected:
  const bool registered = comregRegisterModule(SAMPLE_CONVERTER);
  StartedModel model;
  TempFolder folder;
};

TEST_F(AssetActions, LeaveTheOriginalAndNoTemporaryFolderAlsoAfterACancel) {
  const TempFolder target;
  const auto copy = newRecordPack();
  const auto place = packs::record("Path"_fcc, CXString(target.path()));
  const auto processors = stepsOf(u"{6E0B7C14-93D2-4B58-A1F6-2C8D5E7A9034}",
                                  {copy, copy, packs::record(kHandBackKey, true), packs::record(kHandBackKey, false)});
  const auto destination = stepsOf(u"{E187FB27-635D-46FE-B601-510C7226ABDB}", {packs::record("WPrm"_fcc, place.get())});
  const CXString name = u"Copy";
  CRefPtr<CAssetActions> actions;
  ASSERT_TRUE(CAssetActions::createAssetActions(model.session, false, actions.out()));
  ASSERT_TRUE(
      actions->createSet(name, false, packs::record("AAPr"_fcc, processors.get(), "AASa"_fcc, destination.get())));

  const TestCatalog catalog;
  const auto collection = model.collectionOf(catalog);
  CInterfacePtr<IAssetTag> record;
  ASSERT_EQ(collection->peekICatalog()->newAssetTag(record.out()), S_OK);
  CAppEnv* env = cataloging::environmentOf(model.session, {});
  const auto asset = cataloging::accessFromString(env, folder.write("a", "data"));
  for (const bool cancel : {true, false}) {
    {
      CActionManager manager;
      ASSERT_TRUE(manager.prepareAction(model.session, nullptr, &name, nullptr));
      ASSERT_TRUE(manager.processAsset(env, record, asset, nullptr) && manager.processCollectedAssets());
      EXPECT_EQ(countActionFolders(), 1);
      if (cancel) manager.cancel();
      EXPECT_EQ(manager.storeResults(nullptr, nullptr), !cancel);
    }
    EXPECT_EQ(countActionFolders(), 0);
    EXPECT_EQ(folder.read("a"), "data");
    EXPECT_EQ(std::filesystem::is_empty(target.path()), cancel);
  }
  EXPECT_EQ(target.read("a"), "data");
}

TEST_F(AssetActions, RenamingChangesOnlyTheStartOfASideFilesName) {
  const auto asset = makeObject<CAsset>();
  folder.write("a.tag", "side");
  ASSERT_TRUE(asset->initialize(nullptr, model.session, folder.write("a", "data"), {}, true));
  ASSERT_TRUE(asset->rename(u"b", false));
  EXPECT_EQ(folder.read("b.tag"), "side");
}

}  // namespace
