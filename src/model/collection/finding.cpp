// The finds of a CMultiCatalogCollection.
#include <map>
#include <unordered_set>

#include "base/language/language.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "interfaces/options/option_ids.h"
#include "model/collection/binding.h"
#include "model/collection/catalog_entries.h"
#include "model/collection/collection_edits.h"
#include "model/collection/record_filter_state.h"
#include "model/record/records_error.h"
#include "model/session/app_env.h"
#include "operations/query/query_strings.h"
#include "services/databases/catalog_utilities.h"
#include "services/preferences/application_preferences.h"

namespace {

constexpr uint32_t kCombineBits = 0x3;
constexpr uint32_t kParserBits = parse_flag::kUnknownFieldGroup | parse_flag::kUnknownEntryTolerated;
constexpr int32_t kLiveFilterFlags = parse_flag::kUnknownFieldFindsNothing | parse_flag::kUnknownEntryTolerated;

tQueryCombine combineOf(uint32_t mode) { return static_cast<tQueryCombine>(mode & kCombineBits); }

bool readDefaultSearchFlags(CPictaraSession* session, int32_t* flags) {
  CAppEnv* environment = nullptr;
  return session->getDefaultAppEnvByCatalogName({}, &environment, true) && environment->options &&
         SUCCEEDED(environment->options->getOptionIntegerValue(option_id::kSearchFlags, flags));
}

CInterfacePtr<IQuery> newMatchingQuery(std::span<const int32_t> categoryIDs, int32_t flags) {
  const bool wholeCatalog = std::ranges::find(categoryIDs, kTopLevelCategory) != categoryIDs.end();
  return wholeCatalog ? newRecordQuery(QueryType::kAllRecords) : newCategoryQuery(categoryIDs, Combination::kOr, flags);
}

std::vector<tRecordRec> without(std::span<const tRecordRec> records, std::span<const tRecordRec> others) {
  const std::unordered_set<tRecordRec> excluded(others.begin(), others.end());
  std::vector<tRecordRec> rest;
  std::ranges::copy_if(records, std::back_inserter(rest),
                       [&](const tRecordRec& record) { return !excluded.contains(record); });
  return rest;
}

std::optional<std::vector<tRecordRec>> recordsIn(IAssetTagCollection* collection, int32_t catalogID) {
  CInterfacePtr<IUnsortedIDList> list;
  const bool isRead = SUCCEEDED(collection->getRecordIDs(0, INT32_MAX, list.out()));
  const auto ids = isRead ? id_lists::read(list) : std::nullopt;
  if (!ids) return std::nullopt;
  std::vector<tRecordRec> records;
  for (const int32_t id : *ids) records.push_back({catalogID, id});
  return records;
}

/// Has `list` lose and gain what a part of it has lost and gained, which was `before` and is `now`.
void follow(std::span<const tRecordRec> now, std::span<const tRecordRec> before, std::vector<tRecordRec>& list) {
  if (std::ranges::equal(now, before)) return;
  list = without(list, without(before, now));
  const std::vector<tRecordRec> added = without(now, before);
  const std::vector<tRecordRec> unknown = without(added, list);
  list.insert(list.end(), unknown.begin(), unknown.end());
}

std::optional<RecordFilterRules> readRules(CPictaraSession* session, const CXString& setName) {
  CRefPtr<CRecordFilterSets> sets;
  CRefPtr<CRecordFilterSet> set;
  if (!CRecordFilterSets::createRecordFilterSets(session, false, sets.out()) || !sets->getSet(setName, set.out())) {
    return std::nullopt;
  }
  return RecordFilterRules{.relation = set->getAssetRelationID(),
                           .towardsMasters = set->getDirection() != CRecordFilterSet::tDirection::kSubAssets,
                           .levels = set->getScope(),
                           .kinds = set->getTypeRestrictionMode(),
                           .listedKinds = set->getTypeRestrictions().items(),
                           .query = set->getQueryString()};
}

}  // namespace

bool CMultiCatalogCollection::parse(const CXString& text, bool categories, int32_t flags, CListOf<tQueryRec>* queries) {
  const auto binding = open();
  return binding &&
         quQueryListFromString(text, oiuGetModuleDefaultLanguage(), binding->records, categories, flags, queries);
}

bool CMultiCatalogCollection::finishFind(int32_t* count) {
  return performPostProcessQuery() && (!count || countRecords(count));
}

bool CMultiCatalogCollection::find(const CXString& text, uint32_t mode, int32_t* count) {
  const auto preferences = applicationPreferences();
  CListOf<tQueryRec> queries;
  return preferences && parse(text, false, preferences->getSearchFlags() | (mode & kParserBits), &queries) &&
         findRecords(queries, combineOf(mode)) && finishFind(count);
}

bool CMultiCatalogCollection::findCategories(const CXString& text, uint32_t mode, int32_t* count) {
  if (count) *count = 0;
  const auto binding = open();
  const auto preferences = binding ? applicationPreferences() : nullptr;
  CListOf<tQueryRec> queries;
  if (!preferences || !parse(text, true, preferences->getSearchFlags(), &queries)) return false;
  if (FAILED(binding->records->findCategories(queries, combineOf(mode)))) return false;
  if (!count) return true;

  const auto entries = listCatalogs(binding->records);
  if (!entries) return false;
  for (const CatalogEntry& entry : *entries) {
    int32_t found = 0;
    if (entry.categories && FAILED(entry.categories->countCategories(false, &found))) return false;
    *count += found;
  }
  return true;
}

bool CMultiCatalogCollection::findAll() {
  if (!call(&IAssetTagSuperCollection::findAllRecords)) return false;
  forgetFormerResult();
  return performPostProcessQuery();
}

bool CMultiCatalogCollection::findAllCategories() { return call(&IAssetTagSuperCollection::findAllCategories); }

bool CMultiCatalogCollection::findNoRecords() {
  if (!showNothing()) return false;
  forgetFormerResult();
  return true;
}

bool CMultiCatalogCollection::showNothing() {
  const auto nothing = newRecordQuery(QueryType::kNoRecords);
  const CListOf<tQueryRec> queries{{kAllCatalogs, nothing}};
  return nothing && call(&IAssetTagSuperCollection::findRecords, queries, tQueryCombine::kReplace);
}

bool CMultiCatalogCollection::findMatchingRecords(const CategoriesByCatalog& categories, uint32_t mode,
                                                  const int32_t* flags, int32_t* count) {
  const auto binding = open();
  int32_t searchFlags = flags ? *flags : 0;
  CListOf<int32_t> catalogIDs;
  if (!binding || (!flags && !readDefaultSearchFlags(binding->session, &searchFlags))) return false;
  if (!createCatalogMap(binding->records, &catalogIDs)) return false;

  CListOf<tQueryRec> queries;
  for (const int32_t catalogID : catalogIDs) {
    const auto query = newMatchingQuery(categories.get(catalogID), searchFlags);
    if (!query) return false;
    queries.append({catalogID, query});
  }
  return findRecords(queries, combineOf(mode)) && finishFind(count);
}

bool CMultiCatalogCollection::findRecords(const CListOf<tQueryRec>& queries, tQueryCombine combine) {
  const auto find = [&] { return call(&IAssetTagSuperCollection::findRecords, queries, combine); };
  const auto note = [&] {
    const std::scoped_lock guard(lock_);
    if (combine == tQueryCombine::kNarrow) {
      searches_.push_back(queries);
    } else {
      searches_.clear();
    }
    return true;
  };
  if (combine == tQueryCombine::kReplace) {
    if (!find()) return false;
    forgetFormerResult(Searches(1, queries));
    return true;
  }
  // Whoever combines finds applies the filter to the outcome.
  SortMode order{};
  std::vector<tRecordRec> arranged;
  if (!showUnfiltered()) return false;
  const bool isArranged = getSortingType(&order) && order == SortMode::kFrozen;
  if (isArranged ? getFoundRecords(&arranged) && find() && arrangeRecords(arranged) : find()) return note();
  const ErrorSilencer theRefusalCounts;
  performPostProcessQuery();
  return false;
}

CMultiCatalogCollection::Searches CMultiCatalogCollection::getSearches() {
  const std::scoped_lock guard(lock_);
  return searches_;
}

void CMultiCatalogCollection::noteJoined(const tRecordRec& record) {
  const std::scoped_lock guard(lock_);
  if (!searches_.empty() || unfiltered_) joined_.push_back(record);
}

std::vector<tRecordRec> CMultiCatalogCollection::noLongerFound(std::span<const tRecordRec> records) {
  const ErrorSilencer theyAreShownAllTheSame;
  Searches searches;
  std::vector<tRecordRec> joined;
  {
    const std::scoped_lock guard(lock_);
    searches = searches_;
    joined = joined_;
    if (unfiltered_) searches.push_back(unfiltered_->filter);
  }
  if (searches.empty() || without(records, joined).empty()) return {};
  std::map<int32_t, std::vector<int32_t>> byCatalog;
  for (const tRecordRec& record : records) byCatalog[record.catalogID].push_back(record.recordID);

  std::vector<tRecordRec> changed;
  for (const auto& [catalogID, ids] : byCatalog) {
    // Few questions, as a server may be far away.
    CInterfacePtr<ICatalog> catalog;
    CInterfacePtr<IAssetTagCollection> copy;
    const auto nothing = newRecordQuery(QueryType::kNoRecords);
    if (!nothing || !call(&IAssetTagSuperCollection::getCatalogByID, catalogID, catalog.out(), nullptr, nullptr) ||
        FAILED(catalog->newAssetTagCollection(nothing, copy.out()))) {
      continue;
    }
    const ScopeGuard close([&] { copy->close(); });
    if (FAILED(copy->addRecordsWithoutProgress(ids.data(), static_cast<int32_t>(ids.size()), nullptr))) continue;
    const auto present = recordsIn(copy, catalogID);  // Others may have gone.
    const auto narrow = [&](const tQueryRec& search) {
      const bool isMeant = search.catalogID == catalogID || search.catalogID == kAllCatalogs;
      return !isMeant || SUCCEEDED(copy->narrowByQuery(search.query));
    };
    // A search in a category that has been deleted is refused.
    const bool isRepeated =
        std::ranges::all_of(searches, [&](const auto& queries) { return std::ranges::all_of(queries, narrow); });
    const auto found = isRepeated ? recordsIn(copy, catalogID) : std::vector<tRecordRec>();
    if (present && found) std::ranges::copy(without(*present, *found), std::back_inserter(changed));
  }
  return without(records, without(records, changed));
}

void CMultiCatalogCollection::forgetSearches() {
  const std::scoped_lock guard(lock_);
  searches_.clear();
  if (unfiltered_) unfiltered_->filter.removeAll();
}

void CMultiCatalogCollection::forgetFormerResult(Searches searches) {
  const std::scoped_lock guard(lock_);
  unfiltered_.reset();
  searches_ = std::move(searches);
  joined_.clear();
}

bool CMultiCatalogCollection::rememberUnfiltered() {
  Unfiltered found;
  SortMode order{};
  int32_t total = 0;
  if (!getFoundRecords(&found.records) || !countTotalRecords(&total) || !getSortingType(&order)) return false;
  found.freeOrder = order == SortMode::kFrozen;
  found.everything = std::ssize(found.records) == total;

  const std::scoped_lock guard(lock_);
  if (unfiltered_) {
    unfiltered_->everything &= without(unfiltered_->left, found.records).empty();
    follow(found.records, unfiltered_->left, unfiltered_->records);
    unfiltered_->left.clear();
  } else {
    unfiltered_ = std::move(found);
  }
  return true;
}

std::optional<std::vector<tRecordRec>> CMultiCatalogCollection::getUnfilteredRecords() {
  std::vector<tRecordRec> shown;
  if (!getFoundRecords(&shown)) return std::nullopt;
  const std::scoped_lock guard(lock_);
  if (!unfiltered_) return shown;
  if (unfiltered_->everything && without(unfiltered_->left, shown).empty()) return std::nullopt;
  std::vector<tRecordRec> all = unfiltered_->records;
  follow(shown, unfiltered_->left, all);
  return all;
}

bool CMultiCatalogCollection::showUnfiltered() {
  std::unique_lock guard(lock_);
  if (!unfiltered_) return true;
  guard.unlock();
  std::vector<tRecordRec> shown;
  SortMode order{};
  if (!getFoundRecords(&shown) || !getSortingType(&order)) return false;

  guard.lock();
  std::optional<Unfiltered> hidden = std::exchange(unfiltered_, std::nullopt);
  guard.unlock();
  if (!hidden || bringBack(*hidden, std::move(shown), order)) return true;
  // A catalog that refuses now, as it is being compacted, may give them back later.
  const ErrorSilencer theRefusalCounts;
  if (!getFoundRecords(&hidden->left)) hidden->left.clear();
  guard.lock();
  unfiltered_ = std::move(hidden);
  return false;
}

bool CMultiCatalogCollection::bringBack(Unfiltered& hidden, std::vector<tRecordRec> shown, SortMode order) {
  const bool isArranged = hidden.freeOrder || order == SortMode::kFrozen;
  const std::vector<tRecordRec> removed = hidden.everything ? without(hidden.left, shown) : std::vector<tRecordRec>();
  const bool wereAll = std::exchange(hidden.everything, hidden.everything && removed.empty());
  follow(shown, hidden.left, hidden.records);
  if (wereAll) {
    if (!call(&IAssetTagSuperCollection::findAllRecords) || !removeUnnoted(removed)) return false;
    if (!isArranged) return true;
  }
  // A saved collection has an order of its own, in which each move has been made already.
  if (order == SortMode::kFrozen && !peekEdits()) {
    CollectionEdit{CollectionEdit::Kind::kOrder, std::move(shown)}.applyTo(hidden.records);
  }
  if (wereAll) return arrangeRecords(hidden.records);
  return showNothing() && (!isArranged || setFreesorted()) && addUnnoted(hidden.records);
}

bool CMultiCatalogCollection::setNextRecordLiveFilter(const CXString& text) {
  CListOf<tQueryRec> queries;
  if (!(text.isEmpty() ? open() != nullptr : parse(text, false, kLiveFilterFlags, &queries))) return false;
  const std::scoped_lock guard(lock_);
  liveFilter_ = text;
  return true;
}

bool CMultiCatalogCollection::setRecordLiveFilter(const CXString& text) {
  CXString former;
  getRecordLiveFilter(&former);
  if (!setNextRecordLiveFilter(text)) return false;
  if (showUnfiltered() && performPostProcessQuery()) return true;
  // A catalog may refuse what can be parsed, and would refuse it in every later search.
  const ErrorSilencer refusalCounts;
  {
    const std::scoped_lock guard(lock_);
    liveFilter_ = former;
  }
  performPostProcessQuery();
  return false;
}

bool CMultiCatalogCollection::getRecordLiveFilter(CXString* text) {
  const std::scoped_lock guard(lock_);
  *text = liveFilter_;
  return true;
}

bool CMultiCatalogCollection::performPostProcessQuery() {
  CXString filter;
  getRecordLiveFilter(&filter);
  if (filter.isEmpty()) return true;
  CListOf<tQueryRec> queries;
  if (!parse(filter, false, kLiveFilterFlags, &queries) || !rememberUnfiltered()) return false;
  const bool isNarrowed = call(&IAssetTagSuperCollection::findRecords, queries, tQueryCombine::kNarrow);
  std::vector<tRecordRec> left;
  if (!getFoundRecords(&left)) return false;
  std::unique_lock guard(lock_);
  if (!unfiltered_) return isNarrowed;
  unfiltered_->left = left;
  unfiltered_->filter = isNarrowed ? queries : CListOf<tQueryRec>();
  if (!isNarrowed || !unfiltered_->freeOrder) return isNarrowed;
  // A find puts what it leaves in the order of its IDs.
  const auto ordered = without(unfiltered_->records, without(unfiltered_->records, left));
  guard.unlock();
  return ordered == left || replaceInOrder(ordered);
}

bool CMultiCatalogCollection::applyRecordFilter(CMultiCatalogCollection* source, std::span<const tRecordRec> records,
                                                const CXString& setName, IProgress* progress) {
  const auto binding = open();
  if (!binding) return false;
  if (!source) return fail(ClassesError::kBadArgument);
  const ScopeGuard noteAgain([this, edits = peekEdits()] { noteEditsIn(edits); });
  noteEditsIn(nullptr);
  auto rules = removeAllRecords() ? readRules(binding->session, setName) : std::nullopt;
  return rules && CRecordFilterState(this, std::move(*rules), progress).run(source, records);
}
