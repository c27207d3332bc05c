// What one unreadable sector costs the categories, which may all lie in it.
#include "engine/catalog/catalog_test_support.h"
#include "engine/storage/container/container.h"
#include "engine/storage/master/definition_keys.h"
#include "engine/values/stored_lists.h"

namespace catalog_test {
namespace {

using IDs = std::vector<int32_t>;

// Each test runs with the format version in its parameter. `damage` leaves `catalog` closed, so a
// test has to put an open one there before it uses the other helpers again.
class LostCategories : public testing::TestWithParam<uint16_t> {
 protected:
  void SetUp() override {
    const auto made = makeObject<CCommonDatabase>();
    // The version must be set before the file is created, as it decides how that is laid out.
    made->setFormatForCreation({.version = GetParam()});
    ASSERT_OK(made->createWithLayout(nullptr, newFileRef(path)));
    catalog = made;
  }

  int32_t add(const CXString& name, int32_t parentID = kTopLevelCategory) const {
    int32_t id = 0;
    EXPECT_OK(catalog->createCategory(parentID, name, &id));
    return id;
  }

  int32_t addPhoto(const IDs& categories) const {
    const auto photo = newRecord();
    int32_t id = 0;
    WriteRecordIDListField(photo, categories);
    EXPECT_OK(catalog->tables().tableAs<ITable>(table_name::kAssetRecords)->addRecord(photo, &id));
    return id;
  }

  IDs categoriesOf(int32_t photo) const {
    CInterfacePtr<IRecord> record;
    const auto photos = catalog->tables().tableAs<ITableBrowsing>(table_name::kAssetRecords);
    EXPECT_OK(photos->getRecord(photo, nullptr, record.out()));
    return ReadRecordIDListField(record).value();
  }

  IDs photosIn(int32_t category) const {
    return recordsInCategory(catalog->tables().tableAs<ITableBrowsing>(table_name::kAssetRecords), category);
  }

  /// Closes the catalog. `spoil` gets its file, and where the records of the categories begin.
  void damage(const std::function<void(std::string& file, size_t categories)>& spoil) {
    // The master table is asked for the file number while the catalog is still open. The container
    // is opened by itself after the close, to look up the first page of that file.
    int32_t file = 0;
    ASSERT_OK(
        catalog->masterTable().getTableFile(table_name::kCategories, definition_key::kRecordFile, &file, nullptr));
    ASSERT_OK(catalog->closeCatalog());
    const auto container = storage::Container::open({}, ContainerKind::kCatalog, path);
    const uint64_t page = container->superPage().maps().map(file).front();
    container->close();
    std::string content = readTestFile(path);
    spoil(content, page * storage::kPageSize);
    writeTestFile(path, content);
  }

  /// The last number that was given out, and the first records.
  void loseFirstSector() {
    damage([](std::string& file, size_t categories) { std::fill_n(&file[categories], storage::kBlockSize, '\0'); });

    catalog = makeObject<CCommonDatabase>();
    ASSERT_OK(catalog->open(newFileRef(path)));
    // Without this check, a sector that held nothing of use would let the tests pass with no
    // damage to repair.
    ASSERT_TRUE(isDamaged(catalog));
    ASSERT_OK(catalog->repairCatalog(nullptr));
  }

  TempFolder folder;
  const std::string path = folder / "Test.kcf";
  CInterfacePtr<CCommonDatabase> catalog;
};

// The photo lists Anna alone but has to be found in the related category as well. So the repair
// must bring back the relation between the two, not just their names and places in the tree.
TEST_P(LostCategories, ComeBackWithTheirPhotos) {
  const int32_t people = add(u"People");
  const int32_t anna = add(u"Anna", people);
  int32_t related = 0;
  ASSERT_OK(catalog->createRelatedCategory(kTopLevelCategory, anna, u"Sister", &related));
  const int32_t photo = addPhoto({anna});
  const std::string tree = treeOf(catalog);

  loseFirstSector();
  EXPECT_EQ(treeOf(catalog), tree);
  EXPECT_EQ(categoriesOf(photo), IDs{anna});
  EXPECT_EQ(photosIn(related), IDs{photo});
}

// The tree comes from its cache, so nobody sees the damage.
TEST_P(LostCategories, AreInACopyToo) {
  const int32_t anna = add(u"Anna", add(u"People"));
  const int32_t photo = addPhoto({anna});
  const std::string tree = treeOf(catalog);
  // The search starts at the records of the categories, so an earlier occurrence of the name in
  // the file is passed over. One flipped bit is enough to spoil the record. If the name is not
  // found, `at` throws, so the test cannot go on with a sound file.
  damage([](std::string& file, size_t categories) {
    constexpr std::u16string_view kName = u"Anna";
    const std::string name(reinterpret_cast<const char*>(kName.data()), kName.size() * sizeof(char16_t));
    file.at(file.find(name, categories)) ^= 1;
  });
  const auto damaged = makeObject<CCommonDatabase>();
  ASSERT_OK(damaged->open(newFileRef(path)));

  catalog = makeObject<CCommonDatabase>();
  ASSERT_OK(catalog->copyFrom(damaged, newFileRef(folder / "Copy.kcf"), nullptr, nullptr));
  EXPECT_EQ(treeOf(catalog), tree);
  EXPECT_EQ(categoriesOf(photo), IDs{anna});
  EXPECT_EQ(photosIn(anna), IDs{photo});
}

// Records go on to list a category that has been deleted, and roles and saved searches know one by its number.
TEST_P(LostCategories, LeaveTheNumbersOfDeletedOnesUnused) {
  // If the repair let the number of Anna be given out again, Bert would get it, and with it the
  // photo that was filed under her.
  const int32_t deleted = add(u"Anna");
  const int32_t photo = addPhoto({deleted});
  ASSERT_OK(catalog->deleteCategory(deleted));
  loseFirstSector();
  EXPECT_EQ(photosIn(add(u"Bert")), IDs{});
  EXPECT_EQ(categoriesOf(photo), IDs{});
}

// The first argument is empty, which leaves the suite without a prefix. Each test runs once for
// the current format and once for the old one.
INSTANTIATE_TEST_SUITE_P(, LostCategories, testing::Values(kCurrentFormatVersion, kOldFormatVersion));

}  // namespace
}  // namespace catalog_test
