// The administration of a server's users, from a client. Safe to call from any thread; a call waits for the server.
// Listeners are called on the thread that reads the connection, and can be added once there is a target.
#pragma once

#include "access/notify/general_update_source.h"
#include "access/remote/client_target_list.h"
#include "access/users/authentication_manager_base.h"
#include "interfaces/notify/update_source.h"

class CAuthenticationManagerClient final
    : public ComObject<AuthenticationManagerBase, IMessageClient, IMessageSink, IUpdateSource>,
      private CClientTargetList {
 public:
  CAuthenticationManagerClient() : CGDBObject("AuthenticationManagerClient") {}

  HRESULT attachTarget(ITarget* target) override;
  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* notice, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

  HRESULT getUsersFieldValuesPack(IPack* request, IPack** values) override;
  HRESULT getFieldDefinitionGUIDsPack(IPack** fields) override;
  HRESULT getFieldDefinitionPack(const GUID& field, IPack** definition) override;
  HRESULT getFieldDefinitionsPack(IPack** definitions) override;
  HRESULT getUserNamesPack(IPack** names) override;
  HRESULT getRoleNamesPack(IPack** names) override;
  HRESULT getServerSettingsPack(IPack** settings) override;
  HRESULT getUsersPack(IPack** users) override;
  HRESULT getUserPack(const CXString& loginName, IPack** user) override;
  HRESULT getRolesPack(IPack** roles) override;
  HRESULT getRolePack(const CXString& roleName, IPack** role) override;
  HRESULT createFieldDefinition(const GUID& field, const CXString& name, uint32_t type, IPack** definition) override;
  HRESULT saveFieldDefinition(const GUID& field, IPack* definition) override;
  HRESULT deleteFieldDefinition(const GUID& field) override;
  HRESULT createUser(const CXString& loginName, IPack** user) override;
  HRESULT saveUser(const CXString& loginName, IPack* user) override;
  HRESULT createRole(const CXString& roleName, IPack** role) override;
  HRESULT renameRole(const CXString& roleName, const CXString& newName) override;
  HRESULT saveRole(const CXString& roleName, IPack* role) override;
  HRESULT deleteUser(const CXString& loginName) override;
  HRESULT deleteRole(const CXString& roleName) override;
  HRESULT isSimpleMode(bool* simple) override;
  HRESULT isUserAdmin(const CXString& loginName, bool* administrator) override;
  HRESULT setAdvancedMode() override;
  HRESULT hasPermission(const CXString& loginName, const CXString* catalog, const CXString& permission,
                        bool* granted) override;
  HRESULT duplicateUser(const CXString& sourceName, const CXString& newName, IPack** user) override;
  HRESULT duplicateRole(const CXString& sourceName, const CXString& newName, IPack** role) override;

 private:
  HRESULT send(int32_t code, IPack* request, IPack** reply = nullptr);
  /// The server must answer with a pack.
  HRESULT ask(int32_t code, IPack* request, IPack** reply);
  HRESULT askWhether(int32_t code, IPack* request, FourCC key, bool* answer);

  CGeneralUpdateSource listeners_;
};
