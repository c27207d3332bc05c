/*
 * Checks that a query, a record and an ID list survive saving, a change of byte order and loading
 * in another process, and that undecodable pictures yield no pixmap. The first process writes the
 * swapped sample to a file; the second swaps it back, loads the parts, saves them again and
 * compares the bytes with a sample of its own. Both must therefore build the same sample, so it
 * depends on nothing random or external.
 */
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/values/query.h"
#include "interfaces/values/record.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"

namespace {

constexpr FourCC kQueryKey = "Qury"_fcc;
constexpr FourCC kRecordKey = "Reco"_fcc;
constexpr FourCC kIDsKey = "IDs "_fcc;

// The same query is placed directly in the outer one and again in the inner one, which covers
// nesting and repeated use.
CInterfacePtr<IComplexQuery> sampleQuery() {
  const std::u16string_view text = u"Zürich";
  const auto query = newQuery("AssetRecords");
  // The length is in bytes: the 6 UTF-16 units of the text make 12.
  query->addFieldCondition(Combination::kOr, 4, nullptr, QueryOperator::kContains, pack_type::kUnicode, text.data(),
                           bytesOf(text).size());
  const auto inner = newComplexQuery();
  inner->appendItem(query);
  inner->appendItem(newQuery("Categories"));
  auto outer = newComplexQuery();
  outer->appendItem(query);
  outer->appendItem(inner.as<IQuery>());
  return outer;
}

// The values are chosen to expose mistakes in swapping: three bytes fill no even unit, and 5 << 32
// has an empty lower half, so exchanged halves would show.
CInterfacePtr<IRecord> sampleRecord() {
  auto record = newRecord();
  record->putString(1, "näme");
  record->putDouble(2, 72.5);
  record->putBytes(3, "odd", 3);
  record.as<IRecord2>()->putInt64(4, int64_t{5} << 32);
  record->markUndefined(9);
  return record;
}

std::vector<int32_t> sampleIDs() {
  std::vector<int32_t> ids(1'000'000);
  // Runs from -97 in steps of 3 to 2999900, distinct and ascending, so the sorted list reads back
  // as the same sequence.
  std::ranges::generate(ids, [id = -100]() mutable { return id += 3; });
  return ids;
}

CInterfacePtr<IPack> saveAll(IComplexQuery* query, IRecord* record, IIDList* ids) {
  CInterfacePtr<IPack> savedRecord;
  record->saveRecordToPack(savedRecord.out());
  return packs::record(kQueryKey, packs::save(query), kRecordKey, savedRecord, kIDsKey, packs::save(ids));
}

CInterfacePtr<IPack> samplePack() { return saveAll(sampleQuery(), sampleRecord(), newIDList(sampleIDs())); }

const ProcessStep kLoadValues("loadValues", [](const StepArguments& arguments) {
  const auto pack = newPack(bytesOf(readTestFile(arguments[0])));
  // False asks for the way back to this machine's order, and the keys are looked up after that.
  ASSERT_OK(pack->swapByteOrder(false));
  const auto query = newComplexQuery();
  const auto record = newRecord();
  const auto ids = newIDList();
  ASSERT_TRUE(packs::load(query, packs::getPack(pack, kQueryKey)));
  ASSERT_OK(record->loadRecordFromPack(packs::getPack(pack, kRecordKey)));
  ASSERT_TRUE(packs::load(ids, packs::getPack(pack, kIDsKey)));
  EXPECT_TRUE(id_lists::read(ids) == sampleIDs());
  EXPECT_TRUE(packs::bytes(saveAll(query, record, ids)) == packs::bytes(samplePack()));
});

TEST(ValueObjects, LoadEqualInASecondProcessFromTheOtherByteOrder) {
  const auto pack = samplePack();
  ASSERT_OK(pack->swapByteOrder(true));
  // Makes sure that the file really holds the other byte order.
  ASSERT_EQ(packs::kind(pack), swap32(pack_type::kRecord));
  const auto bytes = packs::bytes(pack);
  const TempFolder folder;
  EXPECT_TRUE(kLoadValues.run({folder.write("values", std::string(bytes.begin(), bytes.end()))}));
}

TEST(ComponentsFactory, HandsOutNothingForPicturesThatCannotBeDecoded) {
  CInterfacePtr<IPixmap> pixmap;
  EXPECT_FAILS(componentsFactory()->newPixmapFromJPEG("no", 2, pixmap.out()), ComponentError::kCannotInitialize);
  EXPECT_EQ(componentsFactory()->newPixmapFromThumbnail(newRecordPack(), pixmap.out()), E_FAIL);
  EXPECT_FALSE(pixmap);
}

}  // namespace
