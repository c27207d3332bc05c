// Copies that were made while a catalog was being changed, so that parts of them are older than the others.
#include "engine/catalog/catalog_test_support.h"
#include "engine/storage/btree/btree.h"
#include "engine/storage/container/container.h"
#include "engine/storage/index/sort_map.h"
#include "engine/tables/common_table.h"
#include "engine/values/stored_lists.h"
#include "platform/system/file_system.h"

namespace catalog_test {
namespace {

using namespace record_field_id;
using storage::kPageSize;

/// By logical file. Without the second copy of the definitions, which may be older.
std::map<int32_t, CLFileMap> pagesIn(const std::string& path) {
  constexpr int32_t kSafetyCopy = 4092;
  const auto container = storage::Container::open({}, ContainerKind::kCatalog, path);
  const CPageMaps& maps = container->superPage().maps();
  std::map<int32_t, CLFileMap> pages;
  for (int32_t file = 1; file < kSafetyCopy; ++file) {
    if (maps.length(file) > 0) pages[file] = maps.map(file);
  }
  return pages;
}

TEST(TornCopies, AreDamagedWhicheverIndexIsOlder) {
  TestCatalog catalog;
  const auto write = [&](int32_t id, const CXString& text) {
    const auto values = newRecord();
    for (const int32_t field : {kCaption, kDescription}) values->putString(field, text);
    EXPECT_OK(catalog.table()->updateRecord(id, values));
  };
  const auto closedFile = [&] {
    EXPECT_OK(catalog->closeCatalog());
    return readTestFile(catalog.path());
  };
  std::vector<int32_t> ids;
  for (int32_t number = 0; number < 100; ++number) ids.push_back(catalog.addRecord(CXString(number)));
  ASSERT_OK(catalog.table()->setFieldIndexKind(kDescription, index_bits::kWords));
  ASSERT_OK(catalog.table()->buildFieldIndexNoFlag(kDescription, nullptr, false));
  for (size_t at = 0; at < ids.size(); at += 2) write(ids[at], u"before");
  // Its record goes on to list the category.
  const int32_t category = catalog.addCategory(u"deleted");
  const auto filed = newRecord();
  WriteRecordIDListField(filed, std::array{category});
  ASSERT_OK(catalog.table()->updateRecord(ids[1], filed));
  ASSERT_OK(catalog.as<IDBCategories>()->deleteCategory(category));
  const std::string early = closedFile();

  catalog.reopen();
  for (size_t at = 0; at < ids.size(); at += 3) write(ids[at], u"and after");
  for (size_t at = 0; at < ids.size(); at += 25) ASSERT_OK(catalog.table()->deleteRecord(ids[at]));
  write(catalog.addRecord(u"new"), u"new");
  ASSERT_OK(catalog.as<IQorDB>()->commitForShutdown());
  const std::string journal = readTestFile(catalog.path() + "-journal");
  const std::string late = closedFile();

  const std::string path = catalog.folder() / "Copy.kcf";
  const auto opensAsDamaged = [&](const std::string& copy) {
    writeTestFile(path, copy);
    writeTestFile(path + "-journal", journal);
    return isDamaged(openTestCatalog(path));
  };
  EXPECT_FALSE(opensAsDamaged(late));
  int torn = 0;
  for (const auto& [file, pages] : pagesIn(catalog.path())) {
    SCOPED_TRACE(file);
    std::string copy = late;
    for (const size_t page : pages) {
      const size_t at = page * kPageSize;
      if (at < early.size()) copy.replace(at, kPageSize, early, at, kPageSize);
    }
    if (copy == late) continue;
    EXPECT_TRUE(opensAsDamaged(copy));
    ++torn;
  }
  EXPECT_GE(torn, 9);
}

// File managers copy a catalog without its journal, and the end of the file last.
TEST(TornCopies, AreDamagedAlsoWithoutAJournal) {
  TestCatalog catalog;
  std::vector<int32_t> ids;
  for (int32_t number = 0; number < 100; ++number) ids.push_back(catalog.addRecord(CXString(1000 + number)));
  const auto closedFile = [&] {
    EXPECT_OK(catalog->closeCatalog());
    return readTestFile(catalog.path());
  };
  const std::string early = closedFile();
  catalog.reopen();
  const auto values = newRecord();
  values->putString(kRecordName, u"2000");
  for (const int32_t id : ids) ASSERT_OK(catalog.table()->updateRecord(id, values));
  const std::string late = closedFile();
  ASSERT_EQ(early.size(), late.size());

  const std::string path = catalog.folder() / "Copy.kcf";
  const auto opensAsDamaged = [&](const std::string& copy) {
    writeTestFile(path, copy);
    return isDamaged(openTestCatalog(path));
  };
  EXPECT_FALSE(opensAsDamaged(early));
  EXPECT_FALSE(opensAsDamaged(late));
  int torn = 0;
  for (size_t at = kPageSize; at < late.size(); at += kPageSize) {
    if (early.compare(at, kPageSize, late, at, kPageSize) == 0) continue;
    torn += opensAsDamaged(early.substr(0, at) + late.substr(at)) ? 1 : 0;
  }
  EXPECT_GE(torn, 2);
}

// An apostrophe ended no word in those.
TEST(TornCopies, AreToldFromOlderCatalogsThatSplitWordsOtherwise) {
  for (const bool isTorn : {false, true}) {
    TestCatalog catalog;
    const int32_t id = catalog.addRecord(u"picture");
    const auto values = newRecord();
    values->putString(kDescription, u"o'clock");
    ASSERT_OK(catalog.table()->updateRecord(id, values));
    ASSERT_OK(catalog.table()->setFieldIndexKind(kDescription, index_bits::kWords));
    ASSERT_OK(catalog.table()->buildFieldIndexNoFlag(kDescription, nullptr, false));

    CInterfacePtr<IStringIndex> words;
    bool exists = false;
    const auto& files = dynamic_cast<CCommonTable&>(*catalog.table()).indexFiles();
    ASSERT_TRUE(files.getStringIndex(kDescription, index_bits::kWords, words.out(), &exists) && exists);
    ASSERT_OK(words->removeWords(u"o'clock", id));
    const IStringIndex::Entry entry{id, foldText(isTorn ? u"o" : u"o'clock", loadSortMap(0))};
    ASSERT_OK(words->addEntries({&entry, 1}));
    int32_t file = 0;
    ASSERT_OK(catalog.as<IMasterTable>()->getIndexValue(table_name::kAssetRecords, kDescription, index_bits::kWords,
                                                        &file, nullptr));
    words.release();
    ASSERT_OK(catalog->closeCatalog());
    {
      const auto container = storage::Container::open({}, ContainerKind::kCatalog, catalog.path());
      {
        const storage::Container::Change change(*container);
        storage::BTree::open(storage::LogicalFile(*container, file)).setNotes({});
      }
      container->close();
    }
    writeTestFile(catalog.path() + "-journal", std::string(1000, 'x'));
    catalog.reopen();
    EXPECT_EQ(isDamaged(catalog.get()), isTorn);
  }
}

}  // namespace
}  // namespace catalog_test
