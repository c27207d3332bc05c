/*
 * Tests catalogs through their wrapper classes, from settings, passwords and collections to the
 * choosing dialog, a full disk and repair. The Catalog fixture gives each test its own catalog
 * file, and its helpers tell which records a collection shows and whether the database is still
 * open. RepairedCatalog builds on it by damaging bytes of the closed file, reopening it and
 * comparing what the repair leaves. Dialogs are answered by callbacks, which must be set up before
 * the call that shows the dialog.
 */
#include <gmock/gmock.h>

#include <optional>
#include <thread>

#include "base/product/product_info.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_tag.h"
#include "model/catalog/choose_catalog_dialog.h"
#include "model/catalog/super_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/system/file_system.h"
#include "services/databases/repair_copy.h"
#include "tests/support/full_disk.h"
#include "tests/support/gui.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/test_resources.h"

namespace {

// Makes the program appear to have a user interface for as long as the object lives. The old state
// is taken by the initializer of before, which runs ahead of the constructor's body, and the
// destructor puts it back.
struct WithWindows {
  WithWindows() {
    ProductInfo info = before;
    info.hasUI = true;
    updSetInfo(info);
  }
  ~WithWindows() { updSetInfo(before); }
  const ProductInfo before = productInfo();
};

class Catalog : public testing::Test, public StartedModel {
 protected:
  // Lists at most the first 100 records in the order the collection has them, which is enough for
  // the few that these tests add.
  static std::vector<int32_t> shown(CCatalogCollection* collection) {
    CInterfacePtr<IUnsortedIDList> ids;
    EXPECT_EQ(collection->peekIAssetTagCollection()->getRecordIDs(0, 100, ids.out()), S_OK);
    return *id_lists::read(ids);
  }

  bool isOpen() const {
    bool open = false;
    return SUCCEEDED(file->queryWritable(&open)) && open;
  }

  TestCatalog file;
};

TEST_F(Catalog, StoresValidSettingsAndRefusesOthers) {
  {
    const auto collection = collectionOf(file);
    const auto catalog = catalogIn(collection);
    EXPECT_TRUE(catalog->setName("Pictures") && catalog->setNativeThumbnailSize(1024));
    EXPECT_EQ(errorOfCall(catalog->setName("")), 45222);
    EXPECT_EQ(errorOfCall(catalog->setNativeThumbnailSize(15)), 45225);
    EXPECT_EQ(errorOfCall(catalog->setCentralAssetLocationUsage(4)), 1003);
    EXPECT_EQ(errorOfCall(catalog->setWriteMetadataToAssets(3)), 28);
    CXString reply;
    EXPECT_EQ(errorOfCall(catalog->sendMessage("module", "message", "", &reply)), 254);
    EXPECT_TRUE(catalog->setWriteAccessPassword("secret"));
  }
  file.reopen();
  const auto catalog = catalogIn(collectionOf(file));
  CXString name;
  uint32_t size = 0;
  EXPECT_TRUE(catalog->getName(&name) && catalog->getNativeThumbnailSize(&size));
  EXPECT_TRUE(name == u"Pictures" && size == 1024);
  // The password makes the reopened catalog locked: changing it fails until unlock() succeeds,
  // while the name and size above can be read.
  EXPECT_EQ(errorOfCall(catalog->setWriteAccessPassword("other")), 45229);
  EXPECT_EQ(errorOfCall(catalog->unlock("wrong")), 45228);
  EXPECT_TRUE(catalog->unlock("secret") && catalog->setWriteAccessPassword("other"));
}

TEST_F(Catalog, ClosesWithTheLastCollectionOverItsDatabase) {
  auto first = collectionOf(file);
  auto second = collectionOf(file);
  EXPECT_TRUE(catalogIn(first)->equals(catalogIn(second)));
  // Two collections share one catalog, so releasing the first must leave it open, and a third must
  // get the same ICatalog. Only the release of the second closes it.
  first.release();
  EXPECT_EQ(collectionOf(file)->peekICatalog(), second->peekICatalog());
  EXPECT_TRUE(second->findAll() && isOpen());
  second.release();
  EXPECT_FALSE(isOpen());
}

TEST_F(Catalog, StoresItsPropertiesAlthoughTheNewLocationCannotBeReached) {
  file->closeCatalog();
  CInterfacePtr<IDatabase> managed;
  CRefPtr<CCatalogCollection> collection;
  ASSERT_EQ(CPictara::g_pILocalDBMgrCommands->openCatalogFile(newFileRef(file.path()), managed.out()), S_OK);
  ASSERT_TRUE(CCatalogCollection::createFromLocalDatabase(managed, collection.out()));
  const auto catalog = catalogIn(collection);
  CInterfacePtr<IPack> properties;
  ASSERT_TRUE(catalog->getProperties(properties.out()));
  // Usage 3 with a location that cannot be loaded: setProperties() must store both, drop the
  // failed registration and leave no error pending.
  ASSERT_TRUE(packs::put(properties, "CALS"_fcc, 3, "CALO"_fcc, std::vector<uint8_t>{1, 2, 3}));
  EXPECT_TRUE(catalog->setProperties(properties));
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST_F(Catalog, FindsSortsAndMovesRecords) {
  const int32_t pear = file.addRecord("pear");
  const int32_t apple = file.addRecord("apple");
  const int32_t plum = file.addRecord("plum");
  const auto collection = collectionOf(file);
  CXString field;
  ASSERT_TRUE(collection->setSorting("Record Name") && collection->getSorting(&field));
  EXPECT_EQ(field, u"Record Name");
  EXPECT_EQ(shown(collection), (std::vector{apple, pear, plum}));
  // Moves plum to the front of apple, pear, plum. The copy is taken after this and before find(),
  // so it must keep plum, apple, pear while the original shrinks to pear.
  ASSERT_TRUE(collection->moveRecordByID(plum, 0));
  CRefPtr<CCatalogCollection> copy;
  ASSERT_TRUE(collection->cloneCatalogCollection(copy.out()));

  ASSERT_TRUE(collection->find("\"Record Name\" is \"pear\"", tQueryCombine::kReplace, nullptr)) << pendingErrorCode();
  EXPECT_EQ(shown(collection), std::vector{pear});
  CInterfacePtr<IAssetTag> notFound;
  EXPECT_TRUE(collection->getAssetTagByID(plum, notFound.out()));
  EXPECT_EQ(shown(copy), (std::vector{plum, apple, pear}));
}

TEST_F(Catalog, WrappersAnswerWithTheirErrorWhenAnotherThreadClosesIt) {
  const auto collection = collectionOf(file);
  const auto catalog = catalogIn(collection);
  CXString name;
  std::thread closer([&] { file->closeCatalog(); });
  // Keeps making collections until the catalog is closed and the call fails. getName() runs beside
  // it unchecked, since either outcome is allowed during the race.
  for (CRefPtr<CCatalogCollection> sibling; collection->newCatalogCollectionAllRecords(sibling.out());) {
    catalog->getName(&name);
  }
  closer.join();
  // The loop may leave the error of its last call pending, which could be mistaken for that of the
  // calls below.
  uerIgnoreError();
  EXPECT_EQ(errorOfCall(collection->findAll()), 45231);
  EXPECT_EQ(errorOfCall(catalog->getName(&name)), 3003);
  EXPECT_FALSE(CCatalogCollection::isValidCatalogCollection(collection));
}

TEST_F(Catalog, ACopyOfASuperCollectionHoldsTheGivenRecordsAndKeepsTheCatalogOpen) {
  file.addRecord("left out");
  const int32_t kept = file.addRecord("kept");
  CRefPtr<CSuperCollection> original;
  CRefPtr<CSuperCollection> copy;
  int32_t catalogID = 0;
  ASSERT_TRUE(CSuperCollection::createEmptySuperCollection(original.out()));
  EXPECT_TRUE(original->cloneSuperCollection(copy.out(), {}));
  ASSERT_TRUE(original->addDirectCatalog(file.get(), &catalogID));
  // Only one of the two records is given, hence the count of 1. After the original is released,
  // the copy alone holds the catalog open.
  ASSERT_TRUE(original->cloneSuperCollection(copy.out(), std::vector<tRecordRec>{{catalogID, kept}}));
  original.release();

  int32_t count = 0;
  EXPECT_TRUE(copy->getCount(&count) && isOpen());
  EXPECT_EQ(count, 1);
  copy.release();
  EXPECT_FALSE(isOpen());
}

TEST_F(Catalog, IsChosenFromThoseThatTheFilterAdmits) {
  const TestProgram program;
  const TestCatalog other;
  const auto wanted = collectionOf(other);
  CRefPtr<CMultiCatalogCollection> both;
  ASSERT_TRUE(session->newMultiCatalogCollection(both.out()));
  ASSERT_TRUE(both->addCatalogCollection(collectionOf(file)) && both->addCatalogCollection(wanted));

  CChooseCatalogDialogFromMCC dialog(
      {.collection = both,
       .usage = tModificationUsage::kCatalogAssets,
       .filter = [&](ICatalog* catalog, tModificationUsage) { return catalog == wanted->peekICatalog(); }});
  const WhenDialogShows user([](CUI_Dialog& shown) { shown.EndDialog(kDialogOK); });
  ASSERT_EQ(dialog.DoModalDialog(), kDialogOK);
  // The collection of file was added first and has index 0, wanted has 1. The filter leaves a
  // single row, row 0, so 1 shows that the answer is the index in the collection and not the row.
  EXPECT_EQ(dialog.GetSelected_SC_Idx(), 1);
  EXPECT_FALSE(dialog.GetSelectedHandlingSet().isEmpty());

  // Both catalogs have the same name.
  for (const auto& chosen : {collectionOf(file), wanted}) {
    std::vector<int32_t> indexes;
    // The filtered run comes first, as it forces the choice that ExitDialog() saves; the
    // unfiltered one must then preselect the same catalog. By name alone both would match, so this
    // rests on the saved reference.
    for (const bool filters : {true, false}) {
      t_CatalogDialogParamMCC offer{.collection = both, .usage = tModificationUsage::kCatalogAssets};
      if (filters) offer.filter = [&](ICatalog* catalog, auto) { return catalog == chosen->peekICatalog(); };
      CChooseCatalogDialogFromMCC again(offer);
      const WhenDialogShows next([](CUI_Dialog& shown) { shown.EndDialog(kDialogOK); });
      ASSERT_EQ(again.DoModalDialog(), kDialogOK);
      indexes.push_back(again.GetSelected_SC_Idx());
    }
    EXPECT_EQ(indexes[0], indexes[1]);
  }
  both->close();
}

TEST_F(Catalog, AFullDiskCostsNoChangeIfTheUserMakesRoomBeforeClosing) {
  const TestProgram program;
  const WithWindows withWindows;
  // In the first round space is freed while the question is open, so the record survives. In the
  // second the change is discarded with the disk still full, which leaves 1 record after both
  // rounds.
  for (const bool makesRoom : {true, false}) {
    const auto collection = collectionOf(file);
    file.addRecord("late");
    std::optional<FullDisk> disk(std::in_place);
    const WhenDialogShows user([&](CUI_Dialog& question) {
      if (makesRoom) disk.reset();
      constexpr int32_t kDiscard = 3;
      question.EndDialog(makesRoom ? kDialogOK : kDiscard);
    });
    collection->reset();
    disk.reset();
    file.reopen();
  }
  EXPECT_EQ(shown(collectionOf(file)).size(), 1u);
}

class RepairedCatalog : public Catalog {
 protected:
  /// Its spelling is in the record only, as indexes fold it.
  static constexpr std::u16string_view kName = u"UnMistakable";

  // Leaves the catalog closed, with its sound content in intact. The file written last takes the
  // first name for a damaged copy, so a repair must choose the next one, which kept() reads.
  RepairedCatalog() {
    file.addRecord("one");
    file.addRecord(CXString(kName));
    file->closeCatalog();
    intact = readTestFile(file.path());
    writeTestFile(file.folder() / "Test (damaged).kcf", "of an earlier repair");
  }

  // Searches for the UTF-16 bytes of the name, 12 characters or 24 bytes, and overwrites the first
  // byte of each match. The length stays the same, so nothing else in the file shifts.
  std::string withBrokenRecord() const {
    std::string content = intact;
    const std::string_view name(reinterpret_cast<const char*>(kName.data()), kName.size() * sizeof(char16_t));
    size_t found = 0;
    for (size_t at = content.find(name); at != std::string::npos; at = content.find(name, at + 1), ++found) {
      content[at] = '?';
    }
    EXPECT_GT(found, 0u);
    return content;
  }

  /// Agrees to each question, and answers what the last dialog says.
  template <class Repair>
  std::string outcomeOf(int dialogs, Repair repair) {
    constexpr int32_t kMessageItem = 5;
    std::string text;
    std::vector<std::unique_ptr<WhenDialogShows>> readers;
    // With dialogs at 2, the first one is confirmed and installs a reader for the second, whose
    // text is the one returned. Readers are held by pointer, so the one that is running stays in
    // place when the vector grows.
    std::function<void(CUI_Dialog&)> read = [&](CUI_Dialog& dialog) {
      text = dialog.GetItemText(kMessageItem).toUtf8();
      dialog.EndDialog(kDialogOK);
      if (--dialogs > 0) readers.push_back(std::make_unique<WhenDialogShows>(read));
    };
    readers.push_back(std::make_unique<WhenDialogShows>(read));
    EXPECT_TRUE(repair());
    return text;
  }

  std::string kept() const {
    const std::string path = file.folder() / "Test (damaged 2).kcf";
    return platform::exists(path) ? readTestFile(path) : std::string();
  }

  const TestProgram program;
  const WithWindows withWindows;
  std::string intact;
};

TEST_F(RepairedCatalog, KeepsTheDamagedFileAndTellsWhatIsLost) {
  // The bytes appended at the end check that the damaged file is kept in full and not just as far
  // as its header counts.
  const std::string damaged = withBrokenRecord() + "more than the header allows";
  writeTestFile(file.path(), damaged);
  file.reopen();
  const std::string outcome = outcomeOf(2, [this] { return CCatalog::checkAndRepairDatabase(file.get()); });
  EXPECT_THAT(outcome, testing::AllOf(testing::HasSubstr("now: 1."), testing::HasSubstr("Test (damaged 2).kcf")));
  EXPECT_TRUE(kept() == damaged);
  EXPECT_EQ(file.folder().read("Test (damaged).kcf"), "of an earlier repair");
}

TEST_F(RepairedCatalog, DoesTheSameWhenItIsRepairedOnPurpose) {
  const auto repair = [this] { return catalogIn(collectionOf(file))->rebuild(); };
  file.reopen();
  EXPECT_THAT(outcomeOf(1, repair), testing::HasSubstr("Nothing in it was lost"));
  EXPECT_TRUE(kept().empty());

  file->closeCatalog();
  writeTestFile(file.path(), withBrokenRecord());
  file.reopen();
  EXPECT_THAT(outcomeOf(1, repair), testing::AllOf(testing::HasSubstr("now: 1."),
                                                   testing::HasSubstr("Dropped, since they could not be read: 1.")));
  EXPECT_FALSE(kept().empty());
}

TEST_F(RepairedCatalog, KeepsTheDamagedFileAlsoWhereNobodyCanBeAsked) {
  const auto repair = [this] { return file->repairCatalog(nullptr); };
  file.reopen();
  // No dialog reader is installed, so the repair has to finish without a question.
  EXPECT_OK(duRepairKeepingCopy(file.get(), repair));
  EXPECT_TRUE(kept().empty());

  file->closeCatalog();
  writeTestFile(file.path(), withBrokenRecord());
  file.reopen();
  EXPECT_OK(duRepairKeepingCopy(file.get(), repair));
  EXPECT_FALSE(kept().empty());
}

}  // namespace
