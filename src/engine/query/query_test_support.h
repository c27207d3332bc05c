// A real catalog whose records have an indexed field of every kind, and short ways to fill and to search it.
#pragma once

#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/database/table_browsing.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"

namespace query_testing {

using IDs = std::vector<int32_t>;
using enum QueryOperator;
using enum Combination;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

/// The title is indexed whole, the notes by their parts and the caption by its words; the remark is not indexed.
enum Field : int32_t { kTitle = 1, kNotes, kCaption, kSize, kDate, kFlag, kRatio, kBytes, kRemark };

/// A record of pairs of field and value.
template <class... Items>
CInterfacePtr<IRecord> record(const Items&... items) {
  const auto made = newRecord();
  if constexpr (sizeof...(items) > 0) made->setValuesPack(packs::record(items...));
  return made;
}

/// Adds a condition; without a value it has none.
template <class... Value>
CInterfacePtr<IQuery> with(CInterfacePtr<IQuery> query, Combination combination, int32_t field, QueryOperator op,
                           const Value&... value) {
  constexpr int32_t kExactTime = 1;
  const auto holder = newRecordPack();
  (packs::put(holder, 0, value), ...);
  const packs::LockedBytes bytes(holder);
  const PackView item = bytes.view()[FourCC{0}];
  const std::vector<uint8_t> data = item.asArray<uint8_t>();
  EXPECT_OK(query->addFieldConditionWithFlags(combination, field, nullptr, op, item.type(), data.data(),
                                              static_cast<int32_t>(data.size()), kExactTime));
  return query;
}

template <class... Value>
CInterfacePtr<IQuery> where(int32_t field, QueryOperator op, const Value&... value) {
  return with(newQuery(table_name::kAssetRecords), kOr, field, op, value...);
}

class SearchedCatalog : public TestCatalog {
 public:
  SearchedCatalog() {
    using namespace index_bits;
    addField(kTitle, BaseType::kString, kWholeValue);
    addField(kNotes, BaseType::kString, kSuffixes);
    addField(kCaption, BaseType::kString, kWords);
    addField(kSize, BaseType::kInteger, kWholeValue);
    addField(kDate, BaseType::kDate, kWholeValue);
    addField(kFlag, BaseType::kBool, kWholeValue);
    addField(kRatio, BaseType::kReal, kWholeValue);
    addField(kBytes, BaseType::kInt64, kWholeValue);
    addField(kRemark, BaseType::kString, 0);
  }

  void addField(int32_t field, BaseType type, int32_t kindBits, const GUID& id = GUID::generate()) {
    EXPECT_OK(table()->addField(field, CXString(field), {type, {}}));
    EXPECT_OK(as<IMasterTable>()->setFieldGUID(table_name::kAssetRecords, field, id));
    EXPECT_OK(table()->setFieldIndexKind(field, kindBits));
    EXPECT_OK(table()->buildFieldIndexNoFlag(field, nullptr, false));
  }

  CInterfacePtr<ITableBrowsing> browsing() const { return table().as<ITableBrowsing>(); }

  template <class... Items>
  int32_t add(const Items&... items) {
    return store(record(items...));
  }

  int32_t store(IRecord* values) {
    int32_t id = 0;
    EXPECT_OK(table()->addRecord(values, &id));
    return id;
  }

  IDs find(IQuery* query) const {
    const auto list = newIDList();
    EXPECT_OK(browsing()->findRecords(query, list));
    return id_lists::read(list).value();
  }
};

}  // namespace query_testing
