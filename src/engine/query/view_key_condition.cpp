// The condition that a user or role may view a record.
#include <algorithm>

#include "base/text/case_folding.h"
#include "base/values/pack_access.h"
#include "engine/query/single_result.h"
#include "engine/query/table_access.h"
#include "engine/storage/table_files/table_record_files.h"
#include "engine/tables/stored_lists.h"
#include "engine/tables/view_keys.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/users/permission_names.h"
#include "services/permissions/permissions.h"

using namespace storage;

namespace query {
namespace {

bool hasLegacyKeys(IStringIndex* index) {
  return std::ranges::any_of(std::array{u"U:{", u"R:{"}, [&](const char16_t* prefix) {
    IndexRange range;
    check(index->findPrefix(prefix, &range.first, &range.end));
    return range.size() > 0;
  });
}

bool isListedViewer(const QueriedTable& table, int32_t id, const CXString& viewer) {
  const auto list = readStoredList(readRecord(table, id), pseudo_field::kPermissions);
  check(list != nullptr);
  if (packs::count(list) == 0) return false;
  const bool categories = table.name == table_name::kCategories;
  CListOf<CXString> viewers;
  check(CPermissions(list).getPermissionUsersAndRoles(
      categories ? permission::kViewCategories : permission::kViewRecords, &viewers));
  return std::ranges::any_of(viewers,
                             [&](const CXString& listed) { return text::compareStripUpper(listed, viewer) == 0; });
}

IDSet recordsViewedBy(const QueriedTable& table, IStringIndex* index, const CXString& viewer) {
  const auto rangeOf = [&](const CXString& key) { return rangeBetween(index, key.view(), key.view()); };
  std::vector ranges{rangeOf(ViewKeys::viewKeyOf(viewer))};
  if (hasLegacyKeys(index)) ranges.push_back(rangeOf(viewer));
  IDSet ids = recordsIn(index, ranges);
  // A key that was cut may be that of somebody else as well.
  if (viewer.length() >= IStringIndex::kKeyLength) {
    std::erase_if(ids, [&](int32_t id) { return !isListedViewer(table, id, viewer); });
  }
  return ids;
}

}  // namespace

CSingleResult bindViewKeyCondition(const QueriedTable& table, QueryOperator op, const CXString& viewer) {
  CInterfacePtr<IStringIndex> index;
  check(table.recordFiles.getStringIndex(index.out()));
  const auto restricted = [index] { return indexedRecords(index); };
  if (asksForPresence(op)) return presenceResult(table, op, restricted);
  return {[&table, index, &viewer] { return recordsViewedBy(table, index, viewer); }, restricted};
}

}  // namespace query
