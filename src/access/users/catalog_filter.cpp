/*
 * Builds the query that limits a connection to what its roles show in a catalog, and tests whether
 * deleting a category would upset such limits. For the filter, each role's live query is narrowed
 * by its view restriction, and the roles' results are joined with OR, so that a further role can
 * widen the view. The deletion test reads the stored filters of the roles instead, and compares
 * the records that each finds now with those it would find without the deleted categories.
 */
#include <algorithm>
#include <map>

#include "access/users/as_server.h"
#include "access/users/authenticator.h"
#include "access/users/grants.h"
#include "access/users/role_properties.h"
#include "access/users/role_tree.h"
#include "access/users/user_error.h"
#include "base/error/error_state.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/related_categories.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/network/user_info.h"
#include "interfaces/values/query_conditions.h"
#include "operations/operations_error.h"

namespace {

/// Both queries, or the one that there is. The first keeps its place as the head of a complex query.
bool combine(CInterfacePtr<IQuery>& filter, Combination combination, IQuery* addition) {
  if (!addition) return true;
  if (!filter) {
    filter = addition;
    return true;
  }
  const auto joined = newComplexQuery();
  const auto link = queryInterface<IQuery2>(addition);
  // The combination is set on the addition, as it says how that item joins the one before it. The
  // caller's filter is replaced only after both have been appended.
  if (!joined || !link || FAILED(link->setCombination(combination)) || FAILED(joined->appendItem(filter)) ||
      FAILED(joined->appendItem(addition))) {
    return false;
  }
  filter = joined.as<IQuery>();
  return filter != nullptr;
}

/// What one role shows: by its live query, and by the permissions of the records when it may not view them all.
bool addRole(const UserRights& user, const CRolePermissions& role, IDatabase* catalog, const CXString& catalogName,
             LayoutKind kind, CInterfacePtr<IQuery>& filter) {
  CInterfacePtr<IQuery> live;
  CInterfacePtr<IQuery> restriction;
  const CCatalogLiveQueries* queries = user.roles->liveQueries.findCatalog(catalogName);
  const CCatalogLiveQuery* query = queries ? queries->find(role.roleID()) : nullptr;
  // The order protects filter: it is touched last, after the role's own query has been read and
  // narrowed, so a role whose query cannot be read leaves the other roles' part intact. A role
  // with neither query nor restriction adds nothing.
  return (!query || query->getQuery(catalog, kind, live.out())) &&
         role.getViewRestriction(kind, catalogName, user.userKey, restriction.out()) &&
         combine(live, Combination::kAnd, restriction) && combine(filter, Combination::kOr, live);
}

// A null filter stands for no limit at all, so a user to whom no role shows anything needs a real
// query that matches nothing.
CInterfacePtr<IQuery> queryForNothing(LayoutKind kind) {
  auto nothing = newQuery(kind == LayoutKind::kCategories ? table_name::kCategories : table_name::kAssetRecords);
  return nothing && SUCCEEDED(nothing->setQueryType(QueryType::kNoRecords)) ? nothing : nullptr;
}

// ---- What a category hides

/// What deleting a category takes away: all below it, and those that stand for any of these.
std::optional<std::vector<int32_t>> deletedWith(IDatabase* catalog, int32_t category) {
  const auto tree = queryInterface<IDBCategoriesPrivate>(catalog);
  const auto relations = queryInterface<IRelatedCategories>(catalog);
  const auto below = newUnsortedIDList();
  std::vector<int32_t> related;
  if (!tree || !relations || !below || FAILED(tree->collectSubtreeTopDown(category, below))) return std::nullopt;
  auto deleted = id_lists::read(below);
  if (!deleted) return std::nullopt;
  std::ranges::sort(*deleted);
  if (FAILED(relations->getRelatedCategories(*deleted, &related))) return std::nullopt;
  deleted->insert(deleted->end(), related.begin(), related.end());
  // The related categories were put at the end, so the list needs sorting again:
  // checkCategoryDeletion looks IDs up in it by binary search. For instance, 5, 7 followed by 6
  // becomes 5, 6, 7.
  std::ranges::sort(*deleted);
  return deleted;
}

/// The records among these that the query finds while the catalog has no other categories; null for all.
std::optional<std::vector<int32_t>> findAmong(ITableBrowsing* records, IQuery* query, std::span<const int32_t> among,
                                              std::optional<std::vector<int32_t>> categories) {
  const auto limited = queryInterface<IUserQuery>(query);
  // The list starts out with the candidates, and keepFound leaves those that match. The view is
  // set on each call, even a null one, so that a query used twice does not keep its earlier view.
  const auto found = newIDList(among);
  const auto view = categories ? std::make_shared<QueryView>(nullptr, std::move(categories), true) : nullptr;
  return limited && found && SUCCEEDED(limited->setView(view)) && SUCCEEDED(records->keepFound(query, found))
             ? id_lists::read(found)
             : std::nullopt;
}

CInterfacePtr<ITableBrowsing> tableOf(IDatabase* catalog, const CXString& name) {
  CInterfacePtr<ITable> table;
  return SUCCEEDED(catalog->getTable(name, table.out())) ? table.as<ITableBrowsing>() : nullptr;
}

/// The records that are shown by these, also by way of the categories that they stand for.
std::optional<std::vector<int32_t>> recordsIn(IDatabase* catalog, ITableBrowsing* records,
                                              std::vector<int32_t> categories) {
  const auto tree = queryInterface<IDBCategoriesPrivate>(catalog);
  // The IDs are replaced in place, which is why categories is passed by value and has to be sorted
  // again afterwards. The caller comes here only after deletedWith has obtained the same tree
  // interface from this catalog.
  for (int32_t& id : categories) {
    if (FAILED(tree->getRelatedOriginal(id, &id))) return std::nullopt;
  }
  std::ranges::sort(categories);
  const auto query = newQuery(table_name::kAssetRecords);
  const auto limited = query.as<IUserQuery>();
  const auto found = newIDList();
  const CXString table = table_name::kAssetRecords;
  return limited && found &&
                 SUCCEEDED(query->addLinkCondition(Combination::kAnd, &table, table_name::kCategories,
                                                   table_name::kRecordCategoryRelations, QueryOperator::kHasValue,
                                                   LinkCondition::kNoEntry, nullptr, 0)) &&
                 SUCCEEDED(limited->setView(std::make_shared<QueryView>(nullptr, std::move(categories)))) &&
                 SUCCEEDED(records->findRecords(query, found))
             ? id_lists::read(found)
             : std::nullopt;
}

}  // namespace

bool CAuthenticator::checkCategoryDeletion(IDatabase* catalog, int32_t category) {
  const AsServer server;
  CXString name;
  const auto roles = tree();
  const auto fields = roles ? RoleFields::load(users()) : std::nullopt;
  if (!fields || FAILED(catalog->getCatalogName(&name))) return false;
  std::map<int32_t, CCatalogLiveQuery> filters;
  for (const int32_t role : roles->roles()) {
    const auto catalogs = roles->find(role, role_node::kCatalogs);
    const auto node = catalogs ? roles->find(*catalogs, name, kCompareIgnoreCase) : std::nullopt;
    CCatalogLiveQuery filter;
    if (node && !fields->readQuery(*node, &filter)) return false;
    // A query text that is stored but not in force limits nobody, so it has no say in the
    // deletion.
    if (filter.isInForce(LayoutKind::kRecords)) filters[role] = filter;
  }
  if (filters.empty()) return true;

  const auto records = tableOf(catalog, table_name::kAssetRecords);
  const auto categories = tableOf(catalog, table_name::kCategories);
  const auto all = newIDList();
  const auto deleted = deletedWith(catalog, category);
  const auto concerned = deleted && records ? recordsIn(catalog, records, *deleted) : std::nullopt;
  if (!concerned || !categories || !all) return false;
  // Holds an empty vector at first, as opposed to no value, which means that reading failed. If no
  // record is concerned it stays empty and unused, since hidesByIt then returns before it calls
  // findAmong.
  std::optional<std::vector<int32_t>> remaining(std::in_place);
  if (!concerned->empty())
    remaining = SUCCEEDED(categories->copyAllRecordIDs(all)) ? id_lists::read(all) : std::nullopt;
  if (!remaining) return false;
  std::erase_if(*remaining, [&](int32_t id) { return std::ranges::binary_search(*deleted, id); });
  std::ranges::sort(*remaining);

  // True when the filter would show a record afterwards that it does not show now, or would not
  // outlive the deletion. Take records 12 and 14 in the category: a filter that finds neither now
  // and both afterwards stops the deletion, while one that finds both now and none afterwards lets
  // it pass.
  const auto hidesByIt = [&](const CCatalogLiveQuery& filter) {
    const bool outlives = filter.outlives(catalog, *deleted);
    if (outlives && concerned->empty()) return false;
    CInterfacePtr<IQuery> query;
    const ErrorSilencer oneThatCannotBeReadShowsNothing;
    // This comes before the use of outlives, so a filter that already cannot be read does not
    // block the deletion.
    if (!filter.getQuery(catalog, LayoutKind::kRecords, query.out())) return false;
    // Its users would find the catalog closed.
    if (!outlives) return true;
    const auto shown = findAmong(records, query, *concerned, {});
    const auto shownThen = shown ? findAmong(records, query, *concerned, remaining) : std::nullopt;
    // A failed search counts as hiding, so in doubt the deletion is refused. The includes
    // algorithm needs both lists in ascending order.
    return !shownThen || !std::ranges::includes(*shown, *shownThen);
  };
  // The map is ordered by role ID, so the error names the role with the lowest ID among those that
  // object.
  const auto hiding = std::ranges::find_if(filters, [&](const auto& entry) { return hidesByIt(entry.second); });
  return hiding == filters.end() || fail(UserError::kCategoryHidesRecords, roles->nameOf(hiding->first));
}

bool CAuthenticator::getCatalogFilterQuery(IUserInfo* connection, IDatabase* catalog, LayoutKind kind,
                                           IQuery** filter) {
  *filter = nullptr;
  const AsServer server;
  CXString catalogName;
  if (!catalog || FAILED(catalog->getCatalogName(&catalogName))) return false;
  const auto user = rightsOf(connection);
  if (!user) return false;

  if (user->roles->showAll(catalogName, kind)) return true;
  CInterfacePtr<IQuery> selected;
  SavedError unreadable;
  for (const CRolePermissions& role : user->roles->rolesPermissions) {
    if (!role.canOpenCatalog(catalogName)) continue;
    bool added = false;
    const SavedError failure =
        SavedError::of([&] { added = addRole(*user, role, catalog, catalogName, kind, selected); });
    if (added) continue;
    // A role whose filter names a category that has gone shows nothing, and takes nothing from what the others show.
    if (failure.code() != static_cast<int32_t>(DataError::kQueryItemNotFound)) return failure.report(), false;
    unreadable = failure;
  }
  // The kept error matters only if no other role supplied a query. Without such an error, an empty
  // selection means that no role contributed anything, and the user gets the query for nothing
  // instead of a null filter.
  if (!selected && unreadable) return unreadable.report(), false;
  if (!selected) selected = queryForNothing(kind);
  return SUCCEEDED(selected.handOut(filter));
}
