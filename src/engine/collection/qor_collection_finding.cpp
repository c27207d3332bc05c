// How a collection comes about, and how finds replace its records.
#include <unordered_map>

#include "base/values/value_objects.h"
#include "engine/catalog/common_database.h"
#include "engine/collection/collection_factory.h"
#include "engine/collection/qor_collection.h"
#include "engine/query/ranked_id_list.h"
#include "engine/query/search_limit.h"
#include "engine/storage/index/id_lists.h"
#include "interfaces/fields/built_in_fields.h"

using collection::require;
using storage::check;

namespace {

query::IDSet allRecordsOf(ITableBrowsingPrivate* table) {
  const auto list = newIDList();
  check(list && SUCCEEDED(table->copyAllRecordIDsUnlocked(list)));
  return storage::readList(list.get());
}

}  // namespace

CInterfacePtr<ICollection> newQorCollection(CCommonDatabase* catalog, IUnknown* table, IQuery* query,
                                            IQuery* liveFilter) {
  const auto browsing = queryInterface<ITableBrowsing>(table);
  const auto named = queryInterface<ITablePrivate>(table);
  CXString name;
  const bool suits = (browsing && named) || reportError(CollectionError::kMissingInterface);
  if (!suits || FAILED(named->getName(&name))) return nullptr;
  const auto made = makeObject<CQorCollection>(catalog, browsing, name, liveFilter);
  return SUCCEEDED(made->initCollection(query)) ? made : nullptr;
}

CQorCollection::CQorCollection(CCommonDatabase* catalog, ITableBrowsing* table, CXString tableName, IQuery* liveFilter)
    : ComDerived(catalog, tableName == table_name::kCategories, liveFilter),
      tableName_(std::move(tableName)),
      table_(table),
      storedTable_(table_.as<ITableBrowsingPrivate>()) {}

// It listens first, so that no change during a search escapes it.
HRESULT CQorCollection::open(const std::function<void()>& fill) {
  const HRESULT result = access([&] {
    const auto source = table_.as<IUpdateSource>();
    require(source && storedTable_, CollectionError::kMissingInterface);
    found_.emplace(
        storedTable_, [this](int32_t field) { return typeOf(field); },
        [this](int32_t field, bool sorted) { announceSortField(field, sorted); });
    listenTo<INotifyClosing>(source, this);
    listenTo<INotifyTableRecordsInternal>(source, this);
    listenTo<INotifyTableLayout>(source, this);
    listenTo<INotifyIdle>(source, this);
    if (isCategoryCollection_) listenTo<INotifyDBCategories>(&catalog(), this);
    fill();
  });
  if (FAILED(result)) close();
  return result;
}

HRESULT CQorCollection::initCollection(IQuery* query) {
  return open([&] {
    Leisure leisure(*this);
    IDSet ids = withinLiveFilter(search(&ITableBrowsing::findRecords, query, {}, &leisure), &leisure);
    if (liveFilter_) ids = widened(std::move(ids));
    show(stillPresent(std::move(ids), leisure));
  });
}

HRESULT CQorCollection::setPermissionQuery(IQuery* permissionQuery) {
  return access([&] {
    if (!liveFilter_ && !permissionQuery) return;
    const IDSet shown = found_->ids();
    const bool showedAll = std::ranges::includes(shown, withinLiveFilter(allRecords()));
    liveFilter_ = permissionQuery;
    IDSet visible = withinLiveFilter(showedAll ? allRecords() : shown);
    if (visible == shown) return;
    additionalCategoryIDs_.release();
    if (found_->mode() != SortMode::kFrozen) {
      show(visible);
      return announceChanged();
    }
    // What stays keeps its order, as in a saved collection.
    found_->setHoldsAllRecords(std::ssize(visible) == tableCount());
    found_->catchUp(query::differenceOf(shown, visible), query::differenceOf(visible, shown));
    ++revision_;
  });
}

HRESULT CQorCollection::clone(ICollection** collection) {
  return access([&] {
    const auto copy = makeObject<CQorCollection>(&catalog(), table_, tableName_, liveFilter_);
    copy->cursor_ = cursor_;
    check(copy->open([&] { copy->found_->copyFrom(*found_, holdsAllRecords() || found_->count() == tableCount()); }));
    check(copy.handOut(collection));
  });
}

void CQorCollection::releaseContents() {
  wantsIdle_ = false;
  found_.reset();
  storedTable_.release();
  table_.release();
}

void CQorCollection::finishChange() {
  if (!found_) return;
  wantsIdle_ = found_->sorting().hasUnsortedFields();
  if (found_->takeReordered()) announceChanged();
}

void CQorCollection::announceChanged() {
  if (isCategoryCollection_) return announce(&INotifyDBCategories::categoryTreeReset);
  announce(&INotifyCollectionRecords::collectionChanged, found_->count());
}

query::IDSet CQorCollection::search(Search how, IQuery* query, const IDSet& start, Leisure* leisure) const {
  require(query != nullptr, CollectionError::kBadArgument);
  const auto list = makeObject<query::RankedIDList>(start);
  const auto run = [&, table = table_] { check((table.get()->*how)(query, list)); };
  // A tree of categories is small, and what is added to it during a search would have no place in what was found.
  if (!leisure || isCategoryCollection_) {
    run();
    return storage::readList(list.get());
  }
  const auto remember = [&, stored = storedTable_] {
    if (!leisure->before) leisure->before = allRecordsOf(stored);
  };
  withoutLock(run, remember);
  return storage::readList(list.get());
}

query::IDSet CQorCollection::searchFromFound(Search how, IQuery* query, Leisure& leisure) const {
  const query::SearchLimit timeOfAllRounds;
  while (true) {
    const uint64_t revision = revision_;
    IDSet ids = search(how, query, found_->ids(), &leisure);
    if (revision == revision_) return ids;
  }
}

query::IDSet CQorCollection::stillPresent(IDSet ids, const Leisure& leisure) const {
  if (!leisure.before) return ids;
  IDSet present = allRecords();
  // Who has found everything goes on to hold everything.
  if (!liveFilter_ && std::ranges::includes(ids, *leisure.before)) return present;
  ids = query::intersectionOf(ids, present);
  const IDSet changed = query::intersectionOf(ids, query::toSet(changedMeanwhile_));
  return query::differenceOf(ids, query::differenceOf(changed, withinLiveFilter(changed)));
}

query::IDSet CQorCollection::allRecords() const { return allRecordsOf(storedTable_); }

query::IDSet CQorCollection::widened(IDSet ids) const {
  if (!isCategoryCollection_ || ids.empty() || !catalog().categories().isLoaded()) return ids;
  auto subtrees = catalog().categories().tree().addSubTrees(ids);
  check(subtrees.has_value());
  return query::unionOf(std::move(ids), std::move(*subtrees));
}

query::IDSet CQorCollection::withinLiveFilter(IDSet ids, Leisure* leisure) const {
  while (true) {
    const CInterfacePtr<IQuery> filter = liveFilter_;
    if (!filter || liveFilterSuspended_ || ids.empty()) return ids;
    if (isCategoryCollection_) return categoriesWithin(filter, ids);
    IDSet visible = search(&ITableBrowsing::keepFound, filter, ids, leisure);
    if (filter == liveFilter_) return visible;  // Otherwise the user's rights have changed meanwhile.
  }
}

query::IDSet CQorCollection::categoriesWithin(IQuery* filter, const IDSet& ids) const {
  const CCategoryTree& tree = catalog().categories().tree();
  auto above = tree.addAllParents(ids);
  check(above.has_value());
  const IDSet passing = search(&ITableBrowsing::keepFound, filter, query::unionOf(ids, std::move(*above)));
  std::unordered_map<int32_t, bool> shows{{kTopLevelCategory, false}};
  for (const int32_t id : passing) shows[id] = true;

  IDSet visible;
  std::vector<int32_t> path;
  for (const int32_t id : ids) {
    int32_t next = id;
    for (; !shows.contains(next); next = tree.getKeyword(next).value_or(CCategoryTree::Keyword()).parentID) {
      path.push_back(next);
    }
    const bool isVisible = shows[next];
    for (const int32_t passed : std::exchange(path, {})) shows[passed] = isVisible;
    if (isVisible) visible.push_back(id);
  }
  return visible;
}

query::IDSet CQorCollection::findMasterCategory(const CXString& name) const {
  const auto fieldOf = [&](const GUID& uid) {
    int32_t field = 0;
    check(catalog().masterTable().findFieldByGUID(table_name::kCategories, uid, &field, nullptr));
    return field;
  };
  const CategoryType type = CategoryType::kMaster;
  const auto query = newQuery(table_name::kCategories);
  check(query != nullptr);
  check(query->addFieldCondition(Combination::kOr, fieldOf(category_field_uid::kCategoryType), nullptr,
                                 QueryOperator::kEqual, "Long"_fcc, &type, sizeof type));
  check(query->addFieldCondition(Combination::kAnd, fieldOf(category_field_uid::kName), nullptr, QueryOperator::kEqual,
                                 "UChr"_fcc, name.data(), static_cast<int32_t>(name.length() * sizeof(char16_t))));
  return search(&ITableBrowsing::findRecords, query);
}

std::optional<BaseType> CQorCollection::typeOf(int32_t field) const {
  const ErrorSilencer pseudoFieldsHaveNoDefinition;
  tTypedString type;
  const bool defined = SUCCEEDED(catalog().masterTable().getFieldInfo(tableName_, field, nullptr, &type));
  return defined ? std::optional(type.type) : std::nullopt;
}

int32_t CQorCollection::tableCount() const {
  int32_t count = 0;
  check(table_.as<IIDListPrivate>()->getCountUnlocked(&count));
  return count;
}

void CQorCollection::show(const IDSet& ids) {
  // The table may have a record already of which the collection is yet to be told.
  const bool stillHoldsAll = holdsAllRecords() && std::ranges::includes(ids, found_->ids());
  found_->replace(ids, stillHoldsAll || std::ssize(ids) == tableCount());
  ++revision_;
  checkCompleteness();
}

void CQorCollection::recount() {
  if (found_->count() == tableCount()) found_->setHoldsAllRecords(true);
  if (isIncomplete_) checkCompleteness();
}

void CQorCollection::checkCompleteness() {
  if (rootCategory_ == kNoRootCategory) {
    isIncomplete_ = isIncomplete_ && !holdsAllRecords();
    return;
  }
  const CCategoryTree& tree = catalog().categories().tree();
  const IDSet ids = found_->ids();
  const auto parents = tree.addAllParents(ids);
  check(parents.has_value());
  isIncomplete_ = tree.getThisAndAllKids(rootCategory_).size() != ids.size() + parents->size();
}

HRESULT CQorCollection::find(const std::function<IDSet(Leisure&)>& search, const CXString* master, bool notify) {
  return access([&] {
    Leisure leisure(*this);
    IDSet ids = search(leisure);
    IDSet roots;
    if (master && !master->isEmpty() && !liveFilterSuspended_) {
      roots = findMasterCategory(*master);
      ids = query::intersectionOf(ids, widened(roots));
    }
    ids = stillPresent(withinLiveFilter(std::move(ids), &leisure), leisure);
    rootCategory_ = roots.size() == 1 ? roots.front() : kNoRootCategory;
    additionalCategoryIDs_.release();
    show(ids);
    if (notify || !isCategoryCollection_) announceChanged();
  });
}

HRESULT CQorCollection::findAllInMasterCategoryEx(const CXString* master, bool notify) {
  return find([&](Leisure&) { return allRecords(); }, master, notify);
}

HRESULT CQorCollection::findByQueryInMasterCategory(IQuery* query, const CXString* master) {
  const auto matches = [&](Leisure& leisure) {
    IDSet ids = widened(search(&ITableBrowsing::findRecords, query, {}, &leisure));
    QueryType type{};
    check(query->getQueryType(&type));
    liveFilterSuspended_ |= isCategoryCollection_ && type == QueryType::kUnfilteredCategories;
    return ids;
  };
  return find(matches, master, true);
}

HRESULT CQorCollection::narrowByQueryInMasterCategory(IQuery* query, const CXString* master) {
  return find(
      [&](Leisure& leisure) { return widened(searchFromFound(&ITableBrowsing::findAndRestrict, query, leisure)); },
      master, true);
}

HRESULT CQorCollection::extendByQueryInMasterCategory(IQuery* query, const CXString* master) {
  return find(
      [&](Leisure& leisure) { return widened(searchFromFound(&ITableBrowsing::findAndExtend, query, leisure)); },
      master, true);
}

HRESULT CQorCollection::findAllPrivate() {
  return access([&] {
    rootCategory_ = kNoRootCategory;
    show(allRecords());
    announceChanged();
  });
}
