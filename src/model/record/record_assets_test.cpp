#include <filesystem>
#include <fstream>

#include "base/util/scope_guard.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_reference.h"
#include "cataloging/run/asset_helpers.h"
#include "model/catalog/catalog.h"
#include "model/catalog/central_asset_location.h"
#include "model/categories/categories.h"
#include "model/categories/category.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/field_list.h"
#include "model/record/records_test_support.h"
#include "operations/selection/record_values.h"

using namespace records_testing;
using std::filesystem::exists;

namespace {

/// A catalog with the record of one text file, and an empty folder.
class RecordAssets : public testing::Test {
 protected:
  RecordAssets() {
    std::ofstream(folder / "note.txt") << "text";
    std::filesystem::create_directory(folder / "target");
    require(catalog.collection->catalogAsset(assetAt("note.txt"), {}, {}, 0, nullptr, nullptr));
    require(catalog.records->getRecord(0, {}, record.out()));
  }

  CRefPtr<CAsset> assetAt(const std::string& name) {
    const auto asset = makeObject<CAsset>();
    require(asset->initialize(nullptr, session, CXString(folder / name), {}, true));
    return asset;
  }

  std::string pathOfAsset() {
    CRefPtr<CAssetReference> reference;
    CRefPtr<CCatalog> owner;
    CRefPtr<CAsset> asset;
    CXString path;
    require(record->getAssetReference(reference.out()) && catalog.collection->getCatalog(owner.out()));
    require(reference->getAsset(true, owner, asset.out()) && asset->getFilePath(&path));
    return path.toUtf8();
  }

  TempFolder folder;
  StartedModel model;
  CPictaraSession* session = CPictaraSession::peekLocalPictaraSession();
  OpenCatalog catalog{folder / "a.kcf"};
  CRefPtr<CRecord> record;
  CRefPtr<CAsset> result;
  int32_t count = 0;
};

TEST_F(RecordAssets, TheRecordFollowsARenameAndAMoveButNotACopy) {
  ASSERT_TRUE(record->copyAssetTo(assetAt("target"), result.out()));
  EXPECT_TRUE(exists(folder / "target/note.txt"));
  EXPECT_EQ(pathOfAsset(), folder / "note.txt");

  ASSERT_TRUE(record->renameAsset("memo.txt", false));
  EXPECT_EQ(pathOfAsset(), folder / "memo.txt");
  EXPECT_EQ(nameOf(record), "memo.txt");

  ASSERT_TRUE(record->moveAssetTo(assetAt("target"), result.out()));
  EXPECT_EQ(pathOfAsset(), folder / "target/memo.txt");
  EXPECT_FALSE(exists(folder / "memo.txt"));
  EXPECT_TRUE(record->updateAssetReference());

  ASSERT_TRUE(record->deleteRecord(true));
  EXPECT_FALSE(exists(folder / "target/memo.txt"));
}

TEST_F(RecordAssets, TheRecordOfAnXmpFileFollowsTheRenameOfItsPicture) {
  std::ofstream(folder / "note.xmp") << "rating";
  require(catalog.collection->catalogAsset(assetAt("note.xmp"), {}, {}, 0, nullptr, nullptr));
  ASSERT_TRUE(record->renameAsset("memo.txt", false));
  require(catalog.records->getRecord(1, {}, record.out()));
  EXPECT_EQ(pathOfAsset(), folder / "memo.xmp");
  EXPECT_FALSE(exists(folder / "note.xmp"));
}

/// Otherwise the copy would stay in it when its file is filed elsewhere.
TEST_F(RecordAssets, ACopyInAnotherCatalogBringsTheCategoryOfItsFolderAsThatOfTheFolder) {
  OpenCatalog other(folder / "b.kcf");
  CRefPtr<CRecord> copy;
  CInterfacePtr<IAssetTag> tag;
  int32_t category = 0;
  ASSERT_TRUE(other.records->addRecord(record, {}, copy.out()) && copy->getIAssetTag(tag.out()));
  ASSERT_OK(other.collection->peekICategories()->findWindowsDirectoryCategory(folder.path(), &category));
  EXPECT_TRUE(cataloging::isInCategory(queryInterface<IAssetTagCategories>(tag.get()), category));
}

/// As in a folder that has got another name since.
TEST_F(RecordAssets, TheCategoryOfAFolderIsThatOfTheFolderThoughADeletedFileHasBroughtIt) {
  std::ofstream(folder / "target/gone.txt") << "deleted";
  ASSERT_TRUE(catalog.collection->catalogAsset(assetAt("target/gone.txt"), {}, {}, 0, nullptr, nullptr));
  CRefPtr<CRecord> gone;
  CInterfacePtr<IAssetTag> tag;
  int32_t category = 0;
  ICategories* const categories = catalog.collection->peekICategories();
  ASSERT_TRUE(catalog.records->getRecord(1, {}, gone.out()) && gone->getIAssetTag(tag.out()));
  const auto assigned = tag.as<IAssetTagCategories>();
  ASSERT_OK(categories->findWindowsDirectoryCategory(folder / "target", &category));
  ASSERT_OK(assigned->removeCategory(category));
  ASSERT_OK(categories->findWindowsDirectoryCategory(folder.path(), &category));
  ASSERT_OK(assigned->addCategory(category));
  ASSERT_OK(tag->saveRecord());
  std::filesystem::remove(folder / "target/gone.txt");

  OpenCatalog other(folder / "b.kcf");
  CRefPtr<CRecord> copy;
  ASSERT_TRUE(other.records->addRecord(gone, {}, copy.out()) && other.records->addRecord(record, {}, copy.out()));
  EXPECT_OK(other.collection->peekICategories()->findWindowsDirectoryCategory(folder.path(), &category));
}

TEST_F(RecordAssets, AnotherRecordOfTheFileFollowsItsRename) {
  require(record->update(true, {}));
  CRefPtr<CRecord> other;
  require(catalog.records->addRecord(record, {}, other.out()));
  ASSERT_TRUE(record->renameAsset("memo.txt", false));
  require(catalog.records->getRecord(1, {}, record.out()));
  EXPECT_EQ(pathOfAsset(), folder / "memo.txt");
}

CRefPtr<CMultiCatalogCollection>& otherWindow() {
  static CRefPtr<CMultiCatalogCollection> collection;
  return collection;
}

TEST_F(RecordAssets, TheRecordInAnotherWindowFollowsTheRenameOfItsFile) {
  OpenCatalog other(folder / "b.kcf");
  require(other.collection->catalogAsset(assetAt("note.txt"), {}, {}, 0, nullptr, nullptr));
  require(CMultiCatalogCollection::createLocalMultiCatalogCollection(otherWindow().out()) &&
          otherWindow()->addCatalogCollection(other.collection));
  setOpenCollectionsSource([] { return std::vector{otherWindow()}; });
  const ScopeGuard close([] {
    setOpenCollectionsSource(nullptr);
    otherWindow() = nullptr;
  });
  ASSERT_TRUE(record->renameAsset("memo.txt", false));
  EXPECT_EQ(pathOfAsset(), folder / "memo.txt");
  require(other.records->getRecord(0, {}, record.out()));
  EXPECT_EQ(pathOfAsset(), folder / "memo.txt");
}

TEST_F(RecordAssets, ARenameNeverReplacesAnotherFile) {
  std::ofstream(folder / "taken.txt") << "another text";
  const ErrorSilencer quiet;
  EXPECT_FALSE(record->renameAsset("taken.txt", false));
  EXPECT_EQ(std::filesystem::file_size(folder / "taken.txt"), 12u);
  EXPECT_EQ(pathOfAsset(), folder / "note.txt");
}

TEST_F(RecordAssets, AnUpdateReadsTheFileAgain) {
  const auto size = fieldOf(record, record_field_uid::kDataSize);
  const FieldValue before = valueOf(size);
  std::ofstream(folder / "note.txt") << "a longer text";
  ASSERT_TRUE(record->renameAsset("memo.txt", false));
  EXPECT_EQ(nameOf(record), "memo.txt");
  ASSERT_TRUE(record->update(false, {}));
  EXPECT_FALSE(valueOf(size) == before);
}

TEST_F(RecordAssets, AnUpdateLeavesAThumbnailThatAProgramHasPutThere) {
  std::ofstream(folder / "other.txt") << "another text";
  require(catalog.collection->catalogAsset(assetAt("other.txt"), {}, {}, 0, nullptr, nullptr));
  CRefPtr<CRecord> other;
  require(catalog.records->getRecord(1, {}, other.out()));
  const FieldValue chosen = valueOf(fieldOf(other, record_field_uid::kThumbnail));
  const auto thumbnail = fieldOf(record, record_field_uid::kThumbnail);
  ASSERT_FALSE(valueOf(thumbnail) == chosen);
  const FieldValue damaged = BytesValue{9, 8, 7, 6};
  const FieldValue writtenBack = valueOf(thumbnail);
  std::string text = "text";
  for (const FieldValue& value : {writtenBack, chosen, damaged}) {
    ASSERT_TRUE(thumbnail->setValue(value) && record->save());
    std::ofstream(folder / "note.txt") << (text += " and more");
    ASSERT_TRUE(record->update(false, {}));
    EXPECT_EQ(valueOf(thumbnail) == value, value == chosen);
  }
}

/// As in a program that replaces the files of records and then deletes the former ones.
TEST_F(RecordAssets, AReferenceStaysWithItsFileWhenTheRecordGetsAnother) {
  CRefPtr<CAssetReference> former;
  CRefPtr<CCatalog> owner;
  CRefPtr<CAsset> asset;
  CXString path;
  ASSERT_TRUE(catalog.collection->getCatalog(owner.out()) && record->getAssetReference(former.out()));
  ASSERT_TRUE(record->renameAsset("memo.txt", false));
  ASSERT_TRUE(former->getAsset(true, owner, asset.out()) && asset->getFilePath(&path));
  EXPECT_EQ(path.toUtf8(), folder / "memo.txt");
  ASSERT_TRUE(record->renameAsset("note.txt", false) && record->copyAssetTo(assetAt("target"), result.out()));
  const auto copy = makeObject<CAssetReference>();
  ASSERT_TRUE(copy->initialize(nullptr, session, result.get(), {}) && record->setAssetReference(copy));
  for (const bool isSaved : {false, true}) {
    ASSERT_TRUE(!isSaved || record->save());
    ASSERT_TRUE(former->getAsset(true, owner, asset.out()) && asset->getFilePath(&path));
    EXPECT_EQ(path.toUtf8(), folder / "note.txt");
  }
  EXPECT_EQ(pathOfAsset(), folder / "target/note.txt");
}

TEST_F(RecordAssets, AllAreCopiedAndMovedAtOnce) {
  ASSERT_TRUE(catalog.records->copyAssetsTo(assetAt("target")));
  EXPECT_TRUE(std::filesystem::remove(folder / "target/note.txt"));
  ASSERT_TRUE(catalog.records->moveAssetsTo(assetAt("target"), nullptr, {}));
  EXPECT_EQ(pathOfAsset(), folder / "target/note.txt");
}

TEST_F(RecordAssets, ATransferPointsTheRecordAtItsCopyAndKeepsTheOriginal) {
  CAppEnv* environment = nullptr;
  ASSERT_TRUE(session->getDefaultAppEnvByICatalog(catalog.catalog, &environment));
  const auto target = assetAt("target");
  ASSERT_TRUE(CentralAssetLocation::transferAllAssetsToCentralLocation(environment, catalog.catalog,
                                                                       {.folder = target->access()}));
  EXPECT_EQ(pathOfAsset(), folder / "target/note.txt");
  EXPECT_EQ(std::filesystem::file_size(folder / "target/note.txt"), 4u);
  EXPECT_TRUE(exists(folder / "note.txt"));
  ASSERT_TRUE(catalog.collection->catalogAsset(assetAt("note.txt"), {}, {}, 0, nullptr, nullptr));
  ASSERT_TRUE(catalog.records->countRecord(&count));
  EXPECT_EQ(count, 1) << "the original is taken for a new asset";
}

/// Users who may not add fields would copy each photo once more with every run.
TEST_F(RecordAssets, ACatalogWithACentralFolderCanKnowTheOriginals) {
  CRefPtr<CCatalog> owner;
  const auto target = makeObject<CAssetReference>();
  ASSERT_TRUE(catalog.collection->getCatalog(owner.out()) &&
              target->initialize(nullptr, session, assetAt("target").get(), {}) &&
              owner->setCentralAssetLocation(target));
  EXPECT_TRUE(selection::hasField(catalog.catalog, record_field_uid::kSourceAssetRef));
}

TEST_F(RecordAssets, AMissingFileKeepsNoOtherFromTheCentralFolder) {
  CAppEnv* environment = nullptr;
  ASSERT_TRUE(session->getDefaultAppEnvByICatalog(catalog.catalog, &environment));
  std::ofstream(folder / "late.txt") << "late";
  require(catalog.collection->catalogAsset(assetAt("late.txt"), {}, {}, 0, nullptr, nullptr));
  std::filesystem::remove(folder / "note.txt");
  const ErrorSilencer quiet;
  const auto target = assetAt("target");
  EXPECT_FALSE(CentralAssetLocation::transferAllAssetsToCentralLocation(environment, catalog.catalog,
                                                                        {.folder = target->access()}));
  require(catalog.records->getRecord(1, {}, record.out()));
  EXPECT_EQ(pathOfAsset(), folder / "target/late.txt");
}

/// A program that hears of no records may catalog the file again.
TEST_F(RecordAssets, ASearchForAFileThatCannotBeReachedFindsNotNothing) {
  const auto file = assetAt("note.txt");
  ASSERT_TRUE(catalog.collection->findAsset(file) && catalog.records->countRecord(&count));
  EXPECT_EQ(count, 1);
  std::filesystem::rename(folder / "note.txt", folder / "away.txt");
  const ErrorSilencer quiet;
  EXPECT_FALSE(catalog.collection->findAsset(file));
  EXPECT_TRUE(catalog.records->countRecord(&count));
  EXPECT_EQ(count, 1);
}

TEST_F(RecordAssets, EveryKindOfExportIsImportedElsewhere) {
  CRefPtr<CMultiCatalogCollection> all;
  ASSERT_TRUE(session->newMultiCatalogCollection(all.out()));
  ASSERT_TRUE(all->addCatalog(catalog.catalog, nullptr) && all->findAll());
  ASSERT_TRUE(record->exportRecord(folder / "one", true));
  ASSERT_TRUE(catalog.records->exportRecords(folder / "records", true));
  ASSERT_TRUE(all->exportRecords(folder / "all", true));
  for (const std::string name : {"one", "records", "all"}) {
    OpenCatalog other(folder / (name + ".kcf"));
    ASSERT_TRUE(other.collection->importRecords({}, {}, folder / name)) << name;
    CRefPtr<CRecord> imported;
    ASSERT_TRUE(other.records->getRecord(0, {}, imported.out())) << name;
    EXPECT_EQ(nameOf(imported), "note.txt");
  }

  CRefPtr<CCategories> categories;
  CRefPtr<CCategory> category;
  ASSERT_TRUE(catalog.collection->getCategories(categories.out()) && categories->newCategory("Rome", category.out()));
  ASSERT_TRUE(all->findAllCategories() && all->exportCategories(folder / "categories", true));
  OpenCatalog other(folder / "b.kcf");
  ASSERT_TRUE(other.collection->importCategories({}, folder / "categories"));
  EXPECT_TRUE(other.collection->getCategories(categories.out()) && categories->getCategory("Rome", category.out()));
}

TEST_F(RecordAssets, AFieldIsLinkedOnceToAFieldThatAModuleOffers) {
  CRefPtr<CCatalog> owner;
  ASSERT_TRUE(catalog.collection->getCatalog(owner.out()));
  const auto links = makeObject<CFieldList>();
  ASSERT_TRUE(
      links->initialize(session, owner, CFieldList::Mode::kLinks, LayoutKind::kRecords, &record_field_uid::kCaption));
  ASSERT_TRUE(links->addAllMatchingModuleFields() && links->countFieldListEntry(&count));
  ASSERT_GT(count, 0);

  CRefPtr<CFieldListEntry> entry;
  CLSID module;
  GUID field;
  ASSERT_TRUE(links->getFieldListEntry(0, entry.out()));
  ASSERT_TRUE(entry->getModuleClassUID(&module) && entry->getFieldUID(&field));
  EXPECT_REFUSED(links->addFieldListEntry(module, field, entry.out()), RecordsError::kAlreadyLinked);
  EXPECT_REFUSED(links->addFieldListEntry(module, GUID{1}, entry.out()), RecordsError::kUnknownModuleField);
  EXPECT_TRUE(links->removeFieldListEntry(0) && links->addFieldListEntry(module, field, entry.out()));
}

}  // namespace
