/*
 * Drives records through their interface and checks typed puts and gets, undefined marks kept
 * beside values, the splitting off of large binary values, merging and loading from a pack.
 * Helpers turn a pack or a list of marks into plain field numbers, so the checks compare exactly
 * which fields are there and in what order. Each test starts from fresh records.
 */
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/values/record.h"
#include "tests/support/results.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<int32_t> fieldsOf(IPack* values) {
  // The lock has to outlive the walk over the view; the keys are copied out, so the result does
  // not depend on it.
  const packs::LockedBytes locked(values);
  std::vector<int32_t> fields;
  for (const PackItem& item : locked.view()) fields.push_back(item.key);
  return fields;
}

std::vector<int32_t> definedFields(IRecord* record) {
  CInterfacePtr<IPack> values;
  record->getValuesPack(values.out());
  return fieldsOf(values);
}

std::vector<int32_t> undefinedFields(IRecord* record) {
  // The list starts with 999 in it, so a call that appended instead of replacing the contents
  // would break the exact comparisons.
  const auto fields = newIDList(std::array{999});
  EXPECT_OK(record->getUndefinedFieldIDs(fields));
  return id_lists::read(fields).value();
}

TEST(RecordObject, ReadsConvertOnlyWhereTheyShould) {
  const auto record = newRecord();
  int32_t number = 0;
  EXPECT_FAILS(record->getLong(1, &number), Error::kBadArgument);

  const uint8_t allBits = 0xFF;
  record->putBytes(1, &allBits, 1);
  record->putBool(2, true);
  record->putLong(3, -7);
  record.as<IRecord2>()->putInt64(4, 1);
  // One byte of 0xFF converts to -1, not 255: the sign is extended.
  ASSERT_OK(record->getLongConverted(1, &number));
  EXPECT_EQ(number, -1);
  ASSERT_OK(record->getBoolOrLong(2, &number));
  EXPECT_EQ(number, 1);
  CXString text;
  ASSERT_OK(record->getString(3, &text));
  EXPECT_EQ(text, "-7");
  // Positions count from zero, so position 3 holds the fourth field.
  ASSERT_OK(record->getFieldIDAt(3, &number));
  EXPECT_EQ(number, 4);

  // Bytes convert only through getLongConverted, a 64-bit 1 is refused by getLong although it
  // would fit, and field 5 was never put.
  EXPECT_FAILS(record->getBoolOrLong(1, &number), Error::kBadArgument);
  EXPECT_FAILS(record->getLong(4, &number), Error::kBadArgument);
  EXPECT_FAILS(record->getLong(5, &number), Error::kBadArgument);
}

TEST(RecordObject, MarksFollowPutsAndDeletions) {
  const auto record = newRecord();
  record->putLong(1, 10);
  record->putLong(2, 20);
  record->markUndefined(1);
  // The second mark must not add a second entry.
  record->markUndefined(1);
  // Unlike markUndefined, which leaves the value of field 1 in place, this also removes the value
  // of field 2.
  record->setUndefined(2);
  EXPECT_THAT(definedFields(record), ElementsAre(1));
  EXPECT_THAT(undefinedFields(record), ElementsAre(1, 2));

  // The refused put leaves the mark on field 2, while the successful one below clears that of
  // field 1.
  EXPECT_EQ(record->putBytes(2, nullptr, -1), E_FAIL);
  record->putString(1, "again");
  EXPECT_THAT(undefinedFields(record), ElementsAre(2));
}

TEST(RecordObject, SplitSetsLargeBinaryValuesApartUntilTheNextChange) {
  const auto record = newRecord();
  CInterfacePtr<IPack> half;
  // Starts as true, so that the call has to write false itself.
  bool present = true;
  ASSERT_OK(record->getLargeBinaryValues(half.out(), &present));
  EXPECT_FALSE(present || half);

  const std::array<uint8_t, 17> bytes{};
  // Sixteen bytes are still not large, and the text does not count as binary however long it is.
  record->putBytes(1, bytes.data(), 16);
  record->putString(2, "a text of more than sixteen bytes");
  // Asking for the rest does not split by itself; getLargeBinaryValues has to come first. It then
  // reports a split even though no value was large enough.
  ASSERT_OK(record->getRemainingValues(half.out(), &present));
  EXPECT_FALSE(present);
  ASSERT_OK(record->getLargeBinaryValues(half.out(), &present));
  EXPECT_TRUE(present);
  EXPECT_THAT(fieldsOf(half), IsEmpty());

  record->putBytes(3, bytes.data(), 17);
  ASSERT_OK(record->getLargeBinaryValues(half.out(), &present));
  EXPECT_THAT(fieldsOf(half), ElementsAre(3));
  ASSERT_OK(record->getRemainingValues(half.out(), &present));
  EXPECT_THAT(fieldsOf(half), ElementsAre(1, 2));
  // Splitting takes nothing out of the record.
  EXPECT_THAT(definedFields(record), ElementsAre(1, 2, 3));
}

TEST(RecordObject, MergingMarksOnlyFieldsWithoutAValue) {
  const auto other = newRecord();
  other->putLong(1, 11);
  other->markUndefined(7);
  other->markUndefined(8);
  const auto record = newRecord();
  record->putLong(1, 1);
  record->putLong(7, 7);
  // The value of field 1 is overwritten. The mark on 7 is dropped because the record has a value
  // there, and only the mark on 8 comes across.
  ASSERT_OK(record->mergeRecord(other));

  int32_t value = 0;
  record->getLong(1, &value);
  EXPECT_EQ(value, 11);
  EXPECT_THAT(definedFields(record), ElementsAre(1, 7));
  EXPECT_THAT(undefinedFields(record), ElementsAre(8));
}

TEST(RecordObject, LoadingReplacesValuesAndMarksButNotTheID) {
  const auto source = newRecord();
  source->putLong(1, 1);
  CInterfacePtr<IPack> pack;
  ASSERT_OK(source->saveRecordToPack(pack.out()));
  // The values sit one level down, under a single field of the saved pack.
  EXPECT_THAT(fieldsOf(pack), ElementsAre("Data"_fcc));

  const auto record = newRecord();
  record->setRecordID(5);
  record->putLong(2, 2);
  record->markUndefined(3);
  ASSERT_OK(record->loadRecordFromPack(pack));
  int32_t id = 0;
  record->getRecordID(&id);
  EXPECT_EQ(id, 5);
  EXPECT_THAT(definedFields(record), ElementsAre(1));
  EXPECT_THAT(undefinedFields(record), IsEmpty());
}

}  // namespace
