// Finding and sorting in a super collection.
#include "base/com/registry.h"
#include "base/values/value_objects.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/values/progress.h"
#include "model/catalog/super_collection.h"

namespace {

/// Empty on failure.
CListOf<tQueryRec> queryForNothing(const CXString& table) {
  const auto query = newQuery(table);
  // A null query is caught before setQueryType is called on it. Both failures end in the empty
  // list that the callers test for.
  if (!query || FAILED(query->setQueryType(QueryType::kNoRecords))) return {};
  return {tQueryRec{kAllCatalogs, query}};
}

// Null and an empty string mean the same here: no restriction to one master category.
bool limits(const CXString* masterCategory) { return masterCategory && !masterCategory->isEmpty(); }

}  // namespace

bool CSuperCollection::findNoRecords() {
  const auto queries = queryForNothing(table_name::kAssetRecords);
  // The empty result of the kNoRecords query replaces the current one, which is how the record set
  // gets emptied.
  return !queries.empty() && findRecords(queries, tQueryCombine::kReplace);
}

bool CSuperCollection::findNoCategories() {
  const auto queries = queryForNothing(table_name::kCategories);
  return !queries.empty() && findCategories(queries, tQueryCombine::kReplace, nullptr);
}

bool CSuperCollection::findAllCategories(const CXString* masterCategory) {
  // IAssetTagSuperCollection2 is needed only when a master category limits the search; otherwise
  // the base interface serves.
  return limits(masterCategory) ? call(&IAssetTagSuperCollection2::findAllCategoriesWithString, masterCategory)
                                : call(&Records::findAllCategories);
}

bool CSuperCollection::findCategories(const CListOf<tQueryRec>& queries, tQueryCombine mode,
                                      const CXString* masterCategory) {
  return limits(masterCategory)
             ? call(&IAssetTagSuperCollection2::findCategoriesWithString, queries, mode, masterCategory)
             : call(&Records::findCategories, queries, mode);
}

bool CSuperCollection::addAssetTagByID_DontSendCollectionChanged(int32_t catalogID, int32_t recordID,
                                                                 int32_t* position) {
  bool previous = true;
  if (!call(&IAssetTagSuperCollection4::setSendCollectionChanged, false, &previous)) return false;
  const bool added = addAssetTagByID(catalogID, recordID, position);
  // The earlier setting is put back first and `added` tested afterwards. With the operands
  // swapped, a failed add would skip this call and leave the notifications off. If they were off
  // before, `previous` is false and they stay off.
  return call(&IAssetTagSuperCollection4::setSendCollectionChanged, previous, nullptr) && added;
}

bool CSuperCollection::setSortingByID(const GUID& field, bool* cancelled) {
  return call(&Records::setSortingByID, field, createInstance<IProgress>(CLSID_ProgressDialog), cancelled);
}
