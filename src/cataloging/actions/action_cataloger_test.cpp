/*
 * Runs the cataloging action against test catalogs and checks which records and links it leaves.
 * Each test puts one or two catalogs into a multi-catalog view, creates the action on that view
 * and calls RunAction with a hand-made parameter pack, without a dialog. The same action is often
 * run again after the view or the catalog has changed, which shows that it looks the target up
 * anew each time.
 */
#include "cataloging/actions/action_cataloger.h"

#include <filesystem>

#include "base/values/pack_access.h"
#include "cataloging/assets/asset_error.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/related_records.h"
#include "services/classes_error.h"
#include "services/values/asset_collections.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/results.h"

namespace {

using ActionCataloger = CatalogingTest;

TEST_F(ActionCataloger, LinksTheNewRecordAndItsSource) {
  files_.write("source.txt", "text");
  files_.write("derived.txt", "text");
  // Cataloged first, so that its record exists as the source of the derived file.
  const int32_t source = run("source.txt").at(0).recordID;
  CRefPtr<CMultiCatalogCollection> view;
  CRefPtr<CCatalogCollection> member;
  CXString name;
  // The view gets a second collection on the fixture's catalog. Source and target thus belong to
  // one catalog, without which no link would be made.
  ASSERT_TRUE(model_.session->newMultiCatalogCollection(view.out()) &&
              collection_->newCatalogCollection({}, member.out()) && view->addCatalogCollection(member));
  ASSERT_EQ(catalog()->getCatalogName(&name), S_OK);
  // One asset and one source, as the action uses its sources only when both lists have the same
  // length.
  const auto assets = makeObject<CAssetCollection2>();
  assets->Append(access("derived.txt"));
  // Fetched before the other variant is linked. The action therefore holds a record from an
  // earlier state and must add its link without dropping the newer one.
  const auto shown = record(source);
  const auto action =
      CActionCataloger::createActionCataloger(model_.session, view->peekIAssetTagSuperCollection(), {shown});
  // Somebody else links another variant while the action is at work.
  files_.write("other.txt", "text");
  const int32_t other = run("other.txt").at(0).recordID;
  ASSERT_TRUE(addSubRecord(env_, catalog(), source, other, u"other.txt", kVariantRelation));
  const auto runInto = [&](const CXString& target) {
    return action->RunAction(assets, packs::record("CatN"_fcc, target).as<IPackSDK>(), false, nullptr);
  };

  const ErrorKeeper unseen;
  // No catalog in the view has this name, so the run fails before it catalogs anything. The same
  // action must still work afterwards.
  EXPECT_EQ(runInto(u"Another"), E_FAIL);
  uerIgnoreError();
  ASSERT_EQ(runInto(name), S_OK);
  // Relies on record numbers rising by one: the derived file is the next to be cataloged after the
  // other one.
  const int32_t derived = other + 1;
  CAssetXRefField links;
  // Both variants must be there. If the action wrote back the links it knew at its creation, the
  // other one would be gone.
  EXPECT_TRUE(links.initFromAssetTagField(record(source), record_field_uid::kRelatedSubAssets) &&
              links.findAssetXRef({}, derived) && links.findAssetXRef({}, other));
  // The link has to be visible from the derived record as well.
  EXPECT_TRUE(links.initFromAssetTagField(record(derived), record_field_uid::kRelatedMasterAssets) &&
              links.findAssetXRef({}, source));
}

TEST_F(ActionCataloger, TellsCatalogsOfOneNameApart) {
  files_.write("a.txt", "text");
  const TestCatalog database;
  const auto other = StartedModel::collectionOf(database);
  CRefPtr<CMultiCatalogCollection> view;
  CXString name;
  ASSERT_TRUE(model_.session->newMultiCatalogCollection(view.out()) && view->addCatalogCollection(collection_) &&
              view->addCatalogCollection(other));
  ASSERT_EQ(catalog()->getCatalogName(&name), S_OK);
  // Renamed after both have joined the view, which leaves the reference as the one way to tell
  // them apart.
  ASSERT_EQ(databaseOf(other->peekICatalog())->setCatalogName(name), S_OK);
  const auto assets = makeObject<CAssetCollection2>();
  assets->Append(access("a.txt"));
  const auto action = CActionCataloger::createActionCataloger(model_.session, view->peekIAssetTagSuperCollection());
  const auto runWith = [&](const CInterfacePtr<IPack>& parameters) {
    return action->RunAction(assets, parameters.as<IPackSDK>(), false, nullptr);
  };
  const auto runInto = [&](const std::vector<uint8_t>& reference) {
    return runWith(packs::record("CatN"_fcc, name, "CRef"_fcc, reference));
  };
  // Finds all records first, because the action adds them through a collection of its own and not
  // through this one.
  const auto countIn = [](const CRefPtr<CCatalogCollection>& collection) {
    int32_t count = 0;
    EXPECT_TRUE(collection->findAll());
    EXPECT_EQ(collection->peekIAssetTagCollection()->countRecords(&count), S_OK);
    return count;
  };

  // The name alone fits two catalogs, so the action must refuse instead of taking the first.
  EXPECT_FAILS(runWith(packs::record("CatN"_fcc, name)), AssetError::kCatalogsOfOneName);  // Of an older action.
  const auto reference = catalogReferenceOf(other->peekICatalog()).value();
  ASSERT_EQ(runInto(reference), S_OK);
  // Covers the refused run too, which must have added nothing to the first catalog.
  EXPECT_EQ(countIn(collection_), 0);
  EXPECT_EQ(countIn(other), 1);
  // One catalog of that name remains in the view. A reference that matches nothing must not fall
  // back to the name, or the asset would land in the wrong catalog.
  ASSERT_TRUE(view->removeCatalogCollection(other));
  const ErrorKeeper unseen;
  EXPECT_EQ(runInto(reference), E_FAIL);
  EXPECT_EQ(SavedError::take().code(), static_cast<int32_t>(Error::kCatalogNotOpen));
  EXPECT_EQ(countIn(collection_), 0);
}

TEST_F(ActionCataloger, AddsNothingToALockedCatalog) {
  files_.write("a.txt", "text");
  const TestCatalog database;
  // Set before the collection is opened, so that the catalog starts out locked for it.
  ASSERT_OK(database->setWriteAccessPassword("sesame"));
  const auto locked = StartedModel::collectionOf(database);
  CRefPtr<CMultiCatalogCollection> view;
  CXString name;
  ASSERT_TRUE(model_.session->newMultiCatalogCollection(view.out()) && view->addCatalogCollection(locked));
  ASSERT_OK(locked->peekICatalog()->getCatalogName(&name));
  const auto assets = makeObject<CAssetCollection2>();
  assets->Append(access("a.txt"));
  // Created without sources, so no links are tried.
  const auto action = CActionCataloger::createActionCataloger(model_.session, view->peekIAssetTagSuperCollection());
  const auto run = [&] {
    return action->RunAction(assets, packs::record("CatN"_fcc, name).as<IPackSDK>(), false, nullptr);
  };
  EXPECT_FAILS(run(), ClassesError::kCatalogLocked);
  // Unlocks the catalog object that the view holds. The second run succeeds with the same action
  // because the lock is read on each run.
  ASSERT_OK(locked->peekICatalog()->unlock("sesame"));
  EXPECT_OK(run());
}

TEST_F(ActionCataloger, LeavesTheirRecordsToAllFilesThatItMeetsAgain) {
  const std::vector<std::string> names{"a.txt", "b.txt", "c.txt"};
  // The contents differ, so that no file can be taken for a copy of another.
  for (const std::string& name : names) files_.write(name, "text of " + name);
  // Gives the three files their records before the action meets them under new names.
  run("");
  CRefPtr<CMultiCatalogCollection> view;
  CXString name;
  ASSERT_TRUE(model_.session->newMultiCatalogCollection(view.out()) && view->addCatalogCollection(collection_));
  ASSERT_OK(catalog()->getCatalogName(&name));
  const auto assets = makeObject<CAssetCollection2>();
  // Written after that first run, so it is the one file without a record. It also comes first
  // among the assets, which has the others follow an addition within the same series.
  files_.write("new.txt", "new");
  assets->Append(access("new.txt"));
  for (const std::string& former : names) {
    // The old paths no longer exist, so the files have to be recognised by something other than
    // their names.
    std::filesystem::rename(files_ / former, files_ / ("renamed " + former));
    assets->Append(access("renamed " + former));
  }
  const auto action = CActionCataloger::createActionCataloger(model_.session, view->peekIAssetTagSuperCollection());
  ASSERT_OK(action->RunAction(assets, packs::record("CatN"_fcc, name).as<IPackSDK>(), false, nullptr));
  // Four assets, but one new record: the three renamed files must keep the records they had.
  EXPECT_EQ(action->newRecords().size(), 1);
}

}  // namespace
