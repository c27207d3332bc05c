// Cataloging an asset that holds others, and cataloging it again.
#include <gmock/gmock.h>

#include "base/com/registry.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/assets/zip_assets.h"
#include "model/record/record_list.h"
#include "operations/catalogs/catalog_helpers.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/cataloging_rig.h"
#include "tests/workers/sample_converter.h"

namespace {

using namespace cataloging;
using testing::ElementsAre;

struct SampleModule {
  const bool registered = comregRegisterModule(SAMPLE_CONVERTER);
};

class SubAssets : public SampleModule, public CatalogingTest {
 protected:
  /// Answers the records whose assets have gone.
  std::vector<int32_t> catalogAgain(int32_t container, IAssetAccess* asset) {
    CRecordList orphans;
    int32_t catalogID = 0;
    EXPECT_TRUE(duGetDatabaseID(catalog(), &catalogID));
    EXPECT_TRUE(
        CCataloger(env_, catalog(), categories())
            .CatalogAsset(model_.session, record(container), asset, nullptr, true, &orphans, CCataloger::kNoCategory));
    const auto ids = orphans.recordIDs(catalogID);
    return {ids.begin(), ids.end()};
  }
};

TEST_F(SubAssets, AreLinkedBothWaysAndOfferedForDeletionOnceTheyHaveGone) {
  for (const char* name : {"book.txt", "book.txt.parts/1.txt", "book.txt.parts/2.txt"}) files_.write(name, "text");
  ASSERT_EQ(env_->assetStoreMgr->SetStoreActive(CLSID_SampleConverter, true), S_OK);
  const auto book = access("book.txt");
  const auto reports = run("book.txt");
  ASSERT_EQ(reports.size(), 3u);
  const int32_t container = reports[0].recordID;
  const int32_t kept = reports[1].recordID;
  const int32_t gone = reports[2].recordID;
  const SubAssetLinks links(env_, [this](int32_t id) { return record(id); });
  EXPECT_THAT(links.recordsBelow(record(container)), ElementsAre(kept, gone));
  CAssetXRefField masters;
  EXPECT_TRUE(masters.initFromAssetTagField(record(kept), record_field_uid::kRelatedMasterAssets) &&
              masters.findAssetXRef({}, container));

  ASSERT_EQ(access("book.txt.parts/2.txt")->Delete(), S_OK);
  EXPECT_THAT(catalogAgain(container, book), ElementsAre(gone));
  EXPECT_THAT(links.recordsBelow(record(container)), ElementsAre(kept));
}

TEST_F(SubAssets, AreLeftAloneWhileTheirStoreIsOff) {
  files_.write("a.txt", "text");
  files_.write("b.txt", "text");
  ASSERT_EQ(std::system(("cd '" + files_.path() + "' && zip -q x.zip a.txt b.txt").c_str()), 0);
  const auto reports = run("x.zip");
  ASSERT_EQ(reports.size(), 3u);
  ASSERT_EQ(std::system(("cd '" + files_.path() + "' && zip -qd x.zip b.txt").c_str()), 0);
  const auto archive = access("x.zip");
  env_->assetStoreMgr->SetStoreActive(CLSID_ZipArchiveStore, false);
  EXPECT_THAT(catalogAgain(reports[0].recordID, archive), ElementsAre());
  env_->assetStoreMgr->SetStoreActive(CLSID_ZipArchiveStore, true);
  EXPECT_THAT(catalogAgain(reports[0].recordID, archive), ElementsAre(reports[2].recordID));
}

}  // namespace
