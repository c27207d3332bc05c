// Creating, deleting, moving, renaming and retyping categories. Everything that can be refused is refused before the
// cache is marked stale, and that comes before the first write.
#include <unordered_set>

#include "base/file/path.h"
#include "base/values/pack_access.h"
#include "engine/catalog/catalog_error.h"
#include "engine/catalog/common_database.h"
#include "engine/storage/io/disk_patience.h"
#include "engine/tables/qor_table.h"
#include "engine/values/stored_lists.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/id_pair_table.h"
#include "interfaces/users/permission_names.h"
#include "services/permissions/permissions.h"

namespace {

using Keyword = CCategoryTree::Keyword;

// Keeps only the bits that make up the type, so that other flags of a keyword do not matter when
// two types are compared.
CategoryType typeOf(const Keyword& keyword) {
  return static_cast<CategoryType>(keyword.flags & (kwAlias | kwKindBits | kwMaster));
}

/// What goes with a category: its related categories, then its kids, each with all that goes with them, then itself.
std::vector<int32_t> dependentsFirst(const CCategoryTree& tree, int32_t root) {
  struct Step {
    int32_t id;
    bool expanded;
  };
  std::vector<int32_t> order;
  std::unordered_set<int32_t> visited;
  for (std::vector<Step> steps{{root, false}}; !steps.empty();) {
    const Step step = steps.back();
    steps.pop_back();
    if (step.expanded) order.push_back(step.id);
    // Ends both kinds of step: one that has just been listed was visited before, and so was an id
    // that is reached a second time. The latter stops rings, as when a category stands for one
    // that lies below it.
    if (!visited.insert(step.id).second) continue;
    steps.push_back({step.id, true});
    // What is pushed last is taken first. So the kids go in before the related categories, and
    // each list goes in backwards to come out in its own order.
    for (const std::vector<int32_t>& dependents : {tree.getKids(step.id), tree.getAliases(step.id)}) {
      std::for_each(dependents.rbegin(), dependents.rend(), [&](int32_t id) { steps.push_back({id, false}); });
    }
  }
  return order;
}

}  // namespace

// The frame around all changes asked for by callers. It checks readiness before writing() and
// again inside, as the state may have changed by the time the work starts. The work does its own
// checks first and returns false to refuse.
bool CatalogCategories::change(const std::function<bool()>& work) {
  return checkReady() && catalog_.writing([&] { return checkReady() && catalog_.checkNotReadOnly() && work(); });
}

// Returns a copy of the keyword, or nothing with the error set. Callers that dereference the
// result at once must have checked the id before, as mayModify() does.
std::optional<Keyword> CatalogCategories::existing(int32_t id) const {
  std::optional<Keyword> keyword = tree_.getKeyword(id);
  if (!keyword) fail(CatalogError::kNoSuchCategory);
  return keyword;
}

// Existence is checked first, so an unknown id is reported as such and not as a lack of
// permission. Without an origin, no collection restricts the change.
bool CatalogCategories::mayModify(int32_t id, IEnterpriseCollection* origin) {
  return existing(id) && catalog_.checkPermission(permission::kModifyCategories, id) &&
         (!origin || SUCCEEDED(origin->checkRecordB(id)));
}

// Looks through the whole tree, not only the future siblings. Without the property, names may
// repeat.
bool CatalogCategories::checkNameIsFree(const CXString& name) {
  const auto properties = catalog_.miscTable().getCatalogProperties();
  const bool mustBeUnique = packs::find<int32_t>(properties, catalog_property::kUniqueCategoryNames).value_or(0) != 0;
  return !mustBeUnique || !tree_.nameExists(name) || reportError(CatalogError::kCategoryNameTaken, name);
}

// Checks new parents only. A category with kids may still become related through changeForm(), and
// keeps them.
bool CatalogCategories::checkParent(int32_t parentID) {
  if (parentID == kTopLevelCategory) return true;
  const auto parent = existing(parentID);
  return parent && (!parent->isRelated() || reportError(CatalogError::kParentNotAllowed, parent->name));
}

bool CatalogCategories::checkOriginal(int32_t id, int32_t originalID) const {
  const auto original = existing(originalID);
  if (!original) return false;
  // Neither the original nor what that stands for may be the category itself or lie below it.
  std::unordered_set<int32_t> visited;
  // Follows the chain of originals and climbs from each link to the top. In "a(b(c))", a cannot
  // stand for c, as the climb from c passes b and reaches a. If r stands for b, then b cannot
  // stand for r, as the second link is b itself. The visited set ends a chain that runs in a
  // circle.
  for (std::optional link = originalID; link && visited.insert(*link).second; link = tree_.getAliasOriginal(*link)) {
    for (int32_t above = *link; above != kTopLevelCategory;
         above = tree_.getKeyword(above).value_or(Keyword()).parentID) {
      if (above == id) return fail(CatalogError::kParentNotAllowed, original->name);
    }
  }
  return true;
}

// Writes the type and just those fields which the type uses. Fields of an earlier type stay as
// they are, so an update has to call clearFormFields() before this.
bool CatalogCategories::putForm(IRecord* record, const CategoryForm& form) const {
  if (FAILED(record->putLong(fields_.type, static_cast<int32_t>(form.type)))) return false;
  switch (form.type) {
    case CategoryType::kRelated:
      return SUCCEEDED(record->putLong(fields_.original, form.originalID));
    case CategoryType::kNumbered:
      return SUCCEEDED(record->putLong(fields_.volume, form.volumeID)) &&
             SUCCEEDED(record->putLong(fields_.directory, form.directoryID));
    case CategoryType::kFolder:
      // A folder is stored twice, as a path and as a URI: "/pictures" also gives "///pictures".
      return SUCCEEDED(record->putString(fields_.folderPath, form.location)) &&
             SUCCEEDED(record->putString(fields_.folderURI, ofiGetURI(form.location)));
    case CategoryType::kURI:
      return SUCCEEDED(record->putString(fields_.folderURI, form.location));
    default:
      return true;
  }
}

// Has to run before putForm() on the same record, or it would undo what that put there. Setting
// the fields to undefined makes the update remove them from the table.
bool CatalogCategories::clearFormFields(IRecord* record) const {
  const std::array fields{fields_.original, fields_.folderPath, fields_.folderURI, fields_.volume, fields_.directory};
  return std::ranges::all_of(fields, [&](int32_t field) { return SUCCEEDED(record->setUndefined(field)); });
}

// Takes the permissions from the parent or, at the top level, from the root object of the catalog.
// If there are none, or they are not to be inherited, the record stays without and the result is
// still true. False means that reading or writing failed.
bool CatalogCategories::setInitialCategoryPermissions(int32_t parentID, IRecord* record) {
  CPermissions ofParent;
  const HRESULT found = parentID == kTopLevelCategory
                            ? catalog_.getObjectPermissions(catalog_property::kRootCategoryObject, &ofParent)
                            : table_.as<IObjectPermissions>()->getObjectPermissions(parentID, &ofParent);
  if (FAILED(found)) return false;
  if (packs::count(ofParent.peekIPermissionsPack()) == 0) return true;

  bool inherits = false;
  CInterfacePtr<IPack> permissions;
  if (!ofParent.getInitialChildCategoryPermissions(&inherits, permissions.out())) return false;
  return !inherits || writeStoredList(record, pseudo_field::kPermissions, permissions);
}

bool CatalogCategories::writeLong(int32_t id, int32_t field, int32_t value) {
  const auto record = newRecord();
  return record && SUCCEEDED(record->putLong(field, value)) && SUCCEEDED(table_->updateRecord(id, record));
}

// Takes a category into the tree whose record is already in the table, then tells the listeners.
// They are told last, so that they find it in the tree when they look.
bool CatalogCategories::enter(int32_t id, const Keyword& keyword) {
  if (!insert(id, keyword)) return false;
  return keyword.isRelated() ? catalog_.announce(&INotifyDBCategories::relatedCategoryAdded, keyword.parentID,
                                                 keyword.originalID, id, keyword.name)
                             : catalog_.announce(&INotifyDBCategories::categoryAdded, keyword.parentID, id,
                                                 typeOf(keyword), keyword.name);
}

// As in the two methods below, the tree changes first and the listeners hear of it only if that
// worked. The table is the business of the caller.
bool CatalogCategories::applyName(int32_t id, const CXString& name) {
  return tree_.renameKeyword(name, id) && catalog_.announce(&INotifyDBCategories::categoryRenamed, id, name);
}

bool CatalogCategories::applyParent(int32_t id, int32_t parentID) {
  return tree_.setParent(id, parentID) && catalog_.announce(&INotifyDBCategories::categoryChangedParent, id, parentID);
}

bool CatalogCategories::applyForm(int32_t id, CategoryType type, int32_t originalID) {
  if (type != CategoryType::kRelated) {
    return tree_.setType(id, static_cast<uint32_t>(type)) &&
           catalog_.announce(&INotifyDBCategories::categoryChangedType, id, type);
  }
  // A category that was not related gets the ordinary type first, which clears what is left of a
  // folder or other type. One that is related already only changes its original.
  return (tree_.getAliasOriginal(id) || tree_.setType(id, static_cast<uint32_t>(CategoryType::kOrdinary))) &&
         tree_.setAlias(id, originalID) &&
         catalog_.announce(&INotifyDBCategories::categoryChangedToRelated, id, originalID);
}

bool CatalogCategories::create(int32_t parentID, const CXString& name, const CategoryForm& form, int32_t* id,
                               IEnterpriseCollection* origin) {
  return change([&] {
    // The original need only exist. checkOriginal() is not needed here, since nothing can lie
    // below a new category or stand for it yet.
    const bool allowed =
        checkNameIsFree(name) && checkParent(parentID) &&
        catalog_.checkPermission(permission::kCreateCategories, parentID) &&
        (!origin || parentID == kTopLevelCategory || SUCCEEDED(origin->checkCategoryUsable(parentID))) &&
        (form.type != CategoryType::kRelated || existing(form.originalID));
    const auto record = allowed ? newRecord() : nullptr;
    int32_t newID = 0;
    // The record is completed first, so a failure up to there leaves cache and table alone. Only
    // then is the cache marked and the record added, and the tree follows last.
    if (!record || FAILED(record->putString(fields_.name, name)) || FAILED(record->putLong(fields_.parent, parentID)) ||
        !putForm(record, form) || !setInitialCategoryPermissions(parentID, record) || !markCategoryCacheStale() ||
        FAILED(table_->addRecord(record, &newID))) {
      return false;
    }
    // Set before the tree is changed, so the caller learns the id of a record that exists even if
    // enter() fails.
    if (id) *id = newID;
    return enter(newID, {name, parentID, static_cast<uint32_t>(form.type), form.originalID});
  });
}

// Removes a category from the tree and from the records assigned to it, after its own record has
// gone. Where a catalog has a relation table, the pairs are removed there, otherwise the keys in
// the asset records. In both cases the tree drops the category even if cleaning up the records
// fails.
bool CatalogCategories::forget(int32_t id) {
  const CTableList& tables = catalog_.tables();
  if (tables.hasTable(table_name::kRecordCategoryRelations)) {
    const auto relations = tables.tableAs<IIDPairTable>(table_name::kRecordCategoryRelations);
    return tree_.deleteKeyword(id) && relations && SUCCEEDED(relations->removeRight(id));
  }
  const auto records = tables.tableAs<ITable3>(table_name::kAssetRecords);
  const bool removed = records && SUCCEEDED(records->removeCategoryKeys(id));
  return tree_.deleteKeyword(id) && removed;
}

bool CatalogCategories::remove(int32_t id, IEnterpriseCollection* origin) {
  return change([&] {
    if (!existing(id) || (origin && FAILED(origin->checkRecordA(id)))) return false;
    std::vector<int32_t> waiting = dependentsFirst(tree_, id);
    const auto mayDelete = [&](int32_t each) { return catalog_.checkPermission(permission::kDeleteCategories, each); };
    // Permission is needed for all that would go, including related categories elsewhere in the
    // tree. One refusal stops the deletion before anything is written.
    if (!std::ranges::all_of(waiting, mayDelete) || !markCategoryCacheStale()) return false;
    const auto assets = catalog_.tables().tableAs<ITable>(table_name::kAssetRecords);
    auto* const records = dynamic_cast<CQorTable*>(assets.get());
    if (!records) return false;
    const storage::DiskPatience patience;
    // While the tree is whole, it tells where the records of a related category belong. What leads there may go first.
    const std::unordered_set<int32_t> going(waiting.begin(), waiting.end());
    bool succeeded = std::ranges::all_of(waiting, [&](int32_t each) {
      // Records need no move if the category they would move to is deleted as well.
      return going.contains(tree_.getAssigned(each)) || records->moveToAssigned(each);
    });
    std::vector<int32_t> removed;
    // A related category whose original lies below it comes up before all its kids are gone, and waits a round.
    while (succeeded && !waiting.empty()) {
      // For "a>d(b(c d))" and id d, the list is c, b, a, d. The first round deletes c, lets b and
      // a wait because they still have kids, and deletes d. The second deletes b, then a. As the
      // list includes the kids of all its members, at least one member has none left, and each
      // round gets further.
      for (const int32_t next : std::exchange(waiting, {})) {
        if (!tree_.getKids(next).empty()) {
          waiting.push_back(next);
          continue;
        }
        succeeded = SUCCEEDED(table_->deleteRecord(next)) && forget(next);
        // Asks the tree instead of the result, since forget() may have dropped the category
        // although it failed.
        if (!tree_.idExists(next)) removed.push_back(next);
        if (!succeeded) break;
      }
    }
    // Listeners hear of the deletions once they are over, and also of those made before a failure.
    // The call stands before "&& succeeded" so that an earlier failure does not skip it.
    for (const int32_t gone : removed) {
      succeeded = catalog_.announce(&INotifyDBCategories::categoryDeleted, gone) && succeeded;
    }
    return succeeded;
  });
}

bool CatalogCategories::move(int32_t id, int32_t parentID, IEnterpriseCollection* origin) {
  return change([&] {
    if (!mayModify(id, origin) || !checkParent(parentID) || (origin && FAILED(origin->checkCategoryUsable(parentID)))) {
      return false;
    }
    // Refuses a parent that lies below the category itself, as in moving a below c in "a(b(c))".
    if (!tree_.isAllowedParent(id, parentID)) {
      return reportError(CatalogError::kParentNotAllowed, tree_.getKeyword(parentID).value_or(Keyword()).name);
    }
    // Staying below the same parent counts as success, but nothing is written, marked or
    // announced.
    return existing(id)->parentID == parentID ||
           (markCategoryCacheStale() && writeLong(id, fields_.parent, parentID) && applyParent(id, parentID));
  });
}

bool CatalogCategories::changeForm(int32_t id, const CategoryForm& form, IEnterpriseCollection* origin) {
  return change([&] {
    const bool becomesRelated = form.type == CategoryType::kRelated;
    if (!mayModify(id, origin) || (becomesRelated && !checkOriginal(id, form.originalID))) return false;
    const auto record = newRecord();
    if (!record || !clearFormFields(record) || !putForm(record, form) || !markCategoryCacheStale() ||
        FAILED(table_->updateRecord(id, record))) {
      return false;
    }
    // In the tree, those that stood for the category follow it to its original. So must their records.
    const bool passesAliasesOn = becomesRelated && !tree_.getAliasOriginal(id);
    // Has to be read before applyForm(), after which the tree lists them with the new original. If
    // r stands for c and c becomes related to b, the record of r must name b too. Only the change
    // of c is announced.
    const std::vector<int32_t> followers = passesAliasesOn ? tree_.getAliases(id) : std::vector<int32_t>();
    const auto follow = [&](int32_t alias) { return writeLong(alias, fields_.original, form.originalID); };
    return applyForm(id, form.type, form.originalID) && std::ranges::all_of(followers, follow);
  });
}

bool CatalogCategories::rename(int32_t id, const CXString& name, IEnterpriseCollection* origin) {
  return change([&] {
    if (!mayModify(id, origin)) return false;
    // Must come before checkNameIsFree(), which would find the name taken by the category itself
    // where names are unique.
    if (existing(id)->name == name) return true;
    const auto record = newRecord();
    return checkNameIsFree(name) && record && SUCCEEDED(record->putString(fields_.name, name)) &&
           markCategoryCacheStale() && SUCCEEDED(table_->updateRecord(id, record)) && applyName(id, name);
  });
}

// Brings the tree in line with a record that has been written already, so it neither checks
// permissions nor writes to the table. An unknown id is entered as new. Otherwise name, parent and
// form are compared one by one, and listeners hear only of those that differ.
bool CatalogCategories::followRecord(int32_t id, IRecord* record) {
  const Keyword now = keywordOf(record);
  const std::optional<Keyword> old = tree_.getKeyword(id);
  if (!old) return enter(id, now);
  const bool sameForm = typeOf(now) == typeOf(*old) && now.originalID == old->originalID;
  return (now.name == old->name || applyName(id, now.name)) &&
         (now.parentID == old->parentID || applyParent(id, now.parentID)) &&
         (sameForm || applyForm(id, typeOf(now), now.originalID));
}

// An id that the tree does not have counts as done, so a deletion that the tree has followed
// already is not announced twice.
bool CatalogCategories::followDeletion(int32_t id) {
  return !tree_.idExists(id) || (forget(id) && catalog_.announce(&INotifyDBCategories::categoryDeleted, id));
}
