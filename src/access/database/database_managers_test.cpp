/*
 * Drives the catalog managers, the migration and the settings code against a catalog that
 * `ManagedCatalog` opens. Tests change the catalog through one interface, often reopen it, and
 * then read tables, properties or value lists back to see what was stored. Calls that are meant to
 * fail leave an error pending, so several tests clear it before they go on. The last test needs no
 * catalog and works on the field cache alone.
 */
#include "access/database/database_migration.h"
#include "access/database/database_settings.h"
#include "access/database/field_id_cache.h"
#include "base/language/language.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/string_list_table.h"
#include "services/databases/process_databases.h"
#include "tests/support/managed_catalog.h"
#include "tests/support/results.h"

namespace {

using namespace description_key;

// The helpers open the table or fetch the properties anew on each call. A test therefore sees the
// state after a `reopen()` or an edit, not a description taken earlier.
class DatabaseManagers : public testing::Test {
 protected:
  FieldTable table(const CXString& name = table_name::kAssetRecords) {
    // `value()` throws when the table cannot be opened, so a test does not go on with an empty
    // one.
    return FieldTable::open(catalog.get(), name).value();
  }
  std::optional<FieldDescription> field(const GUID& guid) {
    std::optional<FieldDescription> found;
    // A field that does not exist is no failure here: `describe` succeeds and the result stays
    // empty. Tests rely on this to check that a field is gone.
    EXPECT_TRUE(table().describe(guid, &found));
    return found;
  }
  int32_t count(const CXString& name) {
    int32_t number = 0;
    EXPECT_OK(table(name).table->getRecordCount(&number));
    return number;
  }
  CInterfacePtr<IPack> stored() {
    CInterfacePtr<IPack> properties;
    EXPECT_OK(catalog->getCatalogProperties(properties.out()));
    return properties;
  }
  /// Applies the record fields that `edit` keeps, and `added`.
  HRESULT editFields(const std::function<bool(const GUID&, IPack*)>& edit, IPack* added = nullptr) {
    const auto list = newListPack();
    // All descriptions are read before `edit` sees the first one. A change that `edit` makes to
    // the catalog itself is thus missing from the list that is applied.
    const auto descriptions = packs::listPacks(describeTableFields(table())).value();
    for (const auto& description : descriptions) {
      // A description that is left out asks for the removal of its field, so an `edit` that
      // returns false deletes. It may also change the description in place and return true.
      if (edit(*packs::get<GUID>(description, kGUID), description)) list->listAppendPack(description);
    }
    if (added) list->listAppendPack(added);
    return catalog.as<IDatabaseProperties>()->setProperties(packs::record(settings_key::kRecordFields, list));
  }

  ManagedCatalog catalog;
};

TEST_F(DatabaseManagers, OpeningACatalogTwiceGivesOneObjectUntilItCloses) {
  CInterfacePtr<IPack> pack;
  CInterfacePtr<IDatabase> again;
  ASSERT_OK(catalog.persistence->getPersistPack(catalog.get(), nullptr, pack.out()));
  ASSERT_OK(catalog.persistence->openDatabase(pack, again.out(), nullptr, false));
  EXPECT_EQ(again.get(), catalog.get());
  // `again` still holds the first object, so its address cannot be used for another one. A
  // different pointer therefore proves that reopening made a new object.
  catalog.reopen();
  EXPECT_NE(again.get(), catalog.get());

  setPersistenceManager(catalog.persistence.as<IDBPersistenceMgr>());
  // Clears the manager on the way out, so that later code does not find the one that belongs to
  // this fixture.
  const ScopeGuard reset([] { setPersistenceManager(nullptr); });
  const auto reopener = catalog.commands.as<IDBCommands3>();
  // No opening has failed yet, so there is nothing to reopen. The failing `openCatalogSilent`
  // below supplies the catalog that the second attempt then opens.
  EXPECT_FAILS(reopener->reopenFailedCatalog(again.out()), DatabaseError::kEngineNotInstalled);
  EXPECT_EQ(catalog.commands->openCatalogSilent({}, catalog.path(), again.out()), E_FAIL);
  uerIgnoreError();
  EXPECT_OK(reopener->reopenFailedCatalog(again.out()));
  EXPECT_EQ(again.get(), catalog.get());
}

TEST_F(DatabaseManagers, RefusesWhatIsNoCatalog) {
  CInterfacePtr<IDatabase> opened;
  // The same file has to be turned down at three places: by its kind, by the name of an engine,
  // and by the local engine that tries to read it.
  const std::string foreign = catalog.folder.write("Notes.kcf", "no catalog");
  EXPECT_FAILS(catalog.commands.as<IDBCommands>()->openCatalogFile(newFileRef(foreign), opened.out()),
               DatabaseError::kUnknownFileKind);
  EXPECT_FAILS(catalog.commands->openCatalogSilent(u"Other", foreign, opened.out()),
               DatabaseError::kNoEngineOfThatName);
  for (const std::string& path : {foreign, catalog.folder / "Missing.kcf"}) {
    EXPECT_EQ(catalog.persistence->openLocalDatabase(path, CLSID_QorDatabase, opened.out()), E_FAIL);
    // The result is a bare `E_FAIL`, so the cause must be found in the pending error. It is
    // cleared for each path, or the first one's error could satisfy the check for the second.
    EXPECT_NE(pendingErrorCode(), 0);
    uerIgnoreError();
  }
}

TEST_F(DatabaseManagers, CopiesClonesAndBacksUpButNeverOntoTheOpenCatalog) {
  CInterfacePtr<IDatabase> other;
  ASSERT_OK(catalog.commands->copyCatalogSilent({}, catalog.get(), catalog.folder / "Copy.kcf"));
  // The copy serves as the template of the new catalog, which also shows that the copy can be
  // read.
  ASSERT_OK(
      catalog.commands->newCatalogSilent({}, catalog.folder / "Copy.kcf", catalog.folder / "New.kcf", other.out()));
  ASSERT_OK(other->closeCatalog());
  ASSERT_OK(catalog.commands->backupCatalogSilent({}, catalog.get(), catalog.folder / "Test.bak", u"Full"));
  // Opening the backup like a normal catalog proves that it is complete enough to use.
  ASSERT_OK(catalog.commands->openCatalogSilent({}, catalog.folder / "Test.bak", other.out()));
  ASSERT_OK(other->closeCatalog());

  EXPECT_EQ(catalog.commands->backupCatalogSilent({}, catalog.get(), catalog.path(), u"full"), E_FAIL);
  EXPECT_EQ(catalog.commands->copyCatalogSilent({}, catalog.get(), catalog.path()), E_FAIL);
  uerIgnoreError();
  catalog.reopen();
  // The three root categories are still there after the refused calls, so neither has written over
  // the open file.
  EXPECT_EQ(count(table_name::kCategories), 3);
}

TEST_F(DatabaseManagers, KeepsALoginScrambled) {
  const auto manager = catalog.persistence.as<IDBPersistenceMgr2>();
  // An empty password and one with a letter outside ASCII are the edge cases of the scrambling.
  for (const CXString password : {u"", u"sésame ouvre-toi"}) {
    const auto pack = newRecordPack();
    CXString address;
    CXString user;
    CXString read;
    ASSERT_OK(manager->setConnectParams(pack, u"host", u"ann", password));
    ASSERT_OK(manager->getConnectParams(pack, &address, &user, &read));
    EXPECT_EQ(read, password);
    const auto bytes = packs::bytes(pack);
    EXPECT_THAT(std::string(bytes.begin(), bytes.end()), testing::Not(testing::HasSubstr("ouvre")));

    // `read` still holds the password of the previous call, so the check below also shows that a
    // missing item sets the output to empty instead of leaving it alone.
    pack->recDeleteItem(persist_key::kPassword);
    ASSERT_OK(manager->getConnectParams(pack, &address, &user, &read)) << "saved without the password";
    EXPECT_EQ(read, u"");
  }
}

TEST_F(DatabaseManagers, MigratesAnOldCatalogOnce) {
  int32_t folder = 0;
  ASSERT_OK(catalog.as<IDBCategories>()->createFolderCategory(0, u"/pictures", u"Pictures", &folder));
  std::optional<FieldDescription> path;
  ASSERT_TRUE(table(table_name::kCategories).describe(category_field_uid::kWindowsFolderPath, &path));
  const auto record = newRecord();
  // The path does not begin with a slash, so the migration takes it for a Windows path and
  // converts it.
  record->putString(path->id, uR"(\\server\Pictures)");
  ASSERT_OK(table(table_name::kCategories).table->updateRecord(folder, record));
  ASSERT_OK(table().table->removeField(record_field_id::kRating));
  // An empty pack drops the version stamp. The catalog then counts as version 5, which is below
  // the limits 6 and 11, so all steps run at the next opening.
  ASSERT_OK(catalog->setCatalogProperties(newRecordPack()));
  catalog.reopen();

  EXPECT_EQ(packs::find<int32_t>(stored(), catalog_property::kStructureVersion), kCurrentStructureVersion);
  // Three roots and the folder made above give 4.
  EXPECT_EQ(count(table_name::kCategories), 4) << "the three roots are not made again";
  const auto rating = field(record_field_uid::kRating).value();
  EXPECT_EQ(rating.indexKind, index_bits::kWholeValue);
  EXPECT_EQ(packs::find<ValueInterpretation>(rating.properties, field_property::kValueInterpretation),
            ValueInterpretation::kRating);
  CInterfacePtr<IStringListTable> values;
  ASSERT_OK(catalog->getStringListTable(rating.type.stringListTable, values.out()));
  EXPECT_TRUE(hasListValue(values, 5));
  CInterfacePtr<IRecord> converted;
  // Starts as true, so the check can pass only if `hasValue` really reports the path as gone.
  bool hasPath = true;
  ASSERT_OK(table(table_name::kCategories).table.as<ITableRecordAccess>()->getRecord(folder, nullptr, converted.out()));
  converted->hasValue(path->id, &hasPath);
  EXPECT_FALSE(hasPath);

  // The stamp is now 11, so the step that adds the rating field is no longer due. A field removed
  // after the migration has to stay removed.
  ASSERT_OK(table().table->removeField(rating.id));
  catalog.reopen();
  EXPECT_FALSE(field(record_field_uid::kRating));
}

TEST_F(DatabaseManagers, SettingsSurviveBeingAppliedAndProtectedOnesNeedAServer) {
  CInterfacePtr<IPack> settings;
  ASSERT_OK(catalog.as<IDatabaseProperties>()->getProperties(settings.out()));
  const auto before = packs::bytes(describeTableFields(table()));
  packs::put(settings, settings_key::kName, CXString(u"Holidays"), settings_key::kAssetLocationMode, 2);
  ASSERT_OK(catalog.as<IDatabaseProperties>()->setProperties(settings));
  // No field was marked as modified, so applying the descriptions that were just read must leave
  // them the same byte for byte.
  EXPECT_EQ(packs::bytes(describeTableFields(table())), before);
  EXPECT_EQ(packs::find<CXString>(readCatalogProperties(catalog.get()), settings_key::kName), CXString(u"Holidays"));
  // The call succeeded and the name was stored, yet the mode was not: a setting that the caller
  // may not change is skipped, not reported as an error.
  EXPECT_FALSE(packs::has(stored(), catalog_property::kAssetLocationMode));

  SettingsServer server;
  server.hasPermission = [](const CXString& user, auto&, auto&) { return user == u"ann"; };
  // The order matters. Once ann's call has stored the mode, it would also be found after bob's.
  for (const CXString user : {u"bob", u"ann"}) {
    packs::put(settings, settings_key::kUserName, user);
    ASSERT_TRUE(applyCatalogProperties(settings, catalog.get(), server));
    EXPECT_EQ(packs::has(stored(), catalog_property::kAssetLocationMode), user == u"ann");
  }
  // Marks each field as modified without changing anything else, which must be accepted for
  // built-in fields too.
  EXPECT_OK(editFields([](const GUID&, IPack* description) { return packs::put(description, kIsModified, 1); }));
}

TEST_F(DatabaseManagers, EditsFieldsAndTheirValues) {
  const GUID twin = GUID::generate();
  const GUID season = GUID::generate();
  // The second field uses the value list of the label field, so that its removal can be checked
  // against a list that is still needed.
  ASSERT_TRUE(table().addField(*table().newFieldID(), twin, u"Twin", {BaseType::kStringList, table_name::kLabel}));
  const auto record = newRecord();
  record->putLong(record_field_id::kRating, 2);
  ASSERT_OK(table().table->addRecord(record, nullptr));

  // The value is given the ID 7 although the list is new. The check further down expects that
  // number to be kept.
  const auto added = packs::record(kGUID, season, kIsModified, 1, kType, BaseType::kStringList, kIndexKind, 1, kNames,
                                   packs::record(kLanguageEnglish, CXString(u"Season")), kListValues,
                                   packs::record(7, packs::record(kLanguageEnglish, CXString(u"Spring"))));
  const auto edit = [&](const GUID& guid, IPack* description) {
    if (guid == record_field_uid::kRating) {
      // Deletes value 2 and names 5 as its replacement, so the record above has to move from 2 to
      // 5.
      packs::put(description, kIsModified, 1, kListValues, packs::record(2, packs::record(kValueDeleted, 5)));
    }
    return guid != twin && guid != record_field_uid::kAssetRef;
  };
  ASSERT_OK(editFields(edit, added));

  EXPECT_FALSE(field(twin));
  // This field was left out of the list like the twin, but a built-in field is not removed.
  EXPECT_TRUE(field(record_field_uid::kAssetRef));
  CInterfacePtr<IStringListTable> list;
  EXPECT_OK(catalog->getStringListTable(table_name::kLabel, list.out())) << "another field still uses it";
  ASSERT_OK(catalog->getStringListTable(field(season).value().type.stringListTable, list.out()));
  EXPECT_TRUE(hasListValue(list, 7));
  ASSERT_OK(catalog->getStringListTable(table_name::kRating, list.out()));
  EXPECT_FALSE(hasListValue(list, 2));
  int32_t found = 0;
  table().browse(table().queryEqual(record_field_id::kRating, 5), {})->browseCount(&found);
  EXPECT_EQ(found, 1);
}

TEST_F(DatabaseManagers, ANewValueTakesNoPlaceOfOneThatOthersHaveAddedMeanwhile) {
  CInterfacePtr<IStringListTable> list;
  ASSERT_OK(catalog->getStringListTable(table_name::kRating, list.out()));
  const auto record = newRecord();
  record->putLong(record_field_id::kRating, 2);
  ASSERT_OK(table().table->addRecord(record, nullptr));
  int32_t others = 0;
  const auto edit = [&](const GUID& guid, IPack* description) {
    if (guid != record_field_uid::kRating) return true;
    // Runs on the first pass only, after the descriptions were read. It plays another user who
    // takes the next free ID before the edit is applied.
    if (others == 0) list->appendString(kLanguageEnglish, u"Outstanding", &others);
    const auto added = packs::record(kLanguageEnglish, CXString(u"Poor"), kValueIsNew, true);
    // The replacement refers to the ID as the edit knows it, so it means "Poor" and not the value
    // that has taken that ID meanwhile.
    const auto replaced = packs::record(kValueDeleted, others);
    return packs::put(description, kIsModified, 1, kListValues, packs::record(others, added, 2, replaced));
  };
  for (const char* time : {"first", "again"}) {
    ASSERT_OK(editFields(edit)) << time;
    CXString text;
    int32_t count = 0;
    EXPECT_OK(list->getStringByID(others, kLanguageEnglish, &text, nullptr));
    EXPECT_EQ(text, u"Outstanding") << time;
    EXPECT_OK(list->countStrings(&count));
    // Five ratings, "Outstanding" and "Poor" make seven, and the deletion of 2 leaves six. The
    // second pass must not add "Poor" once more.
    EXPECT_EQ(count, 6) << time;
    table().browse(table().queryEqual(record_field_id::kRating, others), {})->browseCount(&count);
    EXPECT_EQ(count, 0) << "the record was to get the new value";
  }
}

TEST(FieldIDCache, ForgetsAFieldThatIsNoLongerAskedFor) {
  CFieldIDCache cache;
  // Field 2 is followed by four touches of other fields and is dropped. Field 3 is followed by
  // three and stays.
  for (const int32_t field : {1, 2, 3, 1, 1, 1}) cache.touchField(field);
  const auto fields = newIDList();
  ASSERT_OK(cache.addCachedFields(fields));
  EXPECT_THAT(id_lists::read(fields).value(), testing::ElementsAre(1, 3));
}

}  // namespace
