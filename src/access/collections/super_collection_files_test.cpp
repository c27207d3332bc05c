/*
 * Saves a super collection of two catalogs as a named set and checks that its records come back in
 * the saved order. The list is first changed by hand, then overwritten by finding everything, then
 * filled from the set. At the end the file is deleted, after which filling must fail and leave the
 * list alone.
 */
#include "access/collections/collections_test_support.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "services/sets/collection_sets.h"
#include "tests/support/started_model.h"

using namespace collections_testing;

namespace {

TEST(SavedCollection, ComesBackInItsOrderUntilItsFileIsDeleted) {
  const StartedModel model;
  Library library(2);
  for (int32_t rank = 0; rank < 6; ++rank) library.members[rank % 2].add(kRank, -rank);
  library.join();
  const auto window = createInstance<IAssetTagSuperCollection>(CLSID_AssetTagSuperCollection);
  ASSERT_OK(window->initialize(model.session, library.collection));
  ASSERT_OK(window->removeRecord(library.members[0].id, library.items().front().recordID));
  // Five of the six items are left, so this brings the last one to the front.
  ASSERT_OK(window->moveAssetTag(4, 0));
  const Items saved = library.items();

  CInterfacePtr<CCollectionSets> sets;
  NewCollectionSet request;
  request.name = u"Chosen";
  ASSERT_TRUE(CCollectionSets::createCollectionSets(model.session, false, sets.out()));
  ASSERT_TRUE(sets->newSetFromSuperCollection(window, request));

  const auto files = window.as<IAssetTagSuperCollection6>();
  ASSERT_OK(window->findAllRecords());
  // Filling only the spec must not touch the records: all six stay.
  ASSERT_OK(files->fillFromCollectionSet(request.name, nullptr, tFillFromSetMode::kSpec));
  EXPECT_EQ(library.items().size(), 6u);
  ASSERT_OK(files->fillFromCollectionSet(request.name, nullptr, tFillFromSetMode::kRecords));
  EXPECT_EQ(library.items(), saved);

  const ErrorSilencer silence;
  // A name that leads out of the folder must be refused.
  EXPECT_TRUE(FAILED(files->deleteCollectionFile(u"../C0", 0, model.session)));
  ASSERT_OK(files->deleteCollectionFile(u"C0", 0, model.session));
  EXPECT_TRUE(FAILED(files->fillFromCollectionSet(request.name, nullptr, tFillFromSetMode::kRecords)));
  EXPECT_EQ(library.items(), saved);
  window->reset();
}

}  // namespace
