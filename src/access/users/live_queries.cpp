/*
 * Keeps the live queries of roles, grouped by catalog, and turns their stored texts into query
 * objects for a database. A text takes effect only when its flag is set, and another flag has the
 * record query derived from the category query. The texts can follow the renaming of a category
 * and be tested against a deletion. Whole collections can be merged, read from packs and written
 * to them, and asked how long a time-dependent result holds.
 */
#include "access/users/live_queries.h"

#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/users/users_catalog.h"
#include "operations/query/category_rename.h"
#include "operations/query/query_strings.h"

using namespace live_filtering_flag;

namespace {

// The reading and writing code must agree on these keys. The first two make up the record of a
// catalog; the others belong to each query inside it.
constexpr FourCC kCatalogName = "CNam"_fcc;
constexpr FourCC kQueries = "Qeri"_fcc;
constexpr FourCC kRoleID = "RUID"_fcc;
constexpr FourCC kFlags = "QFlg"_fcc;
constexpr FourCC kCategoryQuery = "CQer"_fcc;
constexpr FourCC kCategoryQueryFlags = "CSFl"_fcc;
constexpr FourCC kRecordQuery = "RQer"_fcc;
constexpr FourCC kRecordQueryFlags = "RSFl"_fcc;

/// A role outlives the fields, entries and categories that its queries name.
constexpr int32_t kTolerant =
    parse_flag::kUnknownFieldTolerated | parse_flag::kUnknownEntryTolerated | parse_flag::kUnknownPathTolerated;

/// "The record's categories are among those that ..."
constexpr char16_t kInCategories[] = u"{af4b2e0c-5f6a-11d2-8f20-0000c0e166dc} == (";

bool recordQueryFrom(const CXString& categoryQuery, CXString* recordQuery) {
  recordQuery->clear();
  if (categoryQuery.isEmpty()) return true;
  CXString condition = categoryQuery;
  // The text goes inside parentheses, so it is first brought into the complex form unless it has
  // it already. A category query C in that form becomes kInCategories, C and a closing
  // parenthesis; an empty one gives an empty record query and no error.
  if (!quIsComplexQuery(condition) && !quConvertToComplexQuery(&condition)) return false;
  *recordQuery = kInCategories + condition + u")";
  return true;
}

bool readQuery(IPack* pack, bool withRoleID, CCatalogLiveQuery* query) {
  return (!withRoleID || packs::read(pack, kRoleID, &query->roleID)) &&
         packs::readIfPresent(pack, kFlags, &query->flags) &&
         packs::readIfPresent(pack, kCategoryQuery, &query->categoryQuery) &&
         packs::readIfPresent(pack, kCategoryQueryFlags, &query->categoryQueryFlags) &&
         packs::readIfPresent(pack, kRecordQuery, &query->recordQuery) &&
         packs::readIfPresent(pack, kRecordQueryFlags, &query->recordQueryFlags);
}

}  // namespace

// ---- CCatalogLiveQuery

bool CCatalogLiveQuery::isInForce(LayoutKind kind) const {
  return flags & (kind == LayoutKind::kCategories ? kHasCategoryQuery : kHasRecordQuery);
}

// True with a null query means that this kind is not filtered; false means that the text could not
// be prepared or parsed.
bool CCatalogLiveQuery::getQuery(IDatabase* database, LayoutKind kind, IQuery** query) const {
  *query = nullptr;
  if (!isInForce(kind)) return true;
  const bool forCategories = kind == LayoutKind::kCategories;
  CXString text = forCategories ? categoryQuery : recordQuery;
  // With kRecordsByCategory the stored recordQuery is passed over and a replacement built from
  // categoryQuery, which is still parsed with recordQueryFlags.
  if (!forCategories && (flags & kRecordsByCategory) && !recordQueryFrom(categoryQuery, &text)) return false;
  const int32_t parserFlags = (forCategories ? categoryQueryFlags : recordQueryFlags) | kTolerant;
  return quFromString(text, oiuGetModuleDefaultLanguage(), database, forCategories, parserFlags, query);
}

bool CCatalogLiveQuery::followRename(IDatabase* database, const CategoryRename& rename) {
  const auto follow = [&](CXString* text, bool forCategories, int32_t parserFlags) {
    return quFollowRename(text, oiuGetModuleDefaultLanguage(), database, forCategories, parserFlags | kTolerant,
                          rename);
  };
  // The first result is stored and then placed on the right of the || below. The other way round,
  // a change in the category query would keep the record query from being followed at all.
  const bool categoriesChanged = follow(&categoryQuery, true, categoryQueryFlags);
  return follow(&recordQuery, false, recordQueryFlags) || categoriesChanged;
}

bool CCatalogLiveQuery::keepNames(IDatabase* database) {
  const auto keep = [&](CXString* text, bool forCategories, int32_t parserFlags) {
    return quKeepNames(text, oiuGetModuleDefaultLanguage(), database, forCategories, parserFlags | kTolerant);
  };
  // As in followRename, this order makes sure that both texts are processed.
  const bool categoriesChanged = keep(&categoryQuery, true, categoryQueryFlags);
  return keep(&recordQuery, false, recordQueryFlags) || categoriesChanged;
}

// Concerns the record query alone. When that is derived from the category query, the answer is
// true without a look at either text.
bool CCatalogLiveQuery::outlives(IDatabase* database, std::span<const int32_t> categories) const {
  return (flags & kRecordsByCategory) || quOutlivesCategories(recordQuery, oiuGetModuleDefaultLanguage(), database,
                                                              recordQueryFlags | kTolerant, categories);
}

// ---- CCatalogLiveQueries

const CCatalogLiveQuery* CCatalogLiveQueries::find(const CXString& roleID) const {
  const auto found = std::ranges::find(queries_, roleID, &CCatalogLiveQuery::roleID);
  return found == queries_.end() ? nullptr : &*found;
}

bool CCatalogLiveQueries::isRestricted(LayoutKind kind, const CXString* roleID) const {
  const auto concerns = [&](const CCatalogLiveQuery& query) { return !roleID || query.roleID == *roleID; };
  // Without a role ID every query counts, so one that is not in force lifts the restriction: if
  // role A has a query in force and role B has not, the answer is false for the two together and
  // true for A alone. The any_of is needed because all_of is true of an empty list.
  return std::ranges::any_of(queries_, concerns) && std::ranges::all_of(queries_, [&](const CCatalogLiveQuery& query) {
           return !concerns(query) || query.isInForce(kind);
         });
}

// ---- CLiveQueries

void CLiveQueries::merge(const CLiveQueries& source) {
  for (const auto& [catalog, queries] : source.catalogs_) {
    for (const CCatalogLiveQuery& query : queries.all()) addQuery(catalog, query);
  }
}

const CCatalogLiveQueries* CLiveQueries::findCatalog(const CXString& catalog) const {
  const auto found = catalogs_.find(catalog);
  return found == catalogs_.end() ? nullptr : &found->second;
}

bool CLiveQueries::isRestricted(const CXString* catalog, LayoutKind kind, const CXString* roleID) const {
  if (catalogs_.empty()) return false;
  // Without a name, the first catalog in the container is asked; the test for empty above keeps
  // begin() from being dereferenced when there is none.
  const CCatalogLiveQueries* queries = catalog ? findCatalog(*catalog) : &catalogs_.begin()->second;
  return queries && queries->isRestricted(kind, roleID);
}

// Seconds from localTime to the next full hour or day, or no value if no text mentions either
// word. At 7300, $now gives 3500 (3600 - 100); at 90000, $today gives 82800 (86400 - 3600).
// Exactly on a boundary the answer is a whole hour or day, never 0.
std::optional<uint32_t> CLiveQueries::secondsUnchanged(uint32_t localTime) const {
  constexpr uint32_t kHour = 3600;
  constexpr uint32_t kDay = 24 * kHour;
  const auto mention = [&](const CXString& word) {
    return std::ranges::any_of(catalogs_, [&](const auto& catalog) {
      return std::ranges::any_of(catalog.second.all(), [&](const CCatalogLiveQuery& query) {
        CXString text = query.categoryQuery + query.recordQuery;
        text.toLower();
        return text.contains(word);
      });
    });
  };
  // Nobody's windows should change all the time.
  if (mention(u"$now")) return kHour - localTime % kHour;
  return mention(u"$today") ? std::optional(kDay - localTime % kDay) : std::nullopt;
}

bool CLiveQueries::readFromPack(IPack* list, bool withRoleIDs) {
  // The old content goes first, and queries are added as they are read. After a false result the
  // collection can hold the entries before the bad one, so it must not be taken for a complete
  // set.
  removeAll();
  const auto catalogs = packs::listPacks(list);
  return catalogs && std::ranges::all_of(*catalogs, [&](IPack* catalog) {
           CXString name;
           const auto pack = packs::read(catalog, kCatalogName, &name) ? packs::getPack(catalog, kQueries) : nullptr;
           const auto queries = pack ? packs::listPacks(pack) : std::nullopt;
           return queries && std::ranges::all_of(*queries, [&](IPack* stored) {
                    CCatalogLiveQuery query;
                    if (!readQuery(stored, withRoleIDs, &query)) return false;
                    addQuery(name, std::move(query));
                    return true;
                  });
         });
}

CInterfacePtr<IPack> CLiveQueries::toPack() const {
  const auto list = newListPack();
  for (const auto& [name, queries] : catalogs_) {
    const auto stored = newListPack();
    for (const CCatalogLiveQuery& query : queries.all()) {
      // The role ID is written in any case; readFromPack leaves it unread when withRoleIDs is
      // false.
      const auto pack = packs::record(kRoleID, query.roleID, kFlags, query.flags, kCategoryQuery, query.categoryQuery,
                                      kCategoryQueryFlags, query.categoryQueryFlags, kRecordQuery, query.recordQuery,
                                      kRecordQueryFlags, query.recordQueryFlags);
      if (!pack || !stored || FAILED(stored->listAppendPack(pack))) return nullptr;
    }
    const auto catalog = packs::record(kCatalogName, name, kQueries, stored);
    if (!catalog || !list || FAILED(list->listAppendPack(catalog))) return nullptr;
  }
  return list;
}
