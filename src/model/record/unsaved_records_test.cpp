// Records whose catalog refuses something, or can't tell of them for a while.
#include "model/catalog/catalog.h"
#include "model/record/records_test_support.h"
#include "tests/support/temp_folder.h"

namespace {

using namespace records_testing;

// The order of the members matters: the model starts before the catalog opens, and the catalog
// goes before the model ends and the folder is removed.
class UnsavedRecords : public testing::Test {
 protected:
  TempFolder folder;
  StartedModel model;
  OpenCatalog catalog{folder / "a.kcf"};
};

// A value that could not be saved stays in its CRecord, and a later save still writes it.
TEST_F(UnsavedRecords, KeepTheirValuesUntilTheRecordIsBack) {
  CRefPtr<CCatalog> settings;
  ASSERT_TRUE(catalog.collection->getCatalog(settings.out()) && settings->setKeepDeleted(true));
  const int32_t id = catalog.add("old");
  const auto writer = catalog.record(id);
  ASSERT_TRUE(fieldOf(writer, record_field_uid::kRecordName)->setValue(CXString("new")));
  // Deletes through a second object, so `writer` learns of it only when it saves.
  ASSERT_TRUE(catalog.record(id)->deleteRecord(false));
  // Twice, as the first refusal must neither drop the pending value nor change the error.
  for (int attempt = 0; attempt < 2; ++attempt) EXPECT_REFUSED(writer->save(), Error::kRecordNotFound);

  ASSERT_TRUE(settings->recoverDeletedRecords());
  // The catalog still has the old name, so "new" exists in `writer` alone until the next save.
  EXPECT_EQ(nameOf(catalog.record(id)), "old");
  ASSERT_TRUE(writer->save()) << pendingErrorCode();
  EXPECT_EQ(nameOf(catalog.record(id)), "new");
}

// Asking to delete the asset too fails for a record without a file, and the count stays 1. Without
// that wish the same record goes, and the count falls to 0.
TEST_F(UnsavedRecords, StayInTheirCollectionWhenTheyCannotBeDeleted) {
  const int32_t id = catalog.add("without a file");
  int32_t count = 0;
  EXPECT_FALSE(catalog.records->removeRecordByID(id, {}, true));
  uerIgnoreError();
  EXPECT_TRUE(catalog.records->countRecord(&count) && count == 1);
  EXPECT_TRUE(catalog.records->removeRecordByID(id, {}, false));
  EXPECT_TRUE(catalog.records->countRecord(&count) && count == 0);
}

}  // namespace
