// The parts of the category tree that collections and queries select.
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "engine/catalog/catalog_error.h"
#include "engine/catalog/common_database.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/table_browsing.h"

namespace {

using IDs = std::vector<int32_t>;

constexpr int32_t kWholeTree = 1;

// Sorting comes first because std::unique drops only equal neighbours: {5, 3, 5} becomes {3, 5, 5}
// and then {3, 5}.
void sortUnique(IDs& ids) {
  std::ranges::sort(ids);
  ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
}

/// Ascending.
std::optional<IDs> membersOf(ICollection* collection) {
  // A null collection and one without the private interface both give nullopt, but with different
  // errors.
  const auto members = queryInterface<ICollectionPrivate>(collection);
  if (!members) fail(collection ? CatalogError::kMissingInterface : CatalogError::kNullPointer);
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> list;
  // With a count of 0 no IDs are requested, and `list` is still null when it is read below.
  if (!members || FAILED(members->getCountUnlocked(&count)) ||
      (count > 0 && FAILED(members->getRecordIDsUnlocked(0, count, list.out())))) {
    return std::nullopt;
  }
  auto ids = id_lists::read(list);
  // Callers rely on this: they compare the number of members with the size of the tree, and
  // set_difference needs ascending input.
  if (ids) sortUnique(*ids);
  return ids;
}

}  // namespace

bool CatalogCategories::exportCategories(IPack** pack, IEnterpriseCollection* origin) {
  if (!checkReady()) return false;
  if (!pack) return fail(CatalogError::kNullPointer);
  return catalog_.reading([&] {
    return SUCCEEDED(origin ? origin->getCollectionCategories(kWholeTree, pack)
                            : tree_.listToLimitedPack().handOut(pack));
  });
}

bool CatalogCategories::getCategoriesOfCollection(ICollection* collection, IPack** pack) {
  if (!checkReady()) return false;
  if (!pack) return fail(CatalogError::kNullPointer);
  return catalog_.reading([&] {
    auto members = membersOf(collection);
    if (!members) return false;
    // Equal numbers are taken to mean that all categories are selected, which works only because
    // duplicates are gone. The whole tree then needs no ancestors, and the collection gets no
    // additional IDs.
    if (std::ssize(*members) == tree_.countKeywords()) return SUCCEEDED(tree_.listToLimitedPack().handOut(pack));

    const auto ancestors = tree_.addAllParents(*members);
    int32_t root = IDBCategories4::kNoRootCategory;
    const auto limited = queryInterface<IDBCategories4>(collection);
    if (!ancestors || (limited && FAILED(limited->getRootCategory(&root)))) return false;
    // The root joins the members after the ancestors were determined. In a tree 1 > 2 > 3 with
    // member 3 and root 2, the ancestors are {1, 2} and the members become {2, 3}. So 2 is no
    // longer context only and doesn't come out read-only, while 1 does.
    if (root != IDBCategories4::kNoRootCategory) members->push_back(root);
    // The root may have been a member already, and it was appended out of order.
    sortUnique(*members);
    const auto shown = newIDList(*ancestors);
    return shown && SUCCEEDED(queryInterface<ICollectionPrivate>(collection)->setAdditionalCategoryIDs(shown)) &&
           SUCCEEDED(tree_.listToLimitedPack(*members, *ancestors).handOut(pack));
  });
}

bool CatalogCategories::assignCategoryReadAccess(ICollection* collection) {
  const auto members = checkReady() ? membersOf(collection) : std::nullopt;
  // An empty collection passes `restricted` as false. If the members can't be read, the tree isn't
  // touched.
  return members && tree_.assignReadAccess(*members, !members->empty());
}

bool CatalogCategories::extendBySubcategories(ICollection* collection) {
  const auto members = checkReady() ? membersOf(collection) : std::nullopt;
  if (!members) return false;
  if (members->empty() || std::ssize(*members) == tree_.countKeywords()) return true;
  const auto withKids = tree_.addSubTrees(*members);
  if (!withKids) return false;
  IDs added;
  // Both lists are ascending, as set_difference requires. Members {2, 7} with subtrees {2, 3, 4,
  // 7} leave {3, 4} to add.
  std::ranges::set_difference(*withKids, *members, std::back_inserter(added));
  const auto count = static_cast<int32_t>(added.size());
  return added.empty() || SUCCEEDED(queryInterface<ICollectionPrivate>(collection)
                                        ->addRecordsBulk(added.data(), count, nullptr, nullptr, false));
}

bool CatalogCategories::collectCategoryIDs(IQuery* query, int32_t flags, Handle* ids) {
  if (!checkReady()) return false;
  if (!query || !ids) return fail(CatalogError::kNullPointer);
  const AliasMode mode = (flags & IDBCategories3::kFollowRelated) != 0 ? AliasMode::kFollow : AliasMode::kSkip;
  return catalog_.reading([&] {
    CXString tableName;
    const auto table =
        SUCCEEDED(query->getTableName(&tableName)) ? catalog_.tables().tableAs<ITableBrowsing>(tableName) : nullptr;
    const auto list = newIDList();
    const auto found =
        table && list && SUCCEEDED(table->findRecords(query, list)) ? id_lists::read(list) : std::nullopt;
    if (!found) return false;

    IDs all;
    for (const int32_t id : *found) {
      // A related category is replaced by its original. If 9 stands for 4, this adds 4; the
      // ancestors below are then those of 9, where the category was found, but the descendants are
      // those of 4.
      all.push_back(tree_.getAliasOriginal(id).value_or(id));
      const OwnedHandle relatives = OwnedHandle::create();
      if (!relatives) return false;
      if ((flags & IDBCategories3::kWithAncestors) != 0) tree_.addAllAbove(relatives, id);
      if ((flags & IDBCategories3::kWithDescendants) != 0) tree_.addAllKids(relatives, all.back(), mode);
      std::ranges::copy(handleItems<int32_t>(relatives.get()), std::back_inserter(all));
    }
    // Categories found in the same branch share relatives, so the joined list may hold an ID
    // several times.
    sortUnique(all);
    return OwnedHandle::copyOf(bytesOf(std::span<const int32_t>(all))).handOut(ids);
  });
}
