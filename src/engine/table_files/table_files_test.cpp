// The master table and the files of a table, on a real container.
#include <gtest/gtest.h>

#include "base/values/pack_access.h"
#include "engine/storage/master/master_table.h"
#include "engine/storage/master/misc_table.h"
#include "engine/storage/storage_test_support.h"
#include "engine/table_files/id_pair_table_files.h"
#include "engine/table_files/table_index_files.h"
#include "engine/table_files/table_record_files.h"
#include "interfaces/values/record.h"
#include "services/values/asset_xref_field.h"

namespace storage::testing {
namespace {

using namespace index_bits;
constexpr char kPath[] = "catalog.kcf";

// Each test starts on a new container in memory, with a master table and one table that has no
// fields yet.
class Table : public ::testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(file_->createPath(kPath), S_OK);
    ASSERT_TRUE(master_->records().create() && CDBMiscTable(file_).create() && master_->createTable(name_));
  }

  /// Whether it opened as damaged.
  bool reopen(const std::function<void(MemoryFileSystem::Content&)>& tamper = [](auto&) {}) {
    // The bytes are changed between closing and opening, when no container is at work on them.
    // Both `file_` and `master_` are replaced, so indexes and record files that a test got earlier
    // still belong to the old container and have to be fetched again.
    file_->close(false);
    tamper(system_.content(kPath));
    file_ = newContainer(system_);
    master_ = makeObject<CDBMasterTable>(file_);
    bool damaged = false;
    EXPECT_TRUE(SUCCEEDED(file_->openPath(kPath, &damaged)) && master_->records().open(&damaged));
    return damaged;
  }
  // The master table may alter `name` to keep it unique, so tests read the result back with
  // `nameOf`.
  int32_t addField(const CXString& name, BaseType type, int32_t kindBits = 0) {
    int32_t field = 0;
    master_->newFieldID(name_, &field);
    EXPECT_EQ(master_->addField(name_, field, name, {type, {}}), S_OK);
    master_->setIndexKind(name_, field, kindBits);
    return field;
  }
  CXString nameOf(int32_t field) {
    CXString name;
    master_->getFieldInfo(name_, field, &name, nullptr);
    return name;
  }
  // The answer stays -1 when the index is missing, is not open or is of another kind, which keeps
  // these cases apart from an index without entries.
  static int32_t textEntries(const CTableIndexFiles& indexes, int32_t field, int32_t flavour) {
    CInterfacePtr<IStringIndex> index;
    bool exists = false;
    int32_t count = -1;
    if (indexes.getStringIndex(field, flavour, index.out(), &exists) && exists) index->count(&count);
    return count;
  }
  int32_t fileCount() { return file_->container().fileCount(); }

  const CXString name_ = u"AssetRecords";
  MemoryFileSystem system_;
  // Members are initialised in the order of their declaration: the container needs `system_`, and
  // the master table needs the container.
  CInterfacePtr<CPhysicalFile> file_ = newContainer(system_);
  CInterfacePtr<CDBMasterTable> master_ = makeObject<CDBMasterTable>(file_);
};

TEST_F(Table, FieldsKeepUniqueNamesAndIDs) {
  const int32_t title = addField(u"Title", BaseType::kString);
  const int32_t twin = addField(u"title", BaseType::kDate);
  const int32_t removed = addField(u"", BaseType::kBool);
  EXPECT_EQ(nameOf(removed), u"Field");
  master_->removeField(name_, removed);
  const GUID id = GUID::generate();
  master_->setFieldGUID(name_, title, id);
  master_->setExternalName(name_, title, 5, u"Titolo");
  master_->setExternalName(name_, title, 5, u"Nome");
  ASSERT_FALSE(reopen());

  EXPECT_EQ(title, 1197829680);
  // Names that differ only in case count as the same, so the second field had a number added to
  // its name.
  EXPECT_EQ(nameOf(twin), u"title 0");
  // The ID of the removed field is not given out again, not even after reopening.
  EXPECT_EQ(addField(u"Next", BaseType::kBool), removed + 1);
  EXPECT_EQ(errorOf(master_->addField(name_, title, u"Again", {})), 8027);
  EXPECT_EQ(errorOf(master_->setFieldGUID(name_, title, GUID::generate())), 8039);
  // The field was added without kind bits, so no index value can be listed for it.
  EXPECT_EQ(errorOf(master_->setIndexValue(name_, title, 1, 1)), 8030);
  std::vector<int32_t> dates;
  master_->getFieldIDs(name_, &dates);
  // Of the three fields left, a string, a date and a bool, only the date is returned.
  EXPECT_EQ(dates, std::vector{twin});
  FieldDescription description;
  ASSERT_EQ(master_->getFieldDescriptionByGUID(name_, id, 2, &description), S_OK);
  // No external name was set for 2, so the description falls back to language 0. It shows the
  // first of the two names set for 5, not the later one.
  EXPECT_TRUE(description.id == title && description.language == 0 && description.displayName == u"Titolo");
}

TEST_F(Table, DroppingATableEndsItsRelations) {
  EXPECT_EQ(errorOf(master_->createTable(name_)), 8023);
  EXPECT_EQ(master_->proposeTableName(name_), u"AssetRecords 0");
  // `Other` is never created, yet the relation is accepted. Dropping one table that it names is
  // enough to end it, though `Pairs` stays.
  ASSERT_TRUE(master_->createTable(u"Pairs") && master_->defineRelation({u"Pairs", u"Other", name_}));
  EXPECT_EQ(master_->relations().size(), 1U);
  ASSERT_EQ(master_->dropTable(name_), S_OK);
  ASSERT_FALSE(reopen());
  EXPECT_TRUE(master_->relations().empty());
  int32_t count = 0;
  EXPECT_EQ(errorOf(master_->getFieldCount(name_, &count)), 8003);
}

TEST_F(Table, IndexesFollowRecordsAndDefinitions) {
  const int32_t text = addField(u"Notes", BaseType::kString, kWholeValue | kSuffixes | kWords);
  // A picture cannot have a whole-value index. Loading the definitions therefore clears the bit in
  // the master table and reports a repair, which is checked below.
  const int32_t picture = addField(u"Picture", BaseType::kPicture, kWholeValue);
  const int32_t related = addField(u"Related", BaseType::kData, kSuffixes);
  // This GUID makes the data field a cross-reference field, the one case in which a kData field
  // gets an index for kSuffixes.
  master_->setFieldGUID(name_, related, "AF4B2E71-5F6A-11D2-8F20-0000C0E166DC"_guid);
  master_->setSortList(name_, text, std::array<uint8_t, 1>{3});
  const int32_t filesBefore = fileCount();
  CTableIndexFiles indexes(master_, name_, file_);
  bool repaired = false;
  ASSERT_TRUE(indexes.loadDefinitions(&repaired) && indexes.openAll(false));
  int32_t kindBits = -1;
  master_->getIndexKind(name_, picture, &kindBits);
  EXPECT_TRUE(repaired && kindBits == 0);

  const auto recordWith = [&](int32_t id, const CXString& notes) {
    const auto record = newRecord();
    record->setRecordID(id);
    // Empty notes leave the field out of the record altogether, which is not the same as marking
    // it undefined.
    if (!notes.isEmpty()) record->putString(text, notes);
    return record;
  };
  const auto first = recordWith(1, u"bb");
  CAssetXRefField references;
  references.appendAssetXRefThisCatalog(u"a", 5, kContainmentRelation);
  references.appendAssetXRefThisCatalog(u"b", 6, kContainmentRelation);
  first->putBytes(related, references.getData().data(), static_cast<int32_t>(references.getDataSize()));
  ASSERT_TRUE(indexes.addRecord(first, nullptr) && indexes.addRecord(recordWith(2, u"a"), nullptr));
  EXPECT_EQ(textEntries(indexes, related, kSuffixes), 1);

  const auto changes = newRecordPack();
  ASSERT_TRUE(indexes.changeRecord(recordWith(2, u"a"), recordWith(2, u"cde f"), changes));
  const auto positions = packs::getPack(changes, text);
  // In sorted order `a` stood at 0, before `bb`. Its new value `cde f` comes after `bb`, so the
  // record moves to position 1.
  EXPECT_EQ(packs::find<int32_t>(positions, kOldPositionKey), 0);
  EXPECT_EQ(packs::find<int32_t>(positions, kNewPositionKey), 1);
  const auto silent = recordWith(1, {});
  // A field that the new record does not mention counts as unchanged, so the entries of `bb` stay.
  // Only after `setUndefined` does the same call take them out.
  ASSERT_TRUE(indexes.changeRecord(first, silent, nullptr));
  EXPECT_EQ(textEntries(indexes, text, kSuffixes), 7);
  silent->setUndefined(text);
  ASSERT_TRUE(indexes.changeRecord(first, silent, nullptr));
  EXPECT_EQ(textEntries(indexes, text, kWords), 3);
  EXPECT_EQ(textEntries(indexes, text, index_flavour::ofLanguage(3)), 1);

  master_->setIndexKind(name_, text, kWholeValue);
  ASSERT_TRUE(indexes.loadDefinitions(nullptr));
  // The kind bits now ask for whole values only, so the word index is gone and the helper answers
  // -1, while the whole-value index keeps its entry.
  EXPECT_EQ(textEntries(indexes, text, kWords), -1);
  EXPECT_EQ(textEntries(indexes, text, kWholeValue), 1);
  ASSERT_TRUE(indexes.deleteAll());
  EXPECT_EQ(fileCount(), filesBefore);
}

TEST_F(Table, FieldSetIsListedOnlyWhenAdopted) {
  CTableIndexFiles indexes(master_, name_, file_);
  ASSERT_TRUE(indexes.openAll(false));
  const int32_t field = addField(u"Notes", BaseType::kString, kWords);
  const int32_t filesBefore = fileCount();
  // Starts as true, so that the expectation fails if the call does not write to it.
  bool listed = true;
  // The returned set is a temporary that nobody adopts. It is destroyed within this statement and
  // deletes its files, which brings the file count back.
  ASSERT_NE(indexes.newFieldSet(field), nullptr);
  master_->getIndexValue(name_, field, kWords, nullptr, &listed);
  EXPECT_TRUE(!listed && fileCount() == filesBefore);

  const auto set = indexes.newFieldSet(field);
  const auto record = newRecord();
  record->putString(field, u"one two");
  // The record goes into the set alone. The table's own indexes and the master table learn of the
  // new index only by the adoption.
  ASSERT_TRUE(indexes.addRecord(record, *set) && indexes.adoptFieldSet(*set));
  ASSERT_FALSE(reopen());
  CTableIndexFiles reloaded(master_, name_, file_);
  // Opening as read-only creates no files, so the three entries must come from the file that was
  // adopted and listed before the reopening.
  ASSERT_TRUE(reloaded.loadDefinitions(nullptr) && reloaded.openAll(true));
  EXPECT_EQ(textEntries(reloaded, field, kWords), 3);
}

TEST_F(Table, DamagedRecordIsDetectedAndRepairKeepsTheOthers) {
  const int32_t filesBefore = fileCount();
  CInterfacePtr<IRecordFile> records;
  CTableRecordFiles files(file_, master_, name_);
  EXPECT_EQ(errorOf(files.getRecordFile(records.out())), 8010);
  ASSERT_TRUE(files.openFiles(false, nullptr) && files.getRecordFile(records.out()));
  for (int32_t id = 1; id <= 3; ++id) records->addRecord(id, packs::record("Mark"_fcc, 0x51525350 + id).get());
  // This batch is never ended, so the file is still marked as changing when it is opened again,
  // and `unfinished` becomes true.
  records->beginBatch();
  // Record 2 holds 0x51525350 + 2 = 0x51525352, stored with the lowest byte first as 52 53 52 51,
  // which reads `RSRQ`. The flipped bit thus hits that record and neither of its neighbours.
  reopen([](auto& bytes) { *std::ranges::search(bytes, std::string_view("RSRQ")).begin() ^= 1; });

  int reports = 0;
  file_->setDamageHandler([&] { ++reports; });
  CTableRecordFiles reopened(file_, master_, name_);
  bool unfinished = false;
  ASSERT_TRUE(reopened.openFiles(false, &unfinished) && reopened.getRecordFile(records.out()));
  EXPECT_TRUE(unfinished);
  Pack pack;
  EXPECT_EQ(errorOf(records->readRecord(2, &pack)), 8003);
  EXPECT_EQ(reports, 1);

  records->beginBatch();
  ASSERT_EQ(records->checkAndRepair(nullptr), S_OK);
  records->endBatch();
  records->isMarkedAsChanging(&unfinished);
  EXPECT_FALSE(unfinished);
  // Before the repair, reading the damaged record gave 8003 and called the damage handler once.
  // Now the record is gone, which is a different error, and record 3 can still be read.
  EXPECT_EQ(errorOf(records->readRecord(2, &pack)), 8008);
  EXPECT_EQ(records->readRecord(3, &pack), S_OK);
  ASSERT_TRUE(reopened.deleteFiles());
  EXPECT_EQ(fileCount(), filesBefore);
}

TEST_F(Table, RepairDropsDefinitionsThatHaveNoNameOfTheirOwn) {
  const auto file = makeObject<CRecordFile>();
  ASSERT_EQ(file->open(file_, CDBMasterTable::kLogicalFile), S_OK);
  // Both records are written straight into the master table's logical file. The first is a
  // definition without a name, the second a copy of the existing one, whose name is therefore
  // taken.
  ASSERT_EQ(file->addRecord(100, Pack::record().view()), S_OK);
  ASSERT_EQ(file->addRecord(101, master_->records().getRecord(name_)->view()), S_OK);
  EXPECT_TRUE(reopen());
  ASSERT_TRUE(master_->records().repair());
  EXPECT_FALSE(reopen());
  EXPECT_TRUE(master_->records().hasRecord(name_));
}

TEST_F(Table, DamagedTreesOpenAsDamagedAndAreMadeAgain) {
  CInterfacePtr<IIntegerIndex> left;
  CInterfacePtr<IIntegerIndex> right;
  CIDPairTableFiles pairs(file_, master_, name_);
  ASSERT_TRUE(pairs.getLeftFile(left.out(), nullptr) && pairs.getRightFile(right.out(), nullptr));
  left->addValue(0x01020304, 0x05060708);
  right->addValue(0x05060708, 0x01020304);
  // The left entry is stored highest byte first as 01 02 03 04 05 06 07 08, which contains the run
  // searched for. The right entry begins with 05 and has 01 to 04 behind it, so only the left tree
  // is damaged.
  EXPECT_TRUE(reopen([](auto& bytes) {
    *std::ranges::search(bytes, std::string_view("\2\3\4\5\6\7")).begin() ^= 1;
    for (size_t at = 0; at < bytes.size(); at += kPageSize) {  // the master table's index of IDs
      if (load<uint32_t>(&bytes[at + 12]) == "eerT"_fcc && load<uint32_t>(&bytes[at + 36]) == 1) bytes[at + 100] ^= 1;
    }
  }));
  ASSERT_TRUE(master_->records().repair());

  CIDPairTableFiles reopened(file_, master_, name_);
  bool found = false;
  ASSERT_TRUE(reopened.getLeftFile(left.out(), &found));
  // Opening the damaged file succeeds and the damage shows only at the first search. From then on
  // the index reports itself as unusable, until `checkMirrors` has made it again with the pair in
  // it.
  EXPECT_EQ(errorOf(left->findEntry(1, 1, nullptr, &found)), 8003);
  EXPECT_EQ(errorOf(left->checkUsable()), 8018);
  ASSERT_TRUE(reopened.checkMirrors(nullptr, 0, nullptr));
  left->findEntry(0x01020304, 0x05060708, nullptr, &found);
  EXPECT_TRUE(found);
}

}  // namespace
}  // namespace storage::testing
