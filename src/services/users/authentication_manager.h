// The administration of a server's users and roles. One thread at a time; the listener is called on any.
// Until `initialize` has succeeded every operation fails with `ClassesError::kNotOpen`.
#pragma once

#include "interfaces/users/authentication_manager.h"
#include "platform/com/shared_ref.h"
#include "services/heap/object_heap.h"
#include "services/heap/weak_ref.h"
#include "services/preferences/session_ref.h"
#include "services/sinks/server_sinks.h"

class CServer;

class CAuthenticationManager final : public CObjectHeap {
 public:
  CAuthenticationManager();

  /// Over a new connection, or that of a server object. Nothing is handed out when the user is no administrator.
  static bool getAuthenticationManager(const CXString& address, const CXString& userName, const CXString& password,
                                       CAuthenticationManager** manager);
  static bool getAuthenticationManager(CServer* server, CAuthenticationManager** manager);

  /// Without `isAdministrator` the authenticator is asked whether the user is one.
  bool initialize(CPictaraSession* session, IAuthenticationManager* authenticator, const CXString& userName,
                  bool isAdministrator);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session) const { return checkConsistency() && session_.handOut(session); }
  bool isAdmin(bool* administrator) const;
  /// There is one listener; null removes it.
  void registerListener(INotifyAuthenticator* listener);

  bool getUsersFieldValuesPack(IPack* request, IPack** values) {
    return call(&Server::getUsersFieldValuesPack, request, values);
  }
  bool getFieldDefinitionGUIDsPack(IPack** fields) { return call(&Server::getFieldDefinitionGUIDsPack, fields); }
  bool getFieldDefinitionPack(const GUID& field, IPack** definition) {
    return call(&Server::getFieldDefinitionPack, field, definition);
  }
  bool getFieldDefinitionsPack(IPack** definitions) { return call(&Server::getFieldDefinitionsPack, definitions); }
  bool getUserNamesPack(IPack** names) { return call(&Server::getUserNamesPack, names); }
  bool getRoleNamesPack(IPack** names) { return call(&Server::getRoleNamesPack, names); }
  bool getServerSettingsPack(IPack** settings) { return call(&Server::getServerSettingsPack, settings); }
  bool getUsersPack(IPack** users) { return call(&Server::getUsersPack, users); }
  bool getUserPack(const CXString& name, IPack** user) { return call(&Server::getUserPack, name, user); }
  bool getRolesPack(IPack** roles) { return call(&Server::getRolesPack, roles); }
  bool getRolePack(const CXString& name, IPack** role) { return call(&Server::getRolePack, name, role); }

  bool createFieldDefinition(const GUID& field, const CXString& name, uint32_t type, IPack** definition) {
    return call(&Server::createFieldDefinition, field, name, type, definition);
  }
  bool saveFieldDefinition(const GUID& field, IPack* definition) {
    return call(&Server::saveFieldDefinition, field, definition);
  }
  bool deleteFieldDefinition(const GUID& field) { return call(&Server::deleteFieldDefinition, field); }

  bool createUser(const CXString& name, IPack** user) { return call(&Server::createUser, name, user); }
  /// Scrambles the value of the password field, in the caller's pack.
  bool saveUser(const CXString& name, IPack* user);
  bool duplicateUser(const CXString& name, const CXString& newName, IPack** user) {
    return call(&Server::duplicateUser, name, newName, user);
  }
  bool deleteUser(const CXString& name) { return call(&Server::deleteUser, name); }

  bool createRole(const CXString& name, IPack** role) { return call(&Server::createRole, name, role); }
  bool renameRole(const CXString& name, const CXString& newName) { return call(&Server::renameRole, name, newName); }
  bool saveRole(const CXString& name, IPack* role) { return call(&Server::saveRole, name, role); }
  bool duplicateRole(const CXString& name, const CXString& newName, IPack** role) {
    return call(&Server::duplicateRole, name, newName, role);
  }
  bool deleteRole(const CXString& name) { return call(&Server::deleteRole, name); }

  bool isSimpleMode(bool* simple) { return call(&Server::isSimpleMode, simple); }
  bool setAdvancedMode() { return call(&Server::setAdvancedMode); }
  bool getAvailableProductList(IPack** products) { return call(&Server::getAvailableProductList, products); }

  bool createOpenCatalogClientGroup(const CXString& name, IPack** group) {
    return call(&Server::createOpenCatalogClientGroup, name, group);
  }
  bool renameOpenCatalogClientGroup(const CXString& name, const CXString& newName) {
    return call(&Server::renameOpenCatalogClientGroup, name, newName);
  }
  bool saveOpenCatalogClientGroup(const CXString& name, IPack* group) {
    return call(&Server::saveOpenCatalogClientGroup, name, group);
  }
  bool deleteOpenCatalogClientGroup(const CXString& name) { return call(&Server::deleteOpenCatalogClientGroup, name); }
  bool getOpenCatalogClientGroupNames(IPack** names) { return call(&Server::getOpenCatalogClientGroupNames, names); }
  bool getOpenCatalogClientGroupData(const CXString& name, IPack** group) {
    return call(&Server::getOpenCatalogClientGroupData, name, group);
  }

 private:
  using Server = IAuthenticationManager;

  ~CAuthenticationManager() override;
  bool checkConsistency() const;

  template <class Method, class... Args>
  bool call(Method method, const Args&... args) {
    return checkConsistency() && SUCCEEDED((authenticator_.get()->*method)(args...));
  }

  template <auto kEvent, class... Args>
  static void relay(void* context, const Args&... args);

  /// Its connection ends with it.
  CRefPtr<CServer> ownServer_;
  SessionRef session_;
  CInterfacePtr<Server> authenticator_;
  bool isAdministrator_ = false;
  SharedRef<INotifyAuthenticator> listener_;
  SinkRegistration<CNotifyAuthenticator> sink_;
  WeakSelf<CAuthenticationManager> self_{this};
};
