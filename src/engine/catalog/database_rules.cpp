// The rights of the current user, and the permissions and triggers that the catalog keeps in its properties.
#include "base/values/pack_access.h"
#include "engine/catalog/catalog_error.h"
#include "engine/catalog/common_database.h"
#include "engine/tables/current_user.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/user_context.h"
#include "services/permissions/permissions.h"
#include "services/triggers/trigger_list.h"
#include "services/utilities/identifiers.h"

using catalog_property::kPermissions;
using catalog_property::kTriggers;
using namespace engine_user;

namespace {

// A new record is not part of the pack it was looked for in. Whoever changes it has to put it back
// under the key, as the setters below do.
CInterfacePtr<IPack> packOrNewRecord(IPack* pack, FourCC key) {
  return packs::has(pack, key) ? packs::getPack(pack, key) : newRecordPack();
}

std::optional<FourCC> listKeyOf(CatalogTriggerKind kind) {
  switch (kind) {
    case CatalogTriggerKind::kCatalog:
      return "Ctlg"_fcc;
    case CatalogTriggerKind::kRecords:
      return "Recs"_fcc;
    case CatalogTriggerKind::kCategories:
      return "Cats"_fcc;
  }
  // Reached for a value outside the enumeration, which can come in from a caller through a cast.
  // The error is already reported when the callers see the empty result.
  fail(CatalogError::kUnknownTriggerKind);
  return std::nullopt;
}

/// Null removes the item.
bool replaceItem(IPack* pack, FourCC key, IPack* value) {
  // Removing an item that is not there is a success, so callers needn't look first.
  return value ? packs::put(pack, key, value) : !packs::has(pack, key) || SUCCEEDED(pack->recDeleteItem(key));
}

}  // namespace

// Without a current user everything is granted. With one, the answer is no unless the user's
// context says yes: a user without a context, or a question that fails, is refused.
bool CCommonDatabase::checkUserPermission(const CXString& permission) {
  const auto user = currentUser();
  const auto context = user.as<IUserContext>();
  bool granted = false;
  return !user || (context && SUCCEEDED(context->hasCatalogPermission(permission, name(), &granted)) && granted);
}

// Goes from the general to the particular: the right to modify, then administrators and rights for
// the whole catalog, then those of the category. A user who may not modify is refused before the
// administrator test.
bool CCommonDatabase::checkPermission(const CXString& permission, int32_t categoryID) {
  const auto user = currentUser();
  if (!user) return true;
  if (!mayModify(user)) return fail(CatalogError::kPermissionDenied, permission);
  if (isAdministrator(user) || checkUserPermission(permission)) return true;

  const auto context = user.as<IUserContext>();
  // The top level has no permissions of its own, so there the rights for the whole catalog decide.
  // For another category, say 12, a permission stored with it is enough even if the catalog as a
  // whole does not grant it.
  if (context && categoryID != kTopLevelCategory) {
    const auto table = tables_->tableAs<IObjectPermissions>(table_name::kCategories);
    CPermissions permissions;
    if (!table || FAILED(table->getObjectPermissions(categoryID, &permissions))) return false;
    if (permissions.hasPermission(context, permission)) return true;
  }
  return fail(CatalogError::kPermissionDenied, permission);
}

HRESULT CCommonDatabase::getObjectPermissions(int32_t key, CPermissions* permissions) {
  if (!checkUsable()) return E_FAIL;
  // A key without stored permissions gives an empty record, not an error.
  const auto pack = packOrNewRecord(packs::findPack(miscTable_->getCatalogProperties(), kPermissions), key);
  return toResult(pack && permissions->initialize(pack));
}

HRESULT CCommonDatabase::setObjectPermissions(int32_t key, CPermissions* permissions) {
  if (!permissions) return fail(CatalogError::kNullPointer);
  return toResult(changing([&] {
    const auto properties = miscTable_->getCatalogProperties();
    const auto all = packOrNewRecord(properties, kPermissions);
    if (!checkPermission(permission::kModifyCategoryPermissions) || !properties || !all) return false;
    IPack* const pack = permissions->peekIPermissionsPack();
    // Nothing is stored and nothing is to be stored, so the properties are not written again.
    if (!pack && !packs::has(all, key)) return true;
    // Works from the inside out: the item into the record of permissions, that into the
    // properties, and these are stored through the mirroring. Leaving out a level would lose the
    // change.
    return replaceItem(all, key, pack) && packs::put(properties, kPermissions, all.get()) &&
           mirroring_.storeCatalogProperties(properties);
  }));
}

// The common path for installing, removing and saving triggers. It checks the rights and the kind
// before the change begins, builds a list from the stored pack, lets edit work on it and writes
// the result back.
bool CCommonDatabase::changeTriggers(CatalogTriggerKind kind,
                                     const std::function<bool(CTriggerList& list, bool* changed)>& edit) {
  const bool administrator = checkUserPermission(permission::kTriggerAdmin);
  if (!administrator && !checkUserPermission(permission::kManageCatalogTriggers)) {
    return fail(CatalogError::kPermissionDenied, permission::kManageCatalogTriggers);
  }
  const std::optional<FourCC> key = listKeyOf(kind);
  CXString userID;
  if (!key || !getUserUIDForCurrentUser(&userID)) return false;

  return changing([&] {
    const auto properties = miscTable_->getCatalogProperties();
    const auto lists = packOrNewRecord(properties, kTriggers);
    auto triggers = packOrNewRecord(lists, *key);
    if (!properties || !lists || !triggers) return false;
    // The list is told whose triggers it handles and whether this user is an administrator.
    CTriggerList list(triggers, userID, administrator);
    // True by default, so an edit that does not report on it is stored. The removals set it
    // themselves and can so avoid a needless write.
    bool changed = true;
    if (!edit(list, &changed)) return false;
    // An empty list is not kept. When the last trigger for records is removed, the count is 0,
    // replaceItem() gets null and the "Recs" item disappears from the lists.
    return !changed ||
           (list.getTriggerList(triggers.out()) &&
            replaceItem(lists, *key, packs::count(triggers) > 0 ? triggers.get() : nullptr) &&
            packs::put(properties, kTriggers, lists.get()) && mirroring_.storeCatalogProperties(properties));
  });
}

HRESULT CCommonDatabase::installTrigger(CatalogTriggerKind kind, IPack* trigger, int32_t* key) {
  uint32_t newKey = 0;
  if (!changeTriggers(kind, [&](CTriggerList& list, bool*) { return list.installTrigger(trigger, &newKey); })) {
    return E_FAIL;
  }
  // The key is handed out only after the list has been stored; on failure the caller's variable
  // keeps its value.
  if (key) *key = static_cast<int32_t>(newKey);
  return S_OK;
}

HRESULT CCommonDatabase::removeTrigger(CatalogTriggerKind kind, IPack* trigger) {
  return toResult(
      changeTriggers(kind, [&](CTriggerList& list, bool* changed) { return list.removeTrigger(trigger, changed); }));
}

HRESULT CCommonDatabase::removeTriggerByKey(CatalogTriggerKind kind, int32_t key) {
  return toResult(changeTriggers(kind, [&](CTriggerList& list, bool* changed) {
    return list.removeTrigger(static_cast<uint32_t>(key), changed);
  }));
}

HRESULT CCommonDatabase::saveTrigger(CatalogTriggerKind kind, int32_t key, IPack* trigger) {
  const auto user = currentUser();
  if (!checkUsable()) return E_FAIL;
  // Here the trigger is not saved and the call still succeeds. S_OK is therefore no proof that
  // anything was written.
  if (isReadOnly() || (user && !mayModify(user))) return S_OK;
  return toResult(changeTriggers(
      kind, [&](CTriggerList& list, bool*) { return list.saveTrigger(static_cast<uint32_t>(key), trigger); }));
}

// Hands out the triggers of every user without a check of rights; getTriggers() is the one that
// filters. With none stored the result is an empty record.
HRESULT CCommonDatabase::getAllTriggers(CatalogTriggerKind kind, IPack** triggers) {
  const std::optional<FourCC> key = listKeyOf(kind);
  if (!key || !checkUsable()) return E_FAIL;
  return packOrNewRecord(packs::findPack(miscTable_->getCatalogProperties(), kTriggers), *key).handOut(triggers);
}

HRESULT CCommonDatabase::getTriggers(CatalogTriggerKind kind, IPack** triggers) {
  CXString userID;
  CInterfacePtr<IPack> all;
  if (!getUserUIDForCurrentUser(&userID) || FAILED(getAllTriggers(kind, all.out()))) return E_FAIL;
  // The filter works on a list built from what getAllTriggers() gave, and nothing is stored, so
  // the triggers of others stay in the catalog.
  CTriggerList list(all, userID, checkUserPermission(permission::kTriggerAdmin));
  return toResult(list.removeForeignTriggers() && list.getTriggerList(triggers));
}
