#include "base/java/java_arrays.h"
#include "base/pack/pack.h"
#include "base/values/value_objects.h"
#include "java/peers.h"
#include "java/users/authentication_events.h"
#include "java/users/name_list.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "services/users/authentication_manager.h"

namespace {

using Manager = CAuthenticationManager;
using jni::PackBytes;
using Name = const CXString&;

bool logOn(Name server, Name login, Name password, Manager** manager) {
  return Manager::getAuthenticationManager(server, login, password, manager);
}

// ---- Packs as bytes

/// Null for a pack without data.
template <auto operation, class... Arguments>
bool getBytes(Manager& manager, Arguments... arguments, PackBytes* data) {
  if (!(manager.*operation)(arguments..., data->pack.out())) return false;
  if (packs::LockedBytes(data->pack).bytes().empty()) data->pack.release();
  return true;
}

/// Those of each item, in their order.
template <bool (Manager::*operation)(IPack**)>
bool getBytesOfAll(Manager& manager, std::vector<PackBytes>* data) {
  CInterfacePtr<IPack> all;
  if (!(manager.*operation)(all.out())) return false;
  const packs::LockedBytes bytes(all);
  for (const PackItem& item : bytes.view()) {
    PackBytes& added = data->emplace_back();
    if (item.value.bytes().size() > sizeof(FourCC)) added.pack = newPack(item.value.bytes());
  }
  return true;
}

/// Without data, an empty record is saved.
template <class Key, bool (Manager::*operation)(const Key&, IPack*)>
bool save(Manager& manager, const Key& key, const PackBytes* data) {
  return (manager.*operation)(key, data ? data->pack : newRecordPack());
}

bool getFieldIDs(Manager& manager, std::vector<GUID>* ids) {
  CInterfacePtr<IPack> list;
  if (!manager.getFieldDefinitionGUIDsPack(list.out())) return false;
  const packs::LockedBytes bytes(list);
  for (const PackItem& item : bytes.view()) {
    const auto id = item.value.as<GUID>();
    if (!id) return fail(Error::kBadArgument);
    ids->push_back(*id);
  }
  return true;
}

bool getFieldValues(Manager& manager, const std::vector<GUID>& fields, PackBytes* values) {
  Pack request = Pack::list();
  for (const GUID& field : fields) {
    if (!request.appendGUID(field)) return false;
  }
  return manager.getUsersFieldValuesPack(newPack(request.bytes()), values->pack.out());
}

template <bool (Manager::*operation)(IPack**)>
bool getNamesOf(Manager& manager, std::vector<CXString>* names) {
  return getNames(names, [&](IPack** list) { return (manager.*operation)(list); });
}

using Class = java::AuthenticationManager;
constexpr JavaMethod kNatives[] = {
    {Class::finalizeNative, finalizeNative},
    {Class::getPictaraSession, native<&Manager::getPictaraSession>()},
    {Class::getAuthenticationManager1, native<logOn>()},
    {Class::getAuthenticationManager2,
     native([](CServer* server, Manager** manager) { return Manager::getAuthenticationManager(server, manager); })},
    {Class::registerListener, native<listenToAuthenticator>()},
    {Class::unregisterListener, native([](Manager& manager) { manager.registerListener(nullptr); })},
    {Class::isAdmin, native<&Manager::isAdmin>()},
    {Class::isSimpleMode, native<&Manager::isSimpleMode>()},
    {Class::setAdvancedMode, native<&Manager::setAdvancedMode>()},
    {Class::getServerSettingsData, native<getBytes<&Manager::getServerSettingsPack>>()},
    {Class::getAvailableProductListData, native<&Manager::getAvailableProductList>()},

    {Class::getFieldDefinitionGUIDsAsArray, native<getFieldIDs>()},
    {Class::getFieldDefinitionsData, native<getBytesOfAll<&Manager::getFieldDefinitionsPack>>()},
    {Class::getFieldDefinitionData, native<getBytes<&Manager::getFieldDefinitionPack, const GUID&>>()},
    {Class::createFieldDefinition1, native<getBytes<&Manager::createFieldDefinition, const GUID&, Name, uint32_t>>()},
    {Class::saveFieldDefinition1, native<save<GUID, &Manager::saveFieldDefinition>>()},
    {Class::deleteFieldDefinition1, native<&Manager::deleteFieldDefinition>()},
    {Class::getUsersFieldValuesPack, native<getFieldValues>()},

    {Class::getUserNamesAsArray, native<getNamesOf<&Manager::getUserNamesPack>>()},
    {Class::getUsersData, native<getBytesOfAll<&Manager::getUsersPack>>()},
    {Class::getUserData, native<getBytes<&Manager::getUserPack, Name>>()},
    {Class::createUser1, native<getBytes<&Manager::createUser, Name>>()},
    {Class::duplicateUserN, native<&Manager::duplicateUser>()},
    {Class::saveUser1, native<save<CXString, &Manager::saveUser>>()},
    {Class::deleteUser1, native<&Manager::deleteUser>()},

    {Class::getRoleNamesAsArray, native<getNamesOf<&Manager::getRoleNamesPack>>()},
    {Class::getRolesData, native<getBytesOfAll<&Manager::getRolesPack>>()},
    {Class::getRoleData, native<getBytes<&Manager::getRolePack, Name>>()},
    {Class::createRole1, native<getBytes<&Manager::createRole, Name>>()},
    {Class::duplicateRoleN, native<&Manager::duplicateRole>()},
    {Class::saveRole1, native<save<CXString, &Manager::saveRole>>()},
    {Class::renameRole1, native<&Manager::renameRole>()},
    {Class::deleteRole1, native<&Manager::deleteRole>()},

    {Class::getOpenCatalogClientGroupNames1, native<getNamesOf<&Manager::getOpenCatalogClientGroupNames>>()},
    {Class::getOpenCatalogClientGroupData, native<&Manager::getOpenCatalogClientGroupData>()},
    {Class::createOpenCatalogClientGroup1, native<&Manager::createOpenCatalogClientGroup>()},
    {Class::saveOpenCatalogClientGroup1, native<&Manager::saveOpenCatalogClientGroup>()},
    {Class::renameOpenCatalogClientGroup1, native<&Manager::renameOpenCatalogClientGroup>()},
    {Class::deleteOpenCatalogClientGroup1, native<&Manager::deleteOpenCatalogClientGroup>()},
};

}  // namespace

CJNIClassRegistration java::AuthenticationManager::registration = javaClass<java::AuthenticationManager, kNatives>();
