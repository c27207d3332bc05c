/*
 * Runs triggers from end to end: installs them in a new catalog file, changes the catalog and
 * looks at the descriptions that reach the action handler. The handler is a log set on the shared
 * `CTriggerManager`, so each test removes it again before it checks the results. The first test
 * covers adding, changing and deleting a record, the second a deleted category and changed
 * settings.
 */
#include "services/triggers/catalog_triggers.h"

#include "base/com/registry.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/db_triggers.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/built_in_fields.h"
#include "services/triggers/trigger_manager.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"

using namespace trigger_key;
using namespace trigger_event_key;

namespace {

using PackPtr = CInterfacePtr<IPack>;

// Stores each event's description and claims success. The other handler methods answer false, as
// these tests need no list of actions or classes.
struct EventLog : CTriggerActionHandler {
  bool runAction(IPack*, TriggerEvent, IPack*, const GUID&, IPack*, IPack* event) override {
    // Keeps a copy, because a checker may hand the same pack to several triggers.
    events.push_back(packs::clone(event));
    return true;
  }
  bool listActions(TriggerEvent, IPack**) override { return false; }
  bool getClassName(const GUID&, CXString*) override { return false; }
  bool getClassData(const GUID&, const CXString&, IPack**) override { return false; }

  std::vector<PackPtr> events;
};

CInterfacePtr<IRecord> recordNamed(const CXString& name) {
  const auto record = newRecord();
  record->putString(record_field_id::kRecordName, name);
  return record;
}

TEST(CatalogTriggers, FireOnARealCatalogWithTheValuesOfTheEvent) {
  const TempFolder folder;
  const auto file = createInstance<IQorDB>(CLSID_QorDatabase);
  ASSERT_TRUE(file);
  ASSERT_OK(file->createWithLayout(nullptr, newFileRef(folder / "triggers.kcf")));
  CInterfacePtr<ITable> table;
  ASSERT_OK(file.as<IDatabase>()->getTable(table_name::kAssetRecords, table.out()));
  for (const auto event :
       {TriggerEvent::kRecordAdded, TriggerEvent::kFieldValueChanged, TriggerEvent::kRecordDeleted}) {
    // All three conditions name a watched field, but only the checker for changed fields reads it;
    // the other two ignore the condition data.
    const auto condition =
        packs::record(kEvent, event, kConditionData, packs::record(kWatchedField, record_field_id::kRecordName));
    // The action's GUID is random, since the log records events without looking at the action.
    const auto trigger = packs::record(kCondition, condition, kAction, packs::record(kAction, GUID::generate()));
    int32_t key = 0;
    ASSERT_OK(file.as<IDatabaseTriggers>()->installTrigger(CatalogTriggerKind::kRecords, trigger, &key));
  }

  const CRefPtr<EventLog> log = new EventLog;
  CTriggerManager::getInstance()->setHandler(log);
  int32_t id = 0;
  EXPECT_OK(table->addRecord(recordNamed(u"old"), &id));
  // Writes the same name again. The watched field keeps its bytes, so this fires nothing, and four
  // calls give three events.
  EXPECT_OK(table->updateRecord(id, recordNamed(u"old")));
  EXPECT_OK(table->updateRecord(id, recordNamed(u"new")));
  EXPECT_OK(table->deleteRecord(id));
  CTriggerManager::getInstance()->removeHandler(log);

  // A missing name becomes empty text, which fails the comparisons below instead of reading an
  // absent value.
  const auto nameIn = [&](size_t event, FourCC values) {
    return packs::get<CXString>(packs::getPack(log->events[event], values), record_field_id::kRecordName).value_or(u"");
  };
  // Must stop the test on failure, as the lines below index the events.
  ASSERT_EQ(log->events.size(), 3u);
  EXPECT_EQ(nameIn(0, kNewValues), u"old");
  EXPECT_EQ(nameIn(1, kOldValues), u"old");
  EXPECT_EQ(nameIn(1, kNewValues), u"new");
  const packs::LockedBytes changed(log->events[1]);
  std::vector<FourCC> keys;
  for (const PackItem& item : changed.view()) keys.push_back(item.key);
  // The order counts as well: catalog, old and new values and table come from `describeValues`,
  // then `describeChange` adds the field's type and names, and `putIdentity` adds the ID and name
  // last.
  EXPECT_EQ(keys,
            (std::vector{kCatalog, kOldValues, kNewValues, kTable, kFieldType, kFieldNames, kRecordID, kRecordName}));
  // The deleted values are those from just before the deletion, so they show the updated name.
  EXPECT_EQ(nameIn(2, kDeletedValues), u"new");
  EXPECT_EQ(packs::get<int32_t>(log->events[2], kRecordID), id);
  EXPECT_EQ(packs::get<CXString>(log->events[2], kRecordName), CXString(u"new"));
}

TEST(CatalogTriggers, NameADeletedCategoryWithItsPathAndTellOfChangedSettings) {
  const TempFolder folder;
  const auto file = createInstance<IQorDB>(CLSID_QorDatabase);
  ASSERT_OK(file->createWithLayout(nullptr, newFileRef(folder / "triggers.kcf")));
  for (const auto& [kind, event] : {std::pair(CatalogTriggerKind::kCategories, TriggerEvent::kRecordDeleted),
                                    std::pair(CatalogTriggerKind::kCatalog, TriggerEvent::kCatalogSettingsChanged)}) {
    // These conditions carry no data, as neither of the two checkers reads any.
    const auto trigger =
        packs::record(kCondition, packs::record(kEvent, event), kAction, packs::record(kAction, GUID::generate()));
    int32_t key = 0;
    ASSERT_OK(file.as<IDatabaseTriggers>()->installTrigger(kind, trigger, &key));
  }
  const auto categories = file.as<IDBCategories>();
  int32_t animals = 0;
  int32_t birds = 0;
  ASSERT_OK(categories->createCategory(kTopLevelCategory, u"Animals", &animals));
  ASSERT_OK(categories->createCategory(animals, u"Birds", &birds));

  const CRefPtr<EventLog> log = new EventLog;
  CTriggerManager::getInstance()->setHandler(log);
  EXPECT_OK(categories->deleteCategory(birds));
  // Tells the manager directly instead of changing a setting in the file.
  EXPECT_TRUE(CTriggerManager::getInstance()->catalogSettingsChanged(file.as<IDatabase>(), u"ann"));
  CTriggerManager::getInstance()->removeHandler(log);

  ASSERT_EQ(log->events.size(), 2u);
  EXPECT_EQ(packs::get<int32_t>(log->events[0], kCategoryID), birds);
  EXPECT_EQ(packs::get<CXString>(log->events[0], kCategoryName), CXString(u"Birds"));
  const packs::LockedBytes deleted(log->events[0]);
  std::vector<CXString> path;
  // The path is a list with one text for each ancestor.
  for (const PackItem& step : deleted.view()[kCategoryPath]) path.emplace_back(*step.value.asString());
  // The deleted category itself is not part of its path.
  EXPECT_EQ(path, std::vector<CXString>{u"Animals"});
  EXPECT_TRUE(packs::has(log->events[1], kCatalog));
}

}  // namespace
