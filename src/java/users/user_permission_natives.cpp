#include "java/peers.h"
#include "model/session/pictara_session.h"
#include "services/users/user_permissions.h"

namespace {

using Entry = java::UserPermission;
constexpr JavaMethod kEntryNatives[] = {
    {Entry::finalizeNative, finalizeNative},
    {Entry::getPictaraSession, native<getInheritedSession<CUserPermission>>()},
    {Entry::getName, native<&CUserPermission::getName>()},
    {Entry::setName, native<&CUserPermission::setName>()},
    {Entry::getCanDeleteRecords, native<&CUserPermission::getCanDeleteRecords>()},
    {Entry::setCanDeleteRecords, native<&CUserPermission::setCanDeleteRecords>()},
    {Entry::getCanModifyCategories, native<&CUserPermission::getCanModifyCategories>()},
    {Entry::setCanModifyCategories, native<&CUserPermission::setCanModifyCategories>()},
    {Entry::getCanModifyRecords, native<&CUserPermission::getCanModifyRecords>()},
    {Entry::setCanModifyRecords, native<&CUserPermission::setCanModifyRecords>()},
    {Entry::getCanTransferAssets, native<&CUserPermission::getCanTransferAssets>()},
    {Entry::setCanTransferAssets, native<&CUserPermission::setCanTransferAssets>()},
    {Entry::getCanOpenCatalog, native<&CUserPermission::getCanOpenCatalog>()},
    {Entry::setCanOpenCatalog, native<&CUserPermission::setCanOpenCatalog>()},
    {Entry::getGroupID, native<&CUserPermission::getGroupID>()},
    {Entry::setGroupID, native<&CUserPermission::setGroupID>()},
    {Entry::getHTMLTemplate, native<&CUserPermission::getHTMLTemplate>()},
    {Entry::setHTMLTemplate, native<&CUserPermission::setHTMLTemplate>()},
    {Entry::getRecordFilter, native<&CUserPermission::getRecordFilter>()},
    {Entry::setRecordFilter, native<&CUserPermission::setRecordFilter>()},
    {Entry::getCategoryFilter, native<&CUserPermission::getCategoryFilter>()},
    {Entry::setCategoryFilter, native<&CUserPermission::setCategoryFilter>()},
};

template <class Key>
bool getEntry(CUserPermissions& permissions, const Key& key, CUserPermission** entry) {
  return permissions.getUserPermission(key, entry);
}
template <class Key>
bool removeEntry(CUserPermissions& permissions, const Key& key) {
  return permissions.removeUserPermission(key);
}

using List = java::UserPermissions;
constexpr JavaMethod kListNatives[] = {
    {List::finalizeNative, finalizeNative},
    {List::getPictaraSession, native<getInheritedSession<CUserPermissions>>()},
    {List::countUserPermissions, native<&CUserPermissions::countUserPermission>()},
    {List::getUserPermission, native<getEntry<int32_t>>()},
    {List::getUserPermission1, native<getEntry<CXString>>()},
    {List::addUserPermission, native<&CUserPermissions::addUserPermission>()},
    {List::removeUserPermission, native<removeEntry<int32_t>>()},
    {List::removeUserPermission1, native<removeEntry<CXString>>()},
};

}  // namespace

CJNIClassRegistration java::UserPermission::registration = javaClass<java::UserPermission, kEntryNatives>();
CJNIClassRegistration java::UserPermissions::registration = javaClass<java::UserPermissions, kListNatives>();
