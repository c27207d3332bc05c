// Cataloging an asset that holds others, and cataloging it again.
#include <gmock/gmock.h>

#include "base/com/registry.h"
#include "cataloging/run/sub_asset_links.h"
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

class SubAssets : public SampleModule, public CatalogingTest {};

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
  int32_t catalogID = 0;
  ASSERT_TRUE(duGetDatabaseID(catalog(), &catalogID));
  const auto orphansNow = [&] {
    CRecordList orphans;
    EXPECT_TRUE(
        CCataloger(env_, catalog(), categories())
            .CatalogAsset(model_.session, record(container), book, nullptr, true, &orphans, CCataloger::kNoCategory));
    return orphans.recordIDs(catalogID);
  };
  env_->assetStoreMgr->SetStoreActive(CLSID_SampleConverter, false);
  EXPECT_THAT(orphansNow(), ElementsAre()) << "nobody can look into the book";
  env_->assetStoreMgr->SetStoreActive(CLSID_SampleConverter, true);
  EXPECT_THAT(orphansNow(), ElementsAre(gone));
  EXPECT_THAT(links.recordsBelow(record(container)), ElementsAre(kept));
}

}  // namespace
