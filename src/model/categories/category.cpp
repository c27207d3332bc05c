#include "model/categories/category.h"

#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"
#include "model/categories/categories.h"
#include "model/categories/category_transfer.h"
#include "model/fields/field_error.h"
#include "model/record/fields.h"
#include "services/permissions/permission_helper.h"

namespace {

struct ServedCatalog {
  CInterfacePtr<IServerDatabases> server;
  int32_t id = 0;
};

std::optional<ServedCatalog> servedCatalogOf(ICatalog* catalog) {
  CInterfacePtr<IDatabase> database;
  if (!catalog || FAILED(catalog->getDatabase(database.out()))) return std::nullopt;
  const auto remote = database.as<IRemoteDatabase>();
  ServedCatalog served;
  if (!remote || FAILED(remote->getServer(served.server.out())) || FAILED(remote->getDatabaseID(&served.id))) {
    return std::nullopt;
  }
  return served;
}

/// Each opening of a served catalog makes another object for it.
bool isSameCatalog(ICatalog* a, ICatalog* b) {
  if (a == b) return true;
  const auto first = servedCatalogOf(a);
  const auto second = first ? servedCatalogOf(b) : std::nullopt;
  return second && first->id == second->id && isSameObject(first->server, second->server);
}

CXString nameOrID(ICategories* tree, int32_t id) {
  const ErrorSilencer silence;
  CXString name;
  return SUCCEEDED(tree->getCategoryName(id, &name)) ? name : CXString(id);
}

}  // namespace

bool CCategory::createCategory(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t id,
                               CCategory** category) {
  return handOutInitialized(category, parent, session, collection, id);
}

bool CCategory::initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t id) {
  id_ = id;
  auto references = CatalogReferences::of(parent, session, collection);
  if (!session || !references.catalog || !references.tree) return fail(FieldError::kNotApplicable);
  references.subject = std::make_shared<WatchedItem>();
  return references.subject->watch(ChangeWatch::of(references.catalog, references.tree.get()), id) &&
         (id == kRoot || checkExists(references.tree, id)) && binding_.bind(references, references.tree);
}

bool CCategory::checkExists(ICategories* tree, int32_t id) {
  bool exists = false;
  return SUCCEEDED(tree->categoryExists(id, &exists)) && (exists || reportError(FieldError::kCategoryGone, id));
}

bool CCategory::checkIsOf(ICatalog* catalog, const CCategory* category) {
  if (!category) return fail(FieldError::kNotApplicable);
  const Held held = category->use();
  return held && (isSameCatalog(held->catalog, catalog) || reportError(FieldError::kNotApplicable));
}

CCategory::Held CCategory::use() const {
  const Held held = binding_.use();
  if (!held || !binding_.isSubjectDeleted()) return held;
  reportError(FieldError::kCategoryGone, id_);
  return nullptr;
}

CCategory::Held CCategory::useForMoving() const {
  const Held held = use();
  if (!held || !CPermissionHelper::checkPermission(held->session, held->catalog, permission::kModifyCategories)) {
    return nullptr;
  }
  if (id_ != kRoot) return held;
  reportError(FieldError::kNotPossible);
  return nullptr;
}

bool CCategory::getCatalogCollection(CCatalogCollection** collection) const {
  const Held held = use();
  return held && giveRef(held->collection, collection);
}

bool CCategory::getICatalog(ICatalog** catalog) const {
  const Held held = use();
  return held && giveRef(held->catalog, catalog);
}

bool CCategory::getICategories(ICategories** tree) const {
  const Held held = use();
  return held && giveRef(held->tree, tree);
}

uint32_t CCategory::hashCode() const { return identityHash(binding_.identity() + id_); }

bool CCategory::equals(const CCategory* other) const {
  return other && binding_.identity() == other->binding_.identity() && id_ == other->id_;
}

bool CCategory::getID(int32_t* id) const {
  *id = id_;
  return true;
}

bool CCategory::getName(CXString* name) const {
  const Held held = use();
  return held && SUCCEEDED(id_ == kRoot ? held->catalog->getCatalogName(name) : held->tree->getCategoryName(id_, name));
}

bool CCategory::describe(int32_t* row, uint32_t* flags, int32_t* level) const {
  const Held held = use();
  if (!held) return false;
  return id_ == kRoot ||
         SUCCEEDED(held->tree->getCategory(/*visibleOnly=*/false, id_, row, nullptr, flags, nullptr, level));
}

bool CCategory::getType(uint32_t* type) const {
  uint32_t flags = 0;
  if (!describe(nullptr, &flags, nullptr)) return false;
  *type = id_ == kRoot ? kRootType : flags & (kwAlias | kwKindBits | kwMaster);
  return true;
}

bool CCategory::getLevel(int32_t* level) const {
  *level = 0;
  return describe(nullptr, nullptr, level);
}

bool CCategory::getCollectionIndex(int32_t* index) const {
  return describe(index, nullptr, nullptr) && (id_ != kRoot || reportError(FieldError::kNotPossible));
}

bool CCategory::isDisabled(bool* disabled) const {
  uint32_t flags = 0;
  if (!describe(nullptr, &flags, nullptr)) return false;
  *disabled = (flags & kwReadOnly) != 0;
  return true;
}

bool CCategory::getIsReadOnly(bool* readOnly) const {
  const Held held = use();
  bool disabled = false;
  if (!held || !isDisabled(&disabled)) return false;
  *readOnly = id_ != kRoot &&
              (disabled || !CPermissionHelper::isWritable(held->catalog) ||
               !CPermissionHelper::hasPermission(held->session, held->tree, id_, permission::kModifyCategories));
  return true;
}

bool CCategory::getParentCategory(CCategory** parent) {
  *parent = nullptr;
  const Held held = use();
  int32_t parentID = kNone;
  if (!held || (id_ != kRoot && FAILED(held->tree->getParent(id_, &parentID)))) return false;
  return parentID == kNone || createCategory(this, held->session, held->collection, parentID, parent);
}

bool CCategory::setParentCategory(CCategory* parent) {
  const Held held = useForMoving();
  if (!held) return false;
  const int32_t parentID = parent ? parent->id_ : kRoot;
  if (parentID == kNone) return fail(FieldError::kCategoryGone, parentID);
  bool allowed = false;
  if ((parent && !checkIsOf(held->catalog, parent)) || FAILED(held->tree->isAllowedParent(id_, parentID, &allowed))) {
    return false;
  }
  if (!allowed) return fail(FieldError::kParentNotAllowed, nameOrID(held->tree, parentID));
  return SUCCEEDED(held->tree->moveCategory(id_, parentID));
}

bool CCategory::getOriginalCategory(CCategory** original) {
  const Held held = use();
  if (!held) return false;
  int32_t originalID = id_;
  if (id_ == kRoot || FAILED(held->tree->getAliasOriginal(id_, &originalID, nullptr)) || originalID == id_) {
    return fail(FieldError::kNoOriginal);
  }
  return createCategory(this, held->session, held->collection, originalID, original);
}

bool CCategory::setOriginalCategory(CCategory* target) {
  const Held held = useForMoving();
  if (!held || !checkIsOf(held->catalog, target)) return false;
  int32_t kids = 0;
  int32_t originalID = target->id_;
  const bool done = target->id_ != kRoot && SUCCEEDED(held->tree->countKids(id_, &kids)) && kids == 0 &&
                    SUCCEEDED(held->tree->getAliasOriginal(target->id_, &originalID, nullptr)) && originalID != id_ &&
                    SUCCEEDED(held->tree->makeRelatedCategory(id_, originalID));
  return done || reportError(FieldError::kNotPossible);
}

bool CCategory::getSubCategories(CCategories** categories) {
  const Held held = use();
  return held && CCategories::createCategories(this, held->session, held->collection, tCategoriesKind::kSubCategories,
                                               id_, nullptr, categories);
}

bool CCategory::getFields(CFields** fields) {
  *fields = nullptr;
  const Held held = use();
  return held && (id_ == kRoot || handOutInitialized(fields, this, held->session, held->collection, id_));
}

bool CCategory::exportCategory(const CXString& path, bool utf8) const {
  const Held held = use();
  return held && category_transfer::exportToFile(*held, std::span(&id_, 1), path, utf8);
}
