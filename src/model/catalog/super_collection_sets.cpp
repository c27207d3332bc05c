// What the user of a super collection may do, and with which sets.
#include "interfaces/options/option_keys.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/super_collection.h"
#include "model/collection/allowed_sets.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/permissions/permission_helper.h"
#include "services/users/user_context.h"

bool CSuperCollection::hasPermission(const CXString& permission, ICatalog* catalog) const {
  // Without a session or a user context the answer is a plain no, and no error is reported here.
  const CUserContext* user = session_ ? session_->peekUserContext() : nullptr;
  return user && user->hasPermission(permission, catalog);
}

bool CSuperCollection::hasPermission(const CXString& permission, int32_t index) const {
  // The range test must come before members_ is indexed. std::ssize is signed, so a negative index
  // compares correctly: with three members, 0 to 2 pass, while -1 and 3 give false.
  return index >= 0 && index < std::ssize(members_) &&
         hasPermission(permission, members_[index].collection->peekICatalog());
}

bool CSuperCollection::minimalSetsAvailable(ICatalog* catalog) {
  const auto sets = sets_->handlingSets(catalog);
  CListOf<CXString> views;
  // Two things are required: the catalog has at least one handling set, and the user is allowed at
  // least one set for viewing records. A successful getAllowedSets that leaves `views` empty
  // therefore still counts as not available.
  return sets && !sets->empty() &&
         CPermissionHelper::getAllowedSets(set_kind::kRecordView, session_, records_, catalog, &views) &&
         !views.empty();
}

bool CSuperCollection::AH_GetState(bool* advanced) { return sets_ && sets_->getAdvancedState(advanced); }

bool CSuperCollection::AH_GetAskState(const CXString& catalogName, bool* ask) {
  return sets_ && sets_->getAskState(catalogName, ask);
}

bool CSuperCollection::AH_GetDefaultSet(int32_t kind, const CXString& catalogName, CXString* name) {
  return sets_ && sets_->getDefaultSet(kind, catalogName, name);
}

bool CSuperCollection::AH_GetDefaultSet(int32_t kind, ICatalog* catalog, CXString* name) {
  return sets_ && sets_->getDefaultSet(kind, catalog, name);
}

bool CSuperCollection::AH_GetCount(ICatalog* catalog, uint32_t* count) {
  return sets_ && AllowedSets::countNames(sets_->handlingSets(catalog), count);
}

bool CSuperCollection::AH_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name) {
  return sets_ && AllowedSets::nameAt(sets_->handlingSets(catalog), index, name);
}

// Without sets_ this returns false and leaves *exists unwritten, so test the return value before
// reading the answer.
bool CSuperCollection::AH_SetExists(const CXString& name, ICatalog* catalog, bool* exists) {
  return sets_ && AllowedSets::findName(sets_->handlingSets(catalog), name, exists);
}

// The PT_ methods repeat the lookups of their AH_ counterparts on the permission templates instead
// of the handling sets.
bool CSuperCollection::PT_GetCount(ICatalog* catalog, uint32_t* count) {
  return sets_ && AllowedSets::countNames(sets_->permissionTemplates(catalog), count);
}

// The index counts within permissionTemplates(catalog); one obtained for AH_GetIndSet belongs to a
// different list.
bool CSuperCollection::PT_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name) {
  return sets_ && AllowedSets::nameAt(sets_->permissionTemplates(catalog), index, name);
}

bool CSuperCollection::PT_SetExists(const CXString& name, ICatalog* catalog, bool* exists) {
  return sets_ && AllowedSets::findName(sets_->permissionTemplates(catalog), name, exists);
}
