// What an import takes out of the catalog again with a line that has failed.
#include <gtest/gtest.h>

#include "base/values/stream_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/notify/update_source.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/export.h"
#include "operations/exchange/import.h"
#include "operations/saving/record_finder.h"
#include "platform/com/com_object.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

/// Files a record of his own under the category as soon as the imported one is there.
class Colleague final : public ComObject<INotifyTableRecords> {
 public:
  // Both arguments must outlive the object: the catalog is held by reference, and `own` is the ID
  // of a record that already exists.
  Colleague(const TestCatalogObject& catalog, int32_t own) : catalog_(catalog), own_(own) {}

  // Runs while the import is still at work on its line. The lookup by path succeeds only if the
  // import has created "Trips:Rome" before it adds the record.
  HRESULT recordAdded(int32_t) override {
    const auto record = RecordFinder(catalog_.catalog).find(own_);
    int32_t category = 0;
    EXPECT_OK(catalog_.categories->findCategoryByPath("Trips:Rome", kTopLevelCategory, &category));
    EXPECT_OK(record.as<IAssetTagCategories>()->addCategory(category));
    return record->saveRecord();
  }
  HRESULT recordUpdated(int32_t) override { return S_OK; }
  HRESULT recordDeleted(int32_t) override { return S_OK; }

 private:
  const TestCatalogObject& catalog_;
  const int32_t own_;
};

// The import is made to fail late: its collection is already closed, so the new record cannot join
// it. By then the line has created its categories, and the test looks at which of them are left.
TEST(FailedLines, LeaveTheCategoriesThatOthersUseByThen) {
  const StartedModel model;
  TestCatalogObject source;
  TestCatalogObject target;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(target.catalog, &env));
  const auto stream = newMemoryStream();
  CExport writer;
  ASSERT_TRUE(writer.initialize(env, source.catalog, source.categories, stream, true, LayoutKind::kRecords, true) &&
              writer.exportAssetTag(RecordFinder(source.catalog).find(source.addRecord("photo", {}, "Trips:Rome"))));
  // Added before any listener is attached, so the colleague hears only of the imported record.
  const int32_t own = target.addRecord("own");
  CInterfacePtr<IAssetTagCollection> closed;
  ASSERT_TRUE(duCreateAssetTagCollection(target.catalog, closed.out()));
  ASSERT_OK(closed->close());

  // The unused case has to come first. The other one leaves "Trips" in the catalog with `own`
  // filed under it, and both checks of the unused case would then fail.
  for (const bool isUsed : {false, true}) {
    CInterfacePtr<ITable> table;
    ASSERT_OK(target.file->getTable(table_name::kAssetRecords, table.out()));
    const auto colleague = makeObject<Colleague>(target, own);
    if (isUsed) {
      ASSERT_OK(table.as<IUpdateSource>()->addListener(INotifyTableRecords::kIID, colleague->unknown()));
    }
    CImport reader;
    EXPECT_FALSE(
        reader.initialize(env, target.catalog, target.categories, closed, stream, LayoutKind::kRecords, true) &&
        reader.ImportAssetTags(nullptr));
    if (isUsed) {
      ASSERT_OK(table.as<IUpdateSource>()->removeListener(colleague->unknown()));
    }
    bool exists = false;
    int32_t count = 0;
    EXPECT_OK(target.categories->categoryNameExists("Trips", &exists));
    EXPECT_EQ(exists, isUsed);
    EXPECT_OK(RecordFinder(target.catalog).find(own).as<IAssetTagCategories>()->countCategories(&count));
    // The flag counts as 0 or 1 here: `own` is in no category, or in "Trips:Rome" alone.
    EXPECT_EQ(count, isUsed);
  }
}

}  // namespace
