/*
 * Tests plain and complex queries through their interfaces and through the packs they save. Small
 * helpers build queries with known conditions, and the tests compare the values read back, the
 * order of the saved keys, or the whole saved bytes as a measure of equality. queryOfEveryKind is
 * the shared sample, and the reading test relies on the indexes 0 to 4 of its five conditions.
 */
#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "interfaces/values/query_conditions.h"
#include "tests/support/results.h"

using testing::ElementsAre;

namespace {

constexpr auto kAnd = Combination::kAnd;
constexpr auto kOr = Combination::kOr;
constexpr auto kEqual = QueryOperator::kEqual;

// A null table stands for the query's primary table. The result is returned so that a test can
// expect a failure.
HRESULT addEquals(IQuery* query, int32_t value, const CXString* table = nullptr) {
  return query->addFieldCondition(kAnd, 1, table, kEqual, pack_type::kLong, &value, sizeof value);
}

CInterfacePtr<IQuery> queryFor(int32_t value) {
  auto query = newQuery("AssetRecords");
  addEquals(query, value);
  return query;
}

/// The keys of each saved condition.
std::vector<std::string> conditionKeys(IQuery* query) {
  const packs::LockedBytes saved(packs::save(query));
  std::vector<std::string> conditions;
  for (const PackItem& condition : saved.view()["CnLi"_fcc]) {
    CXString keys;
    for (const PackItem& item : condition.value) keys += upkCodeText(item.key).substr(1, 4) + u" ";
    conditions.push_back(keys.trimmed().toUtf8());
  }
  return conditions;
}

std::vector<uint8_t> savedBytes(IUnknown* object) { return packs::bytes(packs::save(object)); }

// The numbers within each paired condition all differ, so two swapped fields would show up when
// read back.
CInterfacePtr<IQuery> queryOfEveryKind() {
  const CXString text("Sea");
  auto query = newQuery("AssetRecords");
  query->addFieldConditionWithFlags(kOr, 3, nullptr, QueryOperator::kHasValue, pack_type::kUnicode, nullptr, 0, 4);
  query->addLinkCondition(kAnd, nullptr, "Categories", "Links", kEqual, 9, &text, 1);
  query.as<IQuery3>()->addLinkSubQueryCondition(kAnd, nullptr, "Categories", "Links", kEqual, queryFor(5), 0);
  query->addPairedCondition(kAnd, 1, 2, nullptr, QueryOperator::kSimilar, 3, 4, 5, 6, 7);
  query->addPairedReferenceCondition(kAnd, 1, 2, nullptr, QueryOperator::kSimilar, 3, &text, 4, 5, 6, 7);
  return query;
}

// Only the first condition has TbNm, as the rest use the same table. The third has Qury where the
// second has CtID and CtSt.
TEST(Query, WritesTheItemsOfEachKindInTheirOrder) {
  EXPECT_THAT(conditionKeys(queryOfEveryKind()),
              ElementsAre("Type BlOp FlID FiOp Flag CnVl TbNm", "Type BlOp CtTN ReTN FiOp CtID CtSt Flag",
                          "Type BlOp CtTN ReTN FiOp Qury Flag", "Type BlOp MnID SDID FiOp MnVl SDVl MnRn SDRn Flag",
                          "Type BlOp MnID SDID FiOp RfID RNID RNam MnRn SDRn Flag"));
}

TEST(Query, ReadsBackEveryKindAfterLoading) {
  const auto query = newQuery();
  ASSERT_TRUE(packs::load(query, packs::save(queryOfEveryKind())));

  FieldCondition field;
  ASSERT_OK(query->getFieldCondition(0, &field));
  EXPECT_EQ(std::tuple(field.combination, field.fieldID, field.op, field.flags, field.valueType, field.value.size()),
            std::tuple(kOr, 3, QueryOperator::kHasValue, 4, pack_type::kUnicode, 0u));
  // Index 1 exists but holds a link, which gives kBadIndex; index 5 is past the last condition and
  // gives kBadArgument.
  EXPECT_FAILS(query->getFieldCondition(1, &field), ComponentError::kBadIndex);
  EXPECT_FAILS(query->getFieldCondition(5, &field), Error::kBadArgument);

  LinkCondition link;
  ASSERT_OK(query->getLinkCondition(1, &link));
  EXPECT_EQ(std::tuple(link.linkedTable, link.relationTable, link.entryID, link.entryText),
            std::tuple("Categories", "Links", 9, "Sea"));
  // This link has a sub-query and no entry ID, so the plain getter fails.
  EXPECT_FAILS(query->getLinkCondition(2, &link), Error::kBadArgument);
  ASSERT_OK(query.as<IQuery3>()->getLinkConditionWithSubQuery(2, &link));
  // After index 1 was read, link held 9 and Sea, so -1 and the empty text also prove the reset.
  EXPECT_EQ(std::pair(link.entryID, link.entryText), std::pair(-1, CXString()));
  EXPECT_EQ(savedBytes(link.subQuery), savedBytes(queryFor(5)));

  PairedCondition box;
  ASSERT_OK(query->getPairedCondition(3, &box));
  EXPECT_THAT((std::array{box.meanFieldID, box.deviationFieldID, box.mean, box.deviation, box.meanRange,
                          box.deviationRange, box.flags}),
              ElementsAre(1, 2, 3, 4, 5, 6, 7));
  PairedReferenceCondition around;
  ASSERT_OK(query->getPairedReferenceCondition(4, &around));
  EXPECT_EQ(std::tuple(around.referenceID, around.referenceName, around.nameFieldID), std::tuple(3, "Sea", 4));
}

// The failed add names Other but must not count as the condition before, or the one with value 2
// would leave out its table and read back as AssetRecords. OTHER differs only in case, so value 3
// shares the stored name. The last condition has a null table and returns to the primary one.
TEST(Query, EachConditionKeepsItsTableEvenAfterAFailedAdd) {
  const CXString other("Other");
  const CXString sameButCase("OTHER");
  const auto query = queryFor(0);
  addEquals(query, 1);
  EXPECT_EQ(query->addFieldCondition(kAnd, 1, &other, kEqual, pack_type::kLong, nullptr, -1), E_FAIL);
  addEquals(query, 2, &other);
  addEquals(query, 3, &sameButCase);
  addEquals(query, 4);

  std::vector<CXString> tables;
  // The loop below ends by asking for an index past the last, which reports an error each run.
  const ErrorSilencer silencer;
  for (FieldCondition condition; SUCCEEDED(query->getFieldCondition(tables.size(), &condition));) {
    tables.push_back(condition.table);
  }
  EXPECT_THAT(tables, ElementsAre("AssetRecords", "AssetRecords", "Other", "Other", "AssetRecords"));
}

TEST(Query, ClearingKeepsOnlyTheType) {
  const auto query = queryFor(1);
  query->setQueryType(QueryType::kAllRecords);
  query->clear();
  // The primary table is gone too, so a null table has nothing to stand for.
  EXPECT_FAILS(addEquals(query, 1), ComponentError::kBadIndex);
  // Loading an empty record keeps the type as well, and the saved form is that one item.
  ASSERT_TRUE(packs::load(query, newRecordPack()));
  EXPECT_EQ(savedBytes(query), packs::bytes(packs::record("Type"_fcc, 1)));
}

TEST(Query, CombinationIsThatOfTheFirstCondition) {
  Combination combination = kAnd;
  ASSERT_OK(newQuery().as<IQuery2>()->getCombination(&combination));
  EXPECT_EQ(combination, kOr);

  const auto query = queryFor(1);
  ASSERT_OK(query.as<IQuery2>()->setCombination(kOr));
  FieldCondition first;
  query->getFieldCondition(0, &first);
  EXPECT_EQ(first.combination, kOr);

  // A list of conditions that is present but empty is a failure, unlike the new query above, which
  // answers kOr.
  ASSERT_TRUE(packs::load(query, packs::record("CnLi"_fcc, newListPack())));
  EXPECT_EQ(query.as<IQuery2>()->getCombination(&combination), E_FAIL);
}

TEST(ComplexQuery, StandsForItsFirstItem) {
  const auto complex = newComplexQuery();
  CInterfacePtr<IQuery> item;
  EXPECT_FAILS(complex.as<IQuery>()->clear(), Error::kIndexOutOfRange);
  EXPECT_FAILS(complex->getItem(0, item.out()), Error::kIndexOutOfRange);

  // The pack of a plain query loads as a complex one with a single item. The later add goes to
  // that item and leaves the second as it was.
  ASSERT_TRUE(packs::load(complex, packs::save(queryFor(1))));
  complex->appendItem(queryFor(2));
  ASSERT_OK(addEquals(complex.as<IQuery>(), 3));
  ASSERT_OK(complex->getItem(0, item.out()));
  EXPECT_EQ(conditionKeys(item).size(), 2u);
  ASSERT_OK(complex->getItem(1, item.out()));
  EXPECT_EQ(savedBytes(item), savedBytes(queryFor(2)));
}

TEST(ComplexQuery, CanBeASubQuery) {
  const auto complex = newComplexQuery();
  complex->appendItem(queryFor(1));
  complex->appendItem(queryFor(2));
  const auto query = newQuery("AssetRecords").as<IQuery3>();
  // A complex query saves as a list, from which loadQuery builds a complex one again.
  ASSERT_OK(query->addLinkSubQueryCondition(kAnd, nullptr, "Categories", "Links", kEqual, complex, 0));
  LinkCondition link;
  ASSERT_OK(query->getLinkConditionWithSubQuery(0, &link));
  EXPECT_EQ(savedBytes(link.subQuery), savedBytes(complex));
}

TEST(ComplexQuery, RefusesEveryTruncatedPack) {
  const auto complex = newComplexQuery();
  complex->appendItem(queryOfEveryKind());
  const auto whole = savedBytes(complex);
  const auto plain = savedBytes(queryOfEveryKind());
  for (const auto& bytes : {whole, plain}) {
    // Tries each proper prefix except the empty one, for a list pack and for a record pack.
    for (size_t length = 1; length < bytes.size(); ++length) {
      EXPECT_FALSE(packs::load(complex, newPack(std::span(bytes).first(length)))) << length;
    }
  }
}

// Goes past the 32 levels allowed. Each pass adds three words, or 12 bytes, with a size that
// covers what lies inside: 39 * 12 + 4 = 472 for the first and 4 for the innermost. The sizes
// agree with the bytes, so it is the depth that is tested.
TEST(ComplexQuery, RefusesDeepNesting) {
  constexpr uint32_t kLevels = 40;
  constexpr uint32_t kBytesPerLevel = 12;
  std::vector<uint32_t> words{pack_type::kList};
  for (uint32_t inner = kLevels; inner-- > 0;)
    words.insert(words.end(), {1, inner * kBytesPerLevel + 4, pack_type::kList});
  words.push_back(0);
  EXPECT_FALSE(packs::load(newComplexQuery(), newPack(bytesOf(words))));
}

}  // namespace
