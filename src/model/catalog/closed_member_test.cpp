// A collection of several catalogs, one of which closes while the others are used.
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "model/catalog/choose_catalog_dialog.h"
#include "model/collection/multi_catalog_collection.h"
#include "tests/support/gui.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/test_resources.h"

namespace {

class ClosedMember : public testing::Test, public StartedModel {
 protected:
  ClosedMember() {
    EXPECT_TRUE(session->newMultiCatalogCollection(all.out()));
    for (const TestCatalog& file : files) {
      members.push_back(collectionOf(file));
      EXPECT_TRUE(all->addCatalogCollection(members.back()));
    }
  }

  int32_t firstID() const {
    std::vector<int32_t> ids;
    return all->getCatalogIDs(&ids) ? ids.at(0) : 0;
  }

  ICatalog* catalogAt(int32_t index) const {
    CRefPtr<CCatalog> catalog;
    return all->getCatalog(index, catalog.out()) ? catalog->peekICatalog() : nullptr;
  }

  const TestCatalog files[3];
  CRefPtr<CMultiCatalogCollection> all;
  std::vector<CRefPtr<CCatalogCollection>> members;
};

TEST_F(ClosedMember, LeavesNoGapBetweenTheOthers) {
  // As the super collection of a server does when it hears of it.
  ASSERT_OK(all->peekIAssetTagSuperCollection()->removeCatalogByID(firstID()));
  EXPECT_EQ(catalogAt(0), members[1]->peekICatalog());
  EXPECT_EQ(catalogAt(1), members[2]->peekICatalog());
}

TEST_F(ClosedMember, DoesNotHaveAnotherCatalogChosen) {
  const TestProgram program;
  ICatalog* const wanted = members[1]->peekICatalog();
  CChooseCatalogDialogFromMCC dialog({.collection = all, .usage = tModificationUsage::kImport, .catalogIndex = 1});
  const WhenDialogShows user([&](CUI_Dialog& shown) {
    EXPECT_TRUE(all->removeCatalogCollectionByCatalogID(firstID()));
    shown.EndDialog(kDialogOK);
  });
  ASSERT_EQ(dialog.DoModalDialog(), kDialogOK);
  EXPECT_EQ(catalogAt(dialog.GetSelected_SC_Idx()), wanted);
}

}  // namespace
