// The menus that hand assets to programs and actions.
#include "apps/folionix/records/asset_menus.h"

#include "apps/folionix/records/collection_data.h"
#include "base/error/error_state.h"
#include "base/values/value_objects.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "model/session/pictara_session.h"
#include "operations/selection/selection_helper.h"
#include "services/preferences/preferences.h"
#include "services/sets/named_sets.h"
#include "tests/support/gui.h"
#include "tests/support/temp_folder.h"

using namespace records_testing;

namespace {

using AssetMenus = GuiTest;

// Deletes an action after the menu was built, then picks it. Looking it up by position in a fresh
// list would run the action that has moved into its place.
TEST_F(AssetMenus, RunTheActionThatWasSeenAndNotTheNextOne) {
  const StartedModel model;
  const TempFolder folder;
  const OpenCatalog catalog(folder / "Photos.kcf");
  CRefPtr<CMultiCatalogCollection> collection;
  require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()) &&
          collection->addCatalogCollection(catalog.collection));
  {
    // The inner block ends the data, the helper and the sets before the collection is closed.
    const CCollectionData data(collection.get(), [] {});
    CRefPtr<CPreferences> preferences;
    CRefPtr<CNamedSets> actions;
    require(data.GetSession()->getPreferences(preferences.out()) &&
            preferences->getNamedSets(set_kind::kAssetAction, actions.out()));
    // Two actions are needed, so that one is left to move up when the first is deleted.
    for (const char* name : {"Rename", "Throw away"}) require(actions->createSet(name, false, newRecordPack()));
    const auto items = asset_menus::actionItems(data);
    const auto rename = std::ranges::find(items, u"Rename", &gui::MenuItem::text);
    ASSERT_NE(rename, items.end());
    // From here on the item in the menu names an action that no longer exists.
    ASSERT_TRUE(actions->deleteSet("Rename"));

    CSelectionHelper helper(collection.get(), nullptr, /*showProgress=*/false, nullptr);
    const SavedError none = SavedError::of([&] { helper.AssetActionForSelectedAssets("Rename"); });
    const SavedError other = SavedError::of([&] { helper.AssetActionForSelectedAssets("Throw away"); });
    // The two names must fail differently, or the comparison below couldn't tell which one was
    // run.
    ASSERT_NE(none.code(), other.code());
    // The same error as for the deleted name shows that run looked for Rename and not for its
    // neighbour.
    EXPECT_EQ(SavedError::of([&] { asset_menus::run(rename->command, data, helper); }).code(), none.code());
    actions->deleteSet("Throw away");
  }
  collection->close();
}

}  // namespace
