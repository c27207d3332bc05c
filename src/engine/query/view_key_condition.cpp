// The condition that a user or role may view a record.
#include <algorithm>

#include "base/text/case_folding.h"
#include "engine/query/search_limit.h"
#include "engine/query/single_result.h"
#include "engine/query/table_access.h"
#include "engine/table_files/table_record_files.h"
#include "engine/values/view_keys.h"
#include "interfaces/fields/table_names.h"

using namespace storage;

namespace query {
namespace {

bool isListedViewer(const QueriedTable& table, const ViewKeys& keys, int32_t id, const CXString& viewer) {
  SearchLimit::check();
  const auto viewers = keys.viewersOf(readRecord(table, id));
  check(viewers.has_value());
  return std::ranges::any_of(*viewers,
                             [&](const CXString& listed) { return text::compareStripUpper(listed, viewer) == 0; });
}

IDSet recordsViewedBy(const QueriedTable& table, IStringIndex* index, const CXString& viewer) {
  ViewKeys keys(index, table.name == table_name::kCategories);
  const auto rangeOf = [&](const CXString& key) { return rangeBetween(index, key.view(), key.view()); };
  std::vector ranges{rangeOf(ViewKeys::viewKeyOf(viewer))};
  if (keys.hasLegacyViewKeys()) ranges.push_back(rangeOf(viewer));
  IDSet ids = recordsIn(table, index, ranges);
  // A key that was cut may be that of somebody else as well.
  if (viewer.length() >= IStringIndex::kKeyLength) {
    std::erase_if(ids, [&](int32_t id) { return !isListedViewer(table, keys, id, viewer); });
  }
  return ids;
}

}  // namespace

CSingleResult bindViewKeyCondition(const QueriedTable& table, QueryOperator op, const CXString& viewer) {
  CInterfacePtr<IStringIndex> index;
  check(table.recordFiles.getStringIndex(index.out()));
  const auto restricted = [&table, index] { return indexedRecords(table, index); };
  if (asksForPresence(op)) return presenceResult(table, op, restricted);
  return {[&table, index, &viewer] { return recordsViewedBy(table, index, viewer); }, restricted};
}

}  // namespace query
