#include <thread>

#include "access/catalog/asset_tag_super_collection.h"
#include "access/catalog/catalog_test_support.h"
#include "access/collections/new_super_collection.h"
#include "base/values/pack_access.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/notify/super_collection_events.h"
#include "interfaces/notify/update_source.h"
#include "services/preferences/application_preferences.h"
#include "tests/support/started_model.h"

namespace {

using record_field_uid::kRecordName;

class CatalogObjTest : public testing::Test, public OpenCatalog {};

std::vector<int32_t> selectedRows(ISelection* selection) {
  std::vector<int32_t> rows;
  bool found = false;
  for (int32_t row = -1; SUCCEEDED(selection->getNextSelect(&row, &found)) && found;) rows.push_back(row);
  return rows;
}

TEST_F(CatalogObjTest, TheLastOpenReferenceClosesTheCatalog) {
  catalog->addOpenReference();
  catalog->addOpenReference();
  CXString name;
  ASSERT_OK(catalog->close());
  EXPECT_OK(catalog->getCatalogName(&name));
  ASSERT_OK(catalog->close());
  EXPECT_EQ(errorOf(catalog->getCatalogName(&name)), 3003);
}

TEST_F(CatalogObjTest, SavingPropertiesKeepsOtherKeysAndThePassword) {
  constexpr FourCC kForeignKey = "Frgn"_fcc;
  ASSERT_OK(file->setCatalogProperties(packs::record(kForeignKey, 5)));
  ASSERT_OK(file->setWriteAccessPassword("secret"));
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_OK(catalog->getPropertiesObject(properties.out()));
  EXPECT_EQ(ask<int32_t>(properties, &ICatalogProperties::getNativeThumbnailSize), 256);
  properties->setNativeThumbnailSize(512);
  properties->setName("Renamed");
  ASSERT_OK(properties->save());

  reopen();
  CInterfacePtr<IPack> stored;
  ASSERT_OK(file->getCatalogProperties(stored.out()));
  EXPECT_EQ(packs::find<int32_t>(stored, kForeignKey), 5);
  ASSERT_OK(catalog->getPropertiesObject(properties.out()));
  EXPECT_EQ(ask<int32_t>(properties, &ICatalogProperties::getNativeThumbnailSize), 512);
  EXPECT_EQ(ask<CXString>(catalog, &ICatalog::getCatalogName), u"Renamed");

  EXPECT_EQ(errorOf(catalog->unlock("Secret")), 0);
  EXPECT_EQ(ask<int32_t>(catalog, &ICatalog::getAccessRights), 0x11);
  EXPECT_OK(catalog->unlock("secret"));
  EXPECT_EQ(ask<int32_t>(catalog, &ICatalog::getAccessRights), 0x8007);
}

TEST_F(CatalogObjTest, WhoeverChangesOnePropertyLeavesTheOthersAsTheyAre) {
  const auto other = makeObject<CCatalogObj>();
  ASSERT_OK(other->initialize(file.get(), nullptr, nullptr, nullptr));
  CInterfacePtr<ICatalogProperties> anns;
  CInterfacePtr<ICatalogProperties> bobs;
  ASSERT_OK(catalog->getPropertiesObject(anns.out()));
  ASSERT_OK(other->getPropertiesObject(bobs.out()));
  const bool kept = ask<bool>(bobs, &ICatalogProperties::getKeepDeleted);
  anns->setKeepDeleted(!kept);
  ASSERT_OK(anns->save());
  EXPECT_EQ(ask<bool>(bobs, &ICatalogProperties::getKeepDeleted), !kept);

  // Changed in a way of which nobody hears.
  ASSERT_OK(file.table()->setRecordRecovery(kept));
  bobs->setNativeThumbnailSize(512);
  ASSERT_OK(bobs->save());
  EXPECT_EQ(ask<bool>(file.table(), &ITable::getRecordRecovery), kept);
  EXPECT_EQ(ask<int32_t>(anns, &ICatalogProperties::getNativeThumbnailSize), 512);
  other->close();
}

TEST_F(CatalogObjTest, APropertyIsSavedAlsoWhenOthersHaveChangedSomeSinceItWasSet) {
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_OK(catalog->getPropertiesObject(properties.out()));
  properties->setNativeThumbnailSize(512);
  ASSERT_OK(file->setCatalogProperties(packs::record(catalog_property::kUniqueCategoryNames, true)));
  EXPECT_TRUE(ask<bool>(properties, &ICatalogProperties::getKeepCategoryNamesUnique));
  ASSERT_OK(properties->save());
  reopen();
  ASSERT_OK(catalog->getPropertiesObject(properties.out()));
  EXPECT_EQ(ask<int32_t>(properties, &ICatalogProperties::getNativeThumbnailSize), 512);
  EXPECT_TRUE(ask<bool>(properties, &ICatalogProperties::getKeepCategoryNamesUnique));
}

TEST_F(CatalogObjTest, ACatalogIsNoLongerLockedWhenItsPasswordHasGone) {
  ASSERT_OK(file->setWriteAccessPassword("secret"));
  reopen();
  EXPECT_TRUE(ask<bool>(catalog, &ICatalog::getIsLocked));
  ASSERT_OK(file->setWriteAccessPassword("other"));
  EXPECT_TRUE(ask<bool>(catalog, &ICatalog::getIsLocked));
  ASSERT_OK(file->removeWriteAccessPassword());
  EXPECT_FALSE(ask<bool>(catalog, &ICatalog::getIsLocked));
}

TEST_F(CatalogObjTest, APropertyThatWasRefusedDoesNotGoAlongWithTheNext) {
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_OK(catalog->getPropertiesObject(properties.out()));
  const auto name = ask<CXString>(properties, &ICatalogProperties::getName);
  ASSERT_OK(queryInterface<IQorDB>(file.get())->setReadOnly());
  properties->setName("Refused");
  EXPECT_NE(errorOf(properties->save()), -1);
  EXPECT_EQ(ask<CXString>(properties, &ICatalogProperties::getName), name);
}

TEST_F(CatalogObjTest, TheSelectionStaysWithItsRecords) {
  std::vector<int32_t> ids;
  for (const char* name : {"a", "b", "c", "d", "e"}) ids.push_back(file.addRecord(name));
  const auto records = allRecords();
  const auto selection = records.as<ISelection>();
  ASSERT_OK(records->setSorting(kRecordName));
  ASSERT_OK(selection->setSelection(true, 3, INT32_MAX));
  EXPECT_EQ(selectedRows(selection), (std::vector{3, 4}));
  uint8_t bits = 0;
  EXPECT_OK(selection->getSelectionBits(&bits, 1));
  EXPECT_EQ(bits, 0b0001'1000);
  ASSERT_OK(records->setSortDirection(SortDirection::kDescending));
  EXPECT_EQ(selectedRows(selection), (std::vector{0, 1}));
  ASSERT_OK(file.table()->deleteRecord(ids.back()));
  EXPECT_EQ(selectedRows(selection), std::vector{0});
  EXPECT_EQ(ask<int32_t>(records, &IAssetTagCollection::countRecords), 4);

  CInterfacePtr<IAssetTag> tag;
  EXPECT_EQ(errorOf(records->getPreviousAssetTag(newIDList(), tag.out())), 12);
  ASSERT_OK(records->getNextAssetTag(newIDList(), tag.out()));
  EXPECT_EQ(ask<int32_t>(tag, &IAssetTag::getRecordID), ids[2]);
  records->setCurrentIndex(4);
  EXPECT_EQ(errorOf(records->getCurrentAssetTag(newIDList(), tag.out())), 8008);
  EXPECT_EQ(errorOf(records->setSorting(GUID{})), 10);
  records->close();
}

TEST_F(CatalogObjTest, ACachedStringListFollowsItsTable) {
  CInterfacePtr<IStringListTable> cached;
  CInterfacePtr<IStringListTable> table;
  ASSERT_OK(layout(LayoutKind::kRecords)->getStringListTable(record_field_uid::kLabel, nullptr, cached.out()));
  ASSERT_OK(file->getStringListTable(table_name::kLabel, table.out()));
  int32_t id = 0;
  CXString text;
  const auto textAt = [&](int32_t position) {
    EXPECT_OK(cached->getStringAt(position, 0, nullptr, &text, nullptr));
    return text;
  };
  const CXString first = textAt(0);
  ASSERT_OK(table->insertStringAt(0, "Front", 0, &id));
  EXPECT_EQ(textAt(1), first);
  EXPECT_EQ(textAt(0), u"Front");
  ASSERT_OK(table->setString(id, 0, "Changed"));
  EXPECT_OK(cached->getStringByID(id, 0, &text, nullptr));
  EXPECT_EQ(text, u"Changed");
  ASSERT_OK(table->removeStringByID(id));
  EXPECT_EQ(textAt(0), first);
  catalog->close();
  EXPECT_EQ(errorOf(cached->countStrings(&id)), 24);
}

TEST_F(CatalogObjTest, ASuperCollectionKeepsItsSortingAndCounts) {
  OpenCatalog other;
  const int32_t second = file.addRecord("b");
  const int32_t last = other.file.addRecord("c");
  const int32_t first = other.file.addRecord("a");
  const auto all = makeObject<CAssetTagSuperCollection>();
  ASSERT_OK(all->initialize(nullptr, newLocalSuperCollection()));
  const auto here = ask<int32_t>(all, &IAssetTagSuperCollection::addLocalCatalog, catalog);
  const auto there = ask<int32_t>(all, &IAssetTagSuperCollection::addLocalCatalog, other.catalog);
  EXPECT_EQ(ask<int32_t>(all, &IAssetTagSuperCollection::getTotalCount), 3);

  ASSERT_OK(all->setSortingByID(kRecordName, nullptr, nullptr));
  ASSERT_OK(all->findAllRecords());
  CInterfacePtr<IUnsortedIDList> items;
  ASSERT_OK(all->getCatalogRecordIDs(0, 6, items.out()));
  EXPECT_EQ(id_lists::read(items), (std::vector{there, first, here, second, there, last}));

  all->setSelection(true, 0, 1);
  EXPECT_EQ(errorOf(all->moveAssetTag(0, 3)), 12);
  ASSERT_OK(all->moveAssetTag(0, 2));
  EXPECT_EQ(selectedRows(all), std::vector{2});
  ASSERT_OK(all->removeCatalogByID(here));
  EXPECT_EQ(ask<int32_t>(all, &IAssetTagSuperCollection::getCount), 2);
  EXPECT_EQ(selectedRows(all), std::vector{1}) << "The selected record is in the other catalog.";
  EXPECT_OK(all->reset());
}

/// Deletes another record as soon as it hears of the first deletion, so that the others hear of both at once.
struct Deleter : ComObject<INotifySuperCollectionRecords> {
  explicit Deleter(std::function<void()> work) : next(std::move(work)) {}
  HRESULT recordAdded(int32_t, int32_t, int32_t) override { return S_OK; }
  HRESULT recordUpdated(int32_t, int32_t, int32_t, int32_t, bool) override { return S_OK; }
  HRESULT recordDeleted(int32_t, int32_t, int32_t) override {
    if (const auto work = std::exchange(next, nullptr)) work();
    return S_OK;
  }
  HRESULT collectionChanged(int32_t, int32_t) override { return S_OK; }

  std::function<void()> next;
};

TEST_F(CatalogObjTest, TheSelectionOutlastsTwoDeletionsAtOnce) {
  std::vector<int32_t> ids;
  for (const char* name : {"a", "b", "c", "d", "e"}) ids.push_back(file.addRecord(name));
  const auto collection = newLocalSuperCollection();
  const auto deleter = makeObject<Deleter>([&] { EXPECT_OK(file.table()->deleteRecord(ids[0])); });
  ASSERT_OK(collection.as<IUpdateSource>()->addListener(INotifySuperCollectionRecords::kIID, deleter.get()));
  const auto all = makeObject<CAssetTagSuperCollection>();
  ASSERT_OK(all->initialize(nullptr, collection));
  ask<int32_t>(all, &IAssetTagSuperCollection::addLocalCatalog, catalog);
  all->setSelection(true, 3, 1);
  ASSERT_OK(file.table()->deleteRecord(ids[4]));
  EXPECT_EQ(selectedRows(all), std::vector{2});
  EXPECT_EQ(ask<int32_t>(all, &IAssetTagSuperCollection::getCount), 3);
  EXPECT_OK(all->reset());
}

TEST_F(CatalogObjTest, WhatIsOpenFollowsTheCatalogAfterARepair) {
  file.addRecord("before");
  const auto records = allRecords();
  const auto tree = categories();
  const auto oldLayout = layout(LayoutKind::kRecords);
  ASSERT_OK(catalog->repairCatalog(nullptr));
  EXPECT_NE(layout(LayoutKind::kRecords), oldLayout);

  const auto tag = newTag();
  ASSERT_OK(tag.as<IAssetInformation>()->setString(kRecordName, "after"));
  ASSERT_OK(tag->saveRecord());
  EXPECT_EQ(ask<int32_t>(records, &IAssetTagCollection::countRecords), 2);
  const auto made = ask<int32_t>(tree, &ICategories::createCategory, 0, "After");
  EXPECT_EQ(ask<CXString>(tree, &ICategories::getStringValue, made, category_field_uid::kName), u"After");
  records->close();
}

TEST_F(CatalogObjTest, ReadersWritersAndACloseRace) {
  constexpr int32_t kRounds = 100;
  const auto tree = categories();
  const auto repeat = [](auto work) {
    return std::jthread([work] {
      const ErrorSilencer silencer;
      for (int32_t round = 0; round < kRounds; ++round) work(round);
    });
  };
  const auto create = [&](int32_t round) { tree->createCategory(0, CXString(round), &round); };
  const std::jthread threads[] = {
      repeat(create),
      repeat(create),
      repeat([&](int32_t round) { catalog->setRestrictedPermissions(round % 2 == 0); }),
      repeat([&](int32_t) { tree.as<IEnterpriseCategories>()->showAllCategories(); }),
      repeat([&](int32_t) {
        CInterfacePtr<IAssetTag> tag;
        if (FAILED(catalog->newAssetTag(tag.out()))) return;
        tag.as<IAssetInformation>()->setString(kRecordName, "name");
        tag->saveRecord();
      }),
  };
  for (uint32_t field = 1; field <= 10; ++field) addField(field, BaseType::kString, LayoutKind::kCategories);
  EXPECT_OK(catalog->close());
}

TEST(SortingPreferences, DecideWhetherAFindIsSortedAgain) {
  StartedModel model;
  OpenCatalog open;
  for (const char* name : {"b", "c", "a"}) open.file.addRecord(name);
  CRefPtr<CApplicationPreferences> preferences;
  ASSERT_TRUE(CApplicationPreferences::createApplicationPreferences(model.session, false, preferences.out()));
  const auto all = makeObject<CAssetTagSuperCollection>();
  ASSERT_OK(all->initialize(model.session, newLocalSuperCollection()));
  ask<int32_t>(all, &IAssetTagSuperCollection::addLocalCatalog, open.catalog);

  for (const auto& [keep, most, expected] :
       {std::tuple{0, 3, SortMode::kUnsorted}, {1, 2, SortMode::kUnsorted}, {1, 3, SortMode::kByField}}) {
    ASSERT_TRUE(preferences->storeNumber(option_key::kSearchGroup, search_key::kKeepSorting, keep) &&
                preferences->storeNumber(option_key::kSearchGroup, search_key::kMaxRecordsToSort, most));
    ASSERT_OK(all->setSortingByID(kRecordName, nullptr, nullptr));
    ASSERT_OK(all->findAllRecords());
    SortMode mode{};
    GUID field;
    SortDirection direction{};
    ASSERT_OK(all->getSorting(&mode, &field, &direction));
    EXPECT_EQ(mode, expected) << keep << ' ' << most;
  }
  EXPECT_OK(all->reset());
}

}  // namespace
