/*
 * Creates, copies, assigns and removes categories. Creation goes through useForCreating(), which
 * adds the permission and kind checks to those of use(), and puts the new category below
 * parentID(). A record's set creates nothing: adding and removing there only change which
 * categories the record has, and related categories are first resolved to their originals. The
 * removal methods each find an id in their own way and meet in remove(), which either unassigns it
 * or deletes it with its dependents.
 */
#include <unordered_set>

#include "model/categories/categories.h"
#include "model/categories/category.h"
#include "model/categories/category_transfer.h"
#include "model/fields/field_error.h"
#include "model/fields/field_texts.h"
#include "services/permissions/permission_helper.h"
#include "services/utilities/utils.h"

using enum tCategoriesKind;

namespace {

/// What a record gets when it is filed under the category: that for which a related one stands, which may be related
/// itself.
std::optional<int32_t> originalOf(ICategories* tree, int32_t id) {
  std::unordered_set<int32_t> passed;
  // Follows the chain until `related` comes back false: if 9 stands for 5 and 5 for 3, id goes 9,
  // 5, 3. The set of passed ids ends a ring as well: 4 to 6 to 4 stops when 4 cannot be inserted
  // twice.
  for (bool related = true; related && passed.insert(id).second;) {
    if (FAILED(tree->getAliasOriginal(id, &id, &related))) return std::nullopt;
  }
  return id;
}

}  // namespace

CCategories::Held CCategories::useForCreating() const {
  const Held held = use();
  if (!held || !CPermissionHelper::checkPermission(held->session, held->catalog, permission::kCreateCategories)) {
    return nullptr;
  }
  // Tested after the permission, so a user who lacks that does not get the kCannotCreateInRecord
  // error.
  if (kind_ != kOfRecord) return held;
  reportError(FieldError::kCannotCreateInRecord);
  return nullptr;
}

bool CCategories::newCategory(CCategory** category) {
  const Held held = use();
  CXString name = fieldText(FieldText::kNewCategory);
  // Only the unique name is made here; the overload that takes a name does the permission and kind
  // checks.
  return held && CUtils::makeUniqueName(held->catalog, held->tree, &name) && newCategory(name, category);
}

bool CCategories::newCategory(const CXString& name, CCategory** category) {
  const Held held = useForCreating();
  int32_t id = 0;
  return held && SUCCEEDED(held->tree->createCategory(parentID(), name, &id)) && handOut(held, id, category);
}

bool CCategories::newWindowsDirectoryCategory(const CXString& name, const CXString& folder, CCategory** category) {
  const Held held = useForCreating();
  int32_t id = 0;
  return held && SUCCEEDED(held->tree->createWindowsDirectoryCategory(parentID(), folder, name, &id)) &&
         handOut(held, id, category);
}

bool CCategories::newMacOSDirectoryCategory(const CXString& name, int32_t volumeID, int32_t directoryID,
                                            CCategory** category) {
  const Held held = useForCreating();
  int32_t id = 0;
  return held && SUCCEEDED(held->tree->createMacDirectoryCategory(parentID(), volumeID, directoryID, name, &id)) &&
         handOut(held, id, category);
}

bool CCategories::newURLDirectoryCategory(const CXString& name, const CXString& url, CCategory** category) {
  const Held held = useForCreating();
  int32_t id = 0;
  return held && SUCCEEDED(held->tree->createURLDirectoryCategory(parentID(), url, name, &id)) &&
         handOut(held, id, category);
}

bool CCategories::newRelatedCategory(const CXString& name, CCategory* target, CCategory** category) {
  const Held held = useForCreating();
  int32_t id = 0;
  // The catalog is checked before the target's id is used, since an id from another catalog has no
  // meaning in this tree.
  return held && CCategory::checkIsOf(held->catalog, target) &&
         SUCCEEDED(held->tree->createRelatedCategory(parentID(), target->id(), name, &id)) &&
         handOut(held, id, category);
}

bool CCategories::newMasterCategory(const CXString& name, CCategory** category) {
  const Held held = useForCreating();
  if (!held) return false;
  // Master categories exist only at the top level, so a set of subcategories passes only if its
  // id_ is kRoot.
  if (parentID() != CCategory::kRoot) return fail(FieldError::kNotPossible);
  int32_t id = 0;
  if (FAILED(held->tree->createCategory(CCategory::kRoot, name, &id))) return false;
  const auto masters = held->tree.as<ICategories2>();
  // The category is first created as an ordinary one and then promoted. If the tree lacks
  // ICategories2 or the promotion fails, it is deleted again so that no ordinary category stays
  // behind.
  if (masters && SUCCEEDED(masters->makeMasterCategory(id, /*report=*/true))) return handOut(held, id, category);
  held->tree->deleteCategory(id);
  return false;
}

bool CCategories::addCategory(const CXString& environment, CCategory* source, CCategory** category) {
  // Assigning to a record creates no category, so it does not require the permission to create
  // one.
  const Held held = kind_ == kOfRecord ? use() : useForCreating();
  if (!held) return false;
  if (kind_ == kOfRecord) {
    // The caller gets `source` itself back, although the record may have been given the original
    // for which it stands.
    return CCategory::checkIsOf(held->catalog, source) && addRecordCategory(source->id()) &&
           (!category || giveRef(CRefPtr<CCategory>(source), category));
  }

  if (!source) return fail(FieldError::kNotApplicable);
  CInterfacePtr<ICatalog> sourceCatalog;
  CInterfacePtr<ICategories> sourceTree;
  CAppEnv* env = nullptr;
  if (!source->getICatalog(sourceCatalog.out()) || !source->getICategories(sourceTree.out()) ||
      !held->session->getAppEnv(environment, held->catalog, nullptr, &env)) {
    return false;
  }
  const auto id = category_transfer::copy(env, sourceCatalog, sourceTree, source->id(), *held, parentID());
  return id && (!category || handOut(held, *id, category));
}

bool CCategories::addRecordCategory(int32_t id) {
  const Held held = use();
  if (!held) return false;
  if (kind_ != kOfRecord) return fail(FieldError::kNotOfRecord);
  // Existence is checked for the given id and again for the one at the end of the chain, since
  // that is the id the record receives.
  const auto original = CCategory::checkExists(held->tree, id) ? originalOf(held->tree, id) : std::nullopt;
  return original && CCategory::checkExists(held->tree, *original) &&
         withAssigned(
             held, [original](IAssetTagCategories* assigned) { return SUCCEEDED(assigned->addCategory(*original)); });
}

bool CCategories::remove(const Held& held, int32_t id, const CXString& environment) {
  if (kind_ == kOfRecord) {
    // The record may have it under another one that has come to stand for it since.
    const auto original = originalOf(held->tree, id);
    return original && withAssigned(held, [&](IAssetTagCategories* assigned) {
             int32_t count = 0;
             if (FAILED(assigned->countCategories(&count))) return false;
             // Runs backwards because a removal shifts the later entries down: after removing
             // index 1 of three, the old entry 2 sits at 1, and a forward loop would skip it.
             for (int32_t index = count - 1; index >= 0; --index) {
               int32_t each = 0;
               if (FAILED(assigned->getCategoryID(index, &each))) return false;
               // Both sides are compared by original, and the loop goes on after a match. If 9
               // stands for 3 and the record has both, removing either id takes away both. Finding
               // no match still counts as success.
               if (originalOf(held->tree, each) == original && FAILED(assigned->removeCategoryAt(index))) return false;
             }
             return true;
           });
  }
  // The root is no category of its own, so it is refused before permissions are asked or anything
  // is deleted.
  if (id == CCategory::kRoot) return fail(FieldError::kNotPossible);
  CAppEnv* env = nullptr;
  return CPermissionHelper::checkPermission(held->session, held->catalog, permission::kDeleteCategories) &&
         held->session->getAppEnv(environment, held->catalog, nullptr, &env) &&
         category_transfer::deleteWithDependents(env, *held, id);
}

bool CCategories::removeCategory(int32_t index, const CXString& environment) {
  const Held held = use();
  const auto id = idAt(held, index);
  return id && remove(held, *id, environment);
}

bool CCategories::removeCategory(const CXString& name, const CXString& environment) {
  const Held held = use();
  const auto id = idNamed(held, name);
  return id && remove(held, *id, environment);
}

bool CCategories::removeCategoryByID(int32_t id, const CXString& environment) {
  const Held held = use();
  // A record's set skips the membership test because the record may hold the category under a
  // related id, which checkMember() would not recognise; remove() resolves that.
  return held && (kind_ == kOfRecord || checkMember(held, id)) && remove(held, id, environment);
}
